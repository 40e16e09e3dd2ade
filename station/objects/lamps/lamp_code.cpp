#include "station/objects/lamps/lamp_code.h"

#include "station/objects/objects_list.h"
#include "station/objects/reference/device_types.h"

namespace {

/// What is switched off in an object, as far as its lamp is to tell.
struct SwitchedOff {
    bool panicButtons = false;
    bool otherZones = false;
    bool periodics = false;
};

SwitchedOff FindSwitchedOff(const CObjectCondition& object, const s_ObjTimers& timers, quint32 hiddenZones)
{
    if (object.Has(ObjectOption::HideSpecialSymbols))
        return {};
    const quint32 zones = object.ZONE_SHUTDOWN_MASK & object.ZONE_BEING_MASK & ~hiddenZones;
    const bool is4p2 = object.DEVICE_TYPE == kDeviceType4p2;
    return {.panicButtons = (zones & object.ZONE_ALARM_BUTTON_MASK) != 0,
            .otherZones = !is4p2 && (zones & ~object.ZONE_ALARM_BUTTON_MASK) != 0,
            .periodics = !object.Has(ObjectOption::DontShowOffedPeriodics) &&
                         (!timers.test.IsEnabled() || (!is4p2 && !timers.protection.IsEnabled()))};
}

LampCode ClockPicture(const CObjectCondition& object, const s_ObjTimers& timers)
{
    if (timers.protection.IsDue())
        return kLampProtectionLost;
    if (timers.test.IsDue())
        return kLampTestLost;
    return object.Has(ObjectLiveFlag::DisarmDelay) && timers.access.IsDue() ? LampCode{kLampDisarmDelayOver} : 0;
}

LampCode Circle(bool inAlarm, bool armed, bool marked)
{
    if (inAlarm)
        return marked ? kLampAlarmMarked : kLampAlarm;
    if (armed)
        return marked ? kLampArmedMarked : kLampArmed;
    return marked ? kLampDisarmedMarked : kLampDisarmed;
}

LampCode Background(const CObjectCondition& object, bool marked)
{
    if (object.ma_BZM != 0 || object.m_LampFlags & (LampFlag::Fire | LampFlag::MainsDown | LampFlag::BatteryDown))
        return marked ? kLampTroubleMarked : kLampTrouble;
    return marked ? kLampNoTroubleMarked : kLampNoTrouble;
}

LampCode LampOf(const CObjectCondition& object, const s_ObjTimers& timers, quint32 hiddenZones)
{
    if (object.bObjectIsIgnored)
        return kLampIgnored;
    if (object.Has(ObjectOption::Debtor))
        return kLampDebtor;
    if (object.Has(LampFlag::NotAcknowledged))
        return kLampNotAcknowledged;

    const SwitchedOff off = FindSwitchedOff(object, timers, hiddenZones);
    const LampCode corner = off.periodics ? LampCode{kLampPeriodicsOff} : 0;
    if (timers.AreAlarmsIgnored())
        return corner | kLampAlarmsIgnored;

    // An alarm outranks every clock.
    const bool inAlarm = (object.ma_AZM & object.ZONE_BEING_MASK) != 0;
    if (const LampCode clock = inAlarm ? 0 : ClockPicture(object, timers))
        return corner | clock;
    return corner | Circle(inAlarm, object.m_bIsArmed, off.panicButtons) | Background(object, off.otherZones);
}

} // namespace

LampCode CNewLampDialog_calc_lamp_code(const CZV3ObjectsList& objects, s_ObjAddr key, quint32 hiddenZones, bool big)
{
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key);
    const LampCode code = object ? LampOf(*object, *objects.m_a_ObjTimers_GetRawPtr(key), hiddenZones) : 0;
    return big ? code | kLampBig : code;
}
