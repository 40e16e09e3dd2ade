#include "station/events/actions/table_actions.h"

#include "station/core/is_among.h"
#include "station/core/text/number_lists.h"
#include "station/core/text/text_helpers.h"
#include "station/events/actions/action_target.h"
#include "station/events/actions/notices/fire_monitoring.h"
#include "station/events/decoder/decoded_message.h"
#include "station/events/event_context.h"
#include "station/events/journal/journal_element.h"
#include "station/events/texts/event_texts.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"

#include <algorithm>
#include <span>

namespace {

/// What a table entry can ask for. The two tables number these differently.
enum class Action {
    None,
    Fault,
    Arm,
    Disarm,
    Alarm,
    RestoreZones,
    RestoreAll,
    Fire,
    Periodic,
    MainsLost,
    MainsRestored,
    BatteryLow,
    BatteryCharged,
};

using enum Action;
constexpr Action k4p2Actions[] = {None, Fault,    Arm,       Disarm,        Alarm,      RestoreZones,   None,      Fire,
                                  None, Periodic, MainsLost, MainsRestored, BatteryLow, BatteryCharged, RestoreAll};
constexpr Action kContactIdActions[] = {None,         Fault,          Arm,       Disarm,    Alarm,
                                        RestoreZones, Fire,           Periodic,  MainsLost, MainsRestored,
                                        BatteryLow,   BatteryCharged, RestoreAll};

Action ActionOf(std::span<const Action> numbering, std::size_t number)
{
    return number < numbering.size() ? numbering[number] : None;
}

/// A Contact ID message has its partition in the high byte.
quint8 ZoneByte(quint16 dataWord)
{
    return dataWord & 0xFF;
}

/// The zones that a message is about.
struct Zones {
    quint32 bits = 0; ///< Of those that exist.
    int number = 0;   ///< Of a single one; 0 when the message names none.
};

Zones SingleZone(const CObjectCondition& object, int number)
{
    const bool hasBit = number >= 1 && number <= kMaskZoneCount;
    return {hasBit ? (1u << (number - 1)) & object.ZONE_BEING_MASK : 0, number};
}

/// A "4+2" code has no zone of its own: its text names one, or a list, after a number sign.
Zones ZonesOfText(const CObjectCondition& object, const QString& text, Action action)
{
    const int sign = text.indexOf(QChar(u'№'));
    if (sign < 0)
        return {};
    QString numbers = text.mid(sign + 1);
    if (action == RestoreZones)
        return {ParseNumberRangesText(numbers.remove(' ')).Mask()};
    const qint64 number = TextToInt64(numbers);
    return SingleZone(object, number < 1 ? 0 : int((number - 1) % 256 + 1));
}

bool IsEntryZone(const CObjectCondition& object, int zone)
{
    return (ZoneIsEnabled16(zone, object) & object.ZONE_ENTER_MASK) != 0 || ObjCond_IsZoneInSet256(object, zone);
}

bool IsSwitchedOff(const CObjectCondition& object, int zone)
{
    return zone >= 1 && zone <= kMaskZoneCount && ZoneIsEnabled16(zone, object) == 0;
}

/// Only a zone that is switched off or on the way in calms an alarm: one that names no zone, or none that the card
/// has, stays an alarm.
void AlarmUnlessZoneIsCalm(ActionTarget& target, int zone)
{
    const CObjectCondition& object = target.object;
    const quint32 bit = ZoneIsEnabled16(zone, object);

    target.outcome.bZoneEvent = true;
    if (IsSwitchedOff(object, zone))
        target.outcome.Calm();
    if (IsEntryZone(object, zone) || target.IsOnTheWayIn(bit))
        target.outcome.needsQuit = false;
    if (IsEntryZone(object, zone))
        target.StartEntryDelay();
}

void RaiseAlarm(ActionTarget& target, const Zones& zones)
{
    AlarmUnlessZoneIsCalm(target, zones.number);
    CObjectCondition& object = target.object;
    const quint32 bits = zones.bits & ~object.ZONE_SHUTDOWN_MASK;
    object.ma_BZM &= ~bits;
    if (IsEntryZone(object, zones.number))
        object.ma_AZM &= ~bits;
    else
        object.ma_AZM |= bits;
}

/// Panels of one type report every broken zone as an audible panic alarm.
bool IsZoneAsPanic(quint16 deviceType, s_CidCode signal)
{
    constexpr quint16 kTypeWithZonesAsPanic = 18;
    constexpr s_CidCode kAudiblePanic{123};
    return deviceType == kTypeWithZonesAsPanic && signal == kAudiblePanic;
}

bool IsCallForHelp(quint16 deviceType, s_CidCode signal)
{
    return !CallForHelpSuffix(signal).isEmpty() && !IsZoneAsPanic(deviceType, signal);
}

/// Whoever calls for help is heard also from an entry zone. So is every alarm where the card has another type of
/// device: these signals do not arm such an object. But it may be armed in another way, or have said that somebody is
/// at home. Duress names no zone, but the user who was forced.
Zones ZonesOfSignal(const CObjectCondition& object, s_CidCode signal, int number)
{
    constexpr quint16 kDuress = 121;
    Zones zones = SingleZone(object, number);
    const bool mayBeItsOwner =
        IsContactIdDeviceType(object.DEVICE_TYPE) || object.m_bIsArmed || object.Has(ObjectLiveFlag::SaidDisarmed);
    const bool isHeardAtOnce = !mayBeItsOwner || IsCallForHelp(object.DEVICE_TYPE, signal);
    if (signal.code == kDuress || (isHeardAtOnce && !IsSwitchedOff(object, number)))
        zones.number = 0;
    return zones;
}

/// Openings and closings speak for themselves: by a user, the clock, a key switch or from afar, also in part. The other
/// signals of these tens tell of what was late, put off or left out.
Action ActionOfUnlisted(s_CidCode signal)
{
    const int code = signal.code;
    const bool changesArming = (code >= 400 && code <= 403) || (code >= 407 && code <= 409) || code / 10 == 44;
    return !changesArming ? None : signal.restoral ? Arm : Disarm;
}

Action ActionOfSignal(const ReferenceData& data, quint16 deviceType, s_CidCode signal)
{
    if (!IsContactIdDeviceType(deviceType))
        return None;
    const auto entry = data.m_EventCodes.FindEntry(deviceType, signal);
    return entry ? ActionOf(kContactIdActions, entry->action) : ActionOfUnlisted(signal);
}

void ChangeArming(ActionTarget& target, bool armed, bool withZones)
{
    target.outcome.bArmingEvent = true;
    if (withZones && armed)
        target.ProtectOnlyZones(target.object.ZONE_BEING_MASK);
    else if (withZones)
        target.ReleaseZones(target.object.ZONE_BEING_MASK);
    target.SetArmed(armed);
    if (armed)
        target.EndMaintenanceUnlessAllowed();
}

/// These devices send the same periodic message whether they are armed or not.
void TakePeriodic(ActionTarget& target, const DecodedMessage& message)
{
    CObjectCondition& object = target.object;
    object.m_LastLink = message.link;
    if (object.m_bIsArmed) {
        const bool wasLost = target.timers.protection.IsDue();
        if (wasLost)
            object.Set(ObjectLiveFlag::PendingControlByProtection);
        target.outcome.bNotJournaled = !wasLost && !target.ShowsProtectionPeriodics();
    } else {
        if (target.timers.test.IsDue())
            object.Set(ObjectLiveFlag::PendingControlByTest);
        target.outcome.bNotJournaled = !target.ShowsTests();
    }
}

void Perform(ActionTarget& target, const DecodedMessage& message, Action action, const Zones& zones,
             bool armingChangesZones)
{
    CObjectCondition& object = target.object;
    switch (action) {
    case None:
        return;
    case Fault:
        target.outcome.bZoneEvent = true;
        object.ma_BZM |= zones.bits;
        return;
    case Arm:
    case Disarm:
        return ChangeArming(target, action == Arm, armingChangesZones);
    case Alarm:
        return RaiseAlarm(target, zones);
    case RestoreZones:
    case RestoreAll:
        target.RestoreZones(action == RestoreAll ? object.ZONE_BEING_MASK : zones.bits);
        return target.LeaveBottomTableIfQuiet();
    case Fire:
        target.outcome.bZoneEvent = true;
        return object.Set(LampFlag::Fire);
    case Periodic:
        return TakePeriodic(target, message);
    case MainsLost:
        return target.LoseMains();
    case MainsRestored:
        return object.Set(LampFlag::MainsDown, false);
    case BatteryLow:
        return target.DischargeBattery();
    case BatteryCharged:
        return object.Set(LampFlag::BatteryDown, false);
    }
}

} // namespace

