#include "station/events/actions/zone_actions.h"

#include "station/core/settings/program_settings.h"
#include "station/events/actions/action_target.h"
#include "station/events/actions/notices/fire_monitoring.h"
#include "station/events/actions/notices/notifications.h"
#include "station/events/decoder/decoded_message.h"
#include "station/objects/event_codes.h"

namespace {

constexpr int kLastSwitchableZone = 96;
/// In an alarm mask, the bit of zone 16 also stands for every zone above it.
constexpr quint32 kHighZonesBit = 0x8000;
/// Its restored zones count as an arming event, which clears the bottom table.
constexpr quint16 kDeviceTypeArmedByRestoring = 9;

bool IsSwitchableHighZone(int zone)
{
    return zone > kMaskZoneCount && zone <= kLastSwitchableZone;
}

class ZoneMessage {
public:
    ZoneMessage(ActionTarget& target, const DecodedMessage& message)
        : m_target(target), m_object(target.object), m_outcome(target.outcome), m_message(message),
          m_zone(target.outcome.ZoneOrUser), m_bit(ZoneIsEnabled16(m_zone, target.object))
    {
    }

    void Apply()
    {
        switch (m_message.code) {
        case kMessRepeatedZoneAlarm:
        case kMessZoneAlarm:
        case kMessTechZoneAlarm:
            RememberZone();
            return Alarm();
        case kMessEntryDelay:
            return Alarm();
        case kMessZoneFault:
        case kMessFireZoneFault:
        case kMessPanicButtonFault:
            RememberZone();
            return Fault();
        case kMessFire1:
        case kMessFire2:
        case kMessPanicButton:
            RememberZone();
            return Emergency();
        case kMessKeyFobPanic:
            return RememberZone();
        case kMessZoneRestored:
        case kMessTechZoneRestored:
            return Restored();
        case kMessFireZoneRestored:
        case kMessPanicButtonRestored:
            return EmergencyZoneRestored();
        case kMessAlarmMask:
            return AlarmMask();
        default:
            break;
        }
    }

private:
    bool HasNoBit() const { return m_zone > kMaskZoneCount; }

    /// An alarm mask cannot tell the high zones apart, so they stay switched off only while no other one speaks.
    void RememberZone()
    {
        m_object.m_LastZoneNum = static_cast<quint8>(m_zone);
        if (IsSwitchableHighZone(m_object.m_LastZoneNum) && !LastZoneIsSwitchedOff())
            m_object.m_OffZones17to96.reset();
    }

    bool LastZoneIsSwitchedOff() const
    {
        return IsSwitchableHighZone(m_object.m_LastZoneNum) && m_object.m_OffZones17to96[m_object.m_LastZoneNum - 1];
    }

    bool IsSwitchedOff() const
    {
        if (IsSwitchableHighZone(m_zone))
            return m_object.m_OffZones17to96[m_zone - 1];
        return m_zone != 0 && !HasNoBit() && m_bit == 0;
    }

    void Disregard(bool hide)
    {
        m_outcome.bNotJournaled |= hide;
        m_outcome.bZoneEvent = false;
        m_outcome.Calm();
    }

    /// True when the zone has a bit and is switched on, so that the message changes the masks.
    bool BeginZoneEvent()
    {
        m_outcome.bZoneEvent = true;
        // A message that names no zone cannot have been switched off.
        if (m_bit == 0 && m_zone != 0 && !HasNoBit())
            Disregard(m_target.settings.m_bDontShowShutedDownZonezMessages);
        return m_bit != 0;
    }

    void UseZonesOwnHandling()
    {
        if (const s_ObjAddEventItem* item = ObjCond_FindAddEvent(m_object, m_zone)) {
            m_outcome.needsQuit = item->onBreak.quit != 0;
            m_outcome.colorIndex = item->onBreak.color;
        }
    }

    void PutInAlarm()
    {
        m_object.ma_AZM |= m_bit;
        m_object.ma_BZM &= ~m_bit;
    }

    bool AnyFireZoneInAlarm() const { return (m_object.ma_AZM & m_object.ZONE_FIRE_MASK) != 0; }

    /// The service must not turn back while another zone burns.
    void EndFire()
    {
        m_object.m_BurningZones.reset(static_cast<quint8>(m_zone));
        if (!IsSwitchedOff() && !AnyFireZoneInAlarm() && m_object.m_BurningZones.none())
            m_target.MarkForFireService(kFireMarkRestored);
    }

