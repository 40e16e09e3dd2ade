#pragma once

#include "station/events/actions/message_outcome.h"
#include "station/events/journal/insert_record.h"

struct EventContext;
struct s_MessForProcessing;

// These fill every column but MESS_COMMENT and CREATED_BY_IP_RECEIVER, and send the notifications.

/// The row of a device message, after its actions. It has no `hasRow` when the message is not journaled.
JournalInsert CZorvanNView_ProMes_SendMesToBaseLog_NAU__SaveType_N_toBase(EventContext& context,
                                                                          const s_MessForProcessing& record,
                                                                          const QDateTime& time,
                                                                          s_MessOutcome& outcome);

/// Applies a system event to its object and gives its row. An unknown object's address becomes null.
JournalInsert CZorvanNView_ProMes_SendMesToBaseLog_NAU__SaveType_A_toBase(EventContext& context,
                                                                          const s_MessForProcessing& record,
                                                                          s_MessOutcome& outcome);

/// The row of an operator event, after its command has been carried out.
JournalInsert RowOfOperatorEvent(const EventContext& context, const s_MessForProcessing& record,
                                 const s_MessOutcome& outcome);

/// Adds a zone event or a violated schedule to the bottom table; arming and disarming take the object out of it.
void CZorvanNView_ProMes_SendMesToBaseLog_NAU__PutToBottomTable(EventContext& context,
                                                                const s_MessForProcessing& record,
                                                                const QDateTime& time, s_MessOutcome& outcome);