bool IsNewAlarm(s_CidCode signal)
{
    return !signal.restoral && signal.code / 100 == 1;
}

int OwnActionOfSignal(s_CidCode signal)
{
    const bool isFire = signal.code / 10 == 11;
    const Action ofAlarm = signal.restoral ? RestoreZones : isFire ? Fire : Alarm;
    const Action own = signal.code / 100 == 1 ? ofAlarm : ActionOfUnlisted(signal);
    return int(std::ranges::find(kContactIdActions, own) - std::begin(kContactIdActions));
}

bool Is4p2Trouble(int action)
{
    constexpr Action kTroubles[] = {None, Fault, Alarm, Fire, MainsLost, BatteryLow};
    return std::ranges::count(kTroubles, ActionOf(k4p2Actions, action)) > 0;
}

void Apply4p2Message(ActionTarget& target, const DecodedMessage& message)
{
    const CObjectCondition& object = target.object;
    s_MessOutcome& outcome = target.outcome;
    const s_Obj4p2Item* item = Find4p2Item(object.F_4P2, outcome.ZoneOrUser);
    if (object.DEVICE_TYPE != kDeviceType4p2 || !item)
        return outcome.Calm();

    outcome.needsQuit = outcome.bAlarmSound = item->needQuit;
    outcome.colorIndex = item->colorIndex;
    const Action action = ActionOf(k4p2Actions, item->action);
    const Zones zones = ZonesOfText(object, item->text, action);
    Perform(target, message, action, zones, !object.M_PARTSISUSED);
    if (action == Fault && (zones.bits & object.ZONE_FIRE_MASK))
        target.MarkForFireService(kFireMarkFault);
}

