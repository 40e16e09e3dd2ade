#include "station/objects/lamps/lamp_filter.h"

#include "station/objects/reference_data.h"

std::span<const LampFilterTexts> LampFilterTable()
{
    using enum LampFilter;
    static constexpr LampFilterTexts kTable[] = {
        {NotIgnored, "Все объекты (кроме отключенных)", "всё, кр.отключенных"},
        {All, "Все объекты", ""},
        {ScheduleViolated, "Объекты с нарушением расписания", "нарушено расписание"},
        {NotificationsOn, "Объекты с включенным SMS или mail информированием", "включено SMS или mail информирование"},
        {NotAcknowledged, "Объекты с неотквитированными сообщениями", "не квитированные"},
        {InAlarm, "Объекты с тревогой", "в тревоге"},
        {Faulty, "Объекты с неисправностями", "с неисправностями"},
        {BatteryDown, "Объекты с разрядом аккумулятора", "аккумулятор"},
        {MainsDown, "Объекты без 220", "проп. 220"},
        {TestLost, "Объекты без тестовых (пропадание)", "проп. тестовых"},
        {ProtectionLost, "Объекты без охранных (пропадание)", "проп. охранных"},
        {PeriodicLost, "Объекты без тестовых или охранных", "проп. ТЕСТОВЫХ или ОХРАННЫХ"},
        {TestOff, "Объекты с отключенными тестовыми", "отключены тестовые"},
        {ProtectionOff, "Объекты с отключенными охранными", "отключены охранные"},
        {ZonesOff, "Объекты с отключенными зонами ", "отключены зоны"},
        {Debtors, "Объекты-должники", "объекты-должники"},
        {UnderMaintenance, "Включен регламент", "включен регламент"},
        {Commercial, "Коммерческие объекты", "коммерческие объекты"},
    };
    return kTable;
}

bool PassesLampFilter(LampFilter filter, const ReferenceData& data, const CObjectCondition& object,
                      const s_ObjTimers& timers)
{
    using enum LampFilter;
    if (object.bObjectIsIgnored)
        return filter == All;

    switch (filter) {
    case NotIgnored:
    case All:
        break;
    case ScheduleViolated:
        return object.m_bTimeTableAlarm;
    case NotificationsOn:
        return object.m_FeedBackProps.Has(kFbckNotificationsOn);
    case NotAcknowledged:
        return object.Has(LampFlag::NotAcknowledged);
    case InAlarm:
        // A fire may be in no zone of the mask.
        return object.ma_AZM != 0 || (object.M_PARTSISUSED && object.pm_a != 0) || object.Has(LampFlag::Fire);
    case Faulty:
        return object.ma_BZM != 0;
    case BatteryDown:
        return object.Has(LampFlag::BatteryDown);
    case MainsDown:
        return object.Has(LampFlag::MainsDown);
    case TestLost:
        return timers.test.IsDue();
    case ProtectionLost:
        return timers.protection.IsDue();
    case PeriodicLost:
        return timers.IsPeriodicLost();
    case TestOff:
        return !timers.test.IsEnabled();
    case ProtectionOff:
        return !timers.protection.IsEnabled();
    case ZonesOff:
        return (object.ZONE_SHUTDOWN_MASK & ~HiddenZonesOf(data, object)) != 0;
    case Debtors:
        return object.Has(ObjectOption::Debtor);
    case UnderMaintenance:
        return timers.reglament.IsEnabled();
    case Commercial:
        return object.Has(ObjectOption::Commercial);
    }
    return true;
}

quint32 HiddenZonesOf(const ReferenceData& data, const CObjectCondition& object)
{
    const auto device = data.m_DevTypes.DevTypes_GetByType(object.DEVICE_TYPE);
    return device ? device->DEV_ALW_SZ_MASK : 0;
}
