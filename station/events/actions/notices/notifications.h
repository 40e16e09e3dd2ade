#pragma once

#include "station/events/event_outputs.h"

#include <QDateTime>

#include <optional>

class CObjectCondition;
struct EventContext;
struct s_ProgramSettings;

/// On the server: tells the technician and those of the object's recipients whose filters pass the message.
/// `filterKind` is the kind of a "4+2" message. `needsQuit` tells whether the journal's row waits for acknowledgement.
void CZorvanNView_SendObjectMessagesByATorSMTPServiceIfNeed(EventContext& context, quint8 filterKind,
                                                            const QDateTime& time, const CObjectCondition& object,
                                                            const DecodedMessage& message, bool needsQuit);

/// The text for the emergency service. Nothing when the code is no alarm or fire, or the object does not report it.
std::optional<s_SendQueueItem> m_a_AlarmKindText_ForObject(const s_ProgramSettings& settings, quint16 code,
                                                           const CObjectCondition& object, s_ObjAddr address);