    void Alarm()
    {
        if (HasNoBit() && ObjCond_IsZoneInSet256(m_object, m_zone)) {
            m_outcome.needsQuit = false;
            m_target.StartEntryDelay();
        }
        if (!BeginZoneEvent())
            return;
        UseZonesOwnHandling();
        if (m_target.IsOnTheWayIn(m_bit))
            m_outcome.needsQuit = false;
        if (m_bit & m_object.ZONE_ENTER_MASK)
            m_target.StartEntryDelay();
        PutInAlarm();
        if (m_message.code == kMessZoneAlarm && AnyFireZoneInAlarm())
            m_target.MarkForFireService(kFireMarkWarning);
    }

    void Fault()
    {
        if (!BeginZoneEvent())
            return;
        if (m_message.code == kMessFireZoneFault)
            UseZonesOwnHandling();
        m_target.ReleaseZones(m_bit);
        m_object.ma_BZM |= m_bit;
        if (m_message.code != kMessPanicButtonFault && (m_bit & m_object.ZONE_FIRE_MASK))
            m_target.MarkForFireService(kFireMarkFault);
    }

    /// Whoever comes to help needs no bit in the masks.
    void Emergency()
    {
        const bool hasBit = BeginZoneEvent();
        if (IsSwitchedOff())
            return;
        if (hasBit)
            UseZonesOwnHandling();
        const bool isFire = m_message.code != kMessPanicButton;
        // Without a bit only this lamp shows the fire, and lets the operator end one whose restoration was lost.
        if (m_message.code == kMessFire1 || (isFire && !hasBit))
            m_object.Set(LampFlag::Fire);
        else
            PutInAlarm();
        if (isFire) {
            m_object.m_BurningZones.set(static_cast<quint8>(m_zone));
            m_target.MarkForFireService(m_message.code == kMessFire1 ? kFireMarkWarning : kFireMarkFire);
        }
        ReportAlarmKind(m_target, m_message);
    }

    void Restored()
    {
        if (HasNoBit())
            return;
        if (m_bit == 0 && m_target.settings.m_bDontShowShutedDownZonezMessages) {
            m_outcome.bNotJournaled = true;
            return;
        }
        if (m_bit != 0 && m_object.DEVICE_TYPE == kDeviceTypeArmedByRestoring)
            m_outcome.bArmingEvent = true;
        Restore();
        if (m_message.code == kMessZoneRestored)
            EndFire();
    }

    void EmergencyZoneRestored()
    {
        if (m_bit != 0)
            Restore();
        if (m_message.code == kMessFireZoneRestored)
            EndFire();
    }

    void Restore()
    {
        m_target.RestoreZones(m_bit);
        m_target.LeaveBottomTableIfQuiet();
    }

    /// The entry delay will tell what these zones mean. Not one that may burn, nor a bit that may be another zone's.
    bool IsOnlyTheWayIn(quint32 zones) const
    {
        const quint32 wayIn = m_object.ZONE_ENTER_MASK | m_object.ZONE_PASSAGE_MASK;
        const quint32 others = m_object.ZONE_FIRE_MASK | m_object.ZONE_ALARM_BUTTON_MASK | kHighZonesBit;
        return m_object.m_bIsArmed && m_object.Has(ObjectLiveFlag::DisarmDelay) && (zones & (~wayIn | others)) == 0;
    }

    void AlarmMask()
    {
        m_outcome.bZoneEvent = !m_object.Has(ObjectLiveFlag::InBottomTable);
        if (m_object.M_PARTSISUSED) {
            m_object.pm_a = m_outcome.ZoneOrUser;
            m_object.pm_b &= ~m_object.pm_a;
            m_object.pm_g &= ~m_object.pm_a;
            return;
        }
        const quint32 zones = m_outcome.ZoneOrUser & ~m_object.ZONE_SHUTDOWN_MASK;
        // A zone that the card lacks cannot have been switched off.
        const quint32 inAlarm = zones | (m_message.DataValue() & ~m_object.ZONE_BEING_MASK);
        if (inAlarm == 0)
            return Disregard(m_target.settings.m_bDontShowTrevozhIfEmptyMask);
        if (inAlarm == kHighZonesBit && LastZoneIsSwitchedOff())
            return Disregard(false);
        if (IsOnlyTheWayIn(inAlarm))
            m_outcome.needsQuit = false;
        m_target.ReleaseZones(zones);
        m_object.ma_AZM = zones;
    }

    ActionTarget& m_target;
    CObjectCondition& m_object;
    s_MessOutcome& m_outcome;
    const DecodedMessage& m_message;
    const int m_zone;
    const quint32 m_bit; ///< 0 for a zone that is switched off or has none.
};

} // namespace

void ApplyZoneMessage(ActionTarget& target, const DecodedMessage& message)
{
    ZoneMessage(target, message).Apply();
}

void ReportAlarmKind(ActionTarget& target, const DecodedMessage& message)
{
    target.outcome.bZoneEvent = true;
    target.outcome.alarmKindText =
        m_a_AlarmKindText_ForObject(target.settings, message.code, target.object, target.address);
}