void ApplyContactIdMessage(ActionTarget& target, const DecodedMessage& message)
{
    const CObjectCondition& object = target.object;
    s_MessOutcome& outcome = target.outcome;
    const s_CidCode signal = s_CidCode::FromValue(message.contactId);
    if (const Action said = ActionOfUnlisted(signal); said != None)
        target.object.Set(ObjectLiveFlag::SaidDisarmed, said == Disarm);
    const Zones zones = ZonesOfSignal(object, signal, ZoneByte(outcome.ZoneOrUser));
    const auto entry = target.context.data.m_EventCodes.FindEntry(object.DEVICE_TYPE, signal);
    if (entry && IsContactIdDeviceType(object.DEVICE_TYPE)) {
        outcome.needsQuit = entry->needQuit;
        outcome.bAlarmSound = entry->soundOn;
        outcome.colorIndex = entry->colorIndex;
    } else if (IsNewAlarm(signal)) {
        // Its restoration is not listed either, so it marks no zone.
        outcome.Alarm();
        return AlarmUnlessZoneIsCalm(target, zones.number);
    } else {
        outcome.Calm();
    }

    const Action action = ActionOfSignal(target.context.data, object.DEVICE_TYPE, signal);
    Perform(target, message, action, zones, true);
    // These name a user in the place of a zone. Key switches are numbered, too, but belong to nobody.
    constexpr quint16 kSignalsByUser[] = {400, 401, 402, 407, 441};
    if (action != None && IsAmong(signal.code, kSignalsByUser) && ObjCond_IsUserInSet31(object, ZoneByte(message.data)))
        target.context.blackListedUsers.push_back(target.address);
    if (action == Disarm)
        target.CheckScheduleAfresh(message.stamp);
    if (action == Fire)
        target.MarkForFireService(kFireMarkWarning);
}

std::optional<bool> TableArms(const ReferenceData& data, const CObjectCondition& object, const CJournalElement& row)
{
    Action action = None;
    if (row.code == kMessCode4p2 && object.DEVICE_TYPE == kDeviceType4p2) {
        if (const s_Obj4p2Item* item = Find4p2Item(object.F_4P2, row.dataWord))
            action = ActionOf(k4p2Actions, item->action);
    } else if (row.code == kMessContactId) {
        action = ActionOfSignal(data, object.DEVICE_TYPE, s_CidCode::FromValue(row.contactId));
    }
    return action == Arm || action == Disarm ? std::optional(action == Arm) : std::nullopt;
}

bool IsBurglary(const CObjectCondition& object, const DecodedMessage& message, bool isByCode)
{
    quint32 zones = message.GetZoneMask();
    // A panic signal or a "4+2" code that names no zone may come from a panic button.
    if (message.code == kMessContactId) {
        const quint8 zone = ZoneByte(message.data);
        zones = ZoneIsEnabled16(zone, object);
        isByCode |= zone != 0 && IsZoneAsPanic(object.DEVICE_TYPE, s_CidCode::FromValue(message.contactId));
    } else if (message.code == kMessCode4p2) {
        const s_Obj4p2Item* item = Find4p2Item(object.F_4P2, message.data);
        if (item && ActionOf(k4p2Actions, item->action) == Alarm)
            zones = ZonesOfText(object, item->text, Alarm).bits;
        isByCode = zones != 0;
    }
    // Such a zone is never disarmed.
    return isByCode && (zones & (object.ZONE_FIRE_MASK | object.ZONE_ALARM_BUTTON_MASK)) == 0;
}

bool Ends4p2Alarms(const CObjectCondition& object, quint16 code)
{
    constexpr Action kEnds[] = {Arm, RestoreZones, RestoreAll, MainsRestored, BatteryCharged};
    const s_Obj4p2Item* item = Find4p2Item(object.F_4P2, code);
    if (!item)
        return false;
    const Action action = ActionOf(k4p2Actions, item->action);
    // The end of a fire has no action of its own.
    return std::ranges::count(kEnds, action) > 0 || (action == None && !item->needQuit);
}
