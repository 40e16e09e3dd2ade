#pragma once

#include <QtGlobal>

#include <optional>

class CObjectCondition;
class ReferenceData;
struct ActionTarget;
struct CJournalElement;
struct DecodedMessage;
struct s_CidCode;

// The messages whose meaning operators define in a table. A Contact ID signal that it lacks may still be an alarm.

/// Medical, fire, panic, burglar and the like (1xx): signals that wait for acknowledgement also without a dictionary.
bool IsNewAlarm(s_CidCode signal);
/// What the code means by itself, as the number of an action in the dictionary.
int OwnActionOfSignal(s_CidCode signal);
/// Whether a "4+2" code with this action tells of something wrong. One without an action may be a panic button.
bool Is4p2Trouble(int action);

/// By the object's own table of "4+2" codes.
void Apply4p2Message(ActionTarget& target, const DecodedMessage& message);
/// By the signal dictionary of the object's device type.
void ApplyContactIdMessage(ActionTarget& target, const DecodedMessage& message);

/// Whether the row, a message of either table, is an arming as the table stands now, or by itself. Nothing if it is no
/// disarming either.
std::optional<bool> TableArms(const ReferenceData& data, const CObjectCondition& object, const CJournalElement& row);
/// Whether the card makes the message an alarm that a disarming ends. `isByCode` says whether its code alone does.
bool IsBurglary(const CObjectCondition& object, const DecodedMessage& message, bool isByCode);
/// Whether a "4+2" alarm that comes again after this code is another one.
bool Ends4p2Alarms(const CObjectCondition& object, quint16 code);
