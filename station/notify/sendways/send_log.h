#pragma once

// The table SMSHTTPSERV: one row for each notification, which says what became of it. Everything here throws
// DatabaseError.

#include "common/obj_addr.h"
#include "station/notify/sendways/sending_record.h"

#include <chrono>
#include <vector>

class Database;
struct s_SendQueueItem;
struct s_SendWay;
struct s_sms_send_result;

/// The step of the ladder of status questions that follows `minutes`; nothing after the last.
std::optional<int> m_a_SmsHttp_NextControlInterval(int minutes);

/// Records a notification that is about to go to the sender of `way`, as waiting, and returns its UID.
qint64 m_a_SmsHttpServ_InsertQueueRow(Database& db, const s_SendWay& way, const s_SendQueueItem& item);

/// The objects of which an emergency still waits that is no older than that.
std::vector<s_ObjAddr> ObjectsWithWaitingEmergency(Database& db, std::chrono::milliseconds longestAge);

/// Marks all that waits as not delivered, and returns how many there were.
int GiveUpWaitingRows(Database& db);

void StoreSendResult(Database& db, const s_smshttp_result& result);
void StoreModemAnswer(Database& db, const s_sms_send_result& result);

/// Moves the accepted SMS that are due one step up the ladder and hands `ask` a status question for each, for as long
/// as it returns true.
void ForEachDueStatusQuestion(Database& db, const std::function<bool(const s_SendingMessageContentAndStatus&)>& ask);
