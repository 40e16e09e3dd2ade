#pragma once

#include <QString>

#include <span>

class CObjectCondition;
class ReferenceData;
struct s_ObjTimers;

/// Which lamps the panel shows. Only `All` shows the objects that are switched off.
enum class LampFilter {
    NotIgnored = 1,
    All,
    ScheduleViolated,
    NotificationsOn,
    NotAcknowledged,
    InAlarm,
    Faulty,
    BatteryDown,
    MainsDown,
    TestLost,
    ProtectionLost,
    PeriodicLost,
    TestOff,
    ProtectionOff,
    ZonesOff,
    Debtors,
    UnderMaintenance,
    Commercial,
};

struct LampFilterTexts {
    LampFilter filter;
    const char* menuItem;
    const char* caption; ///< For the panel's title.
};

/// In the order of the menu.
std::span<const LampFilterTexts> LampFilterTable();

bool PassesLampFilter(LampFilter filter, const ReferenceData& data, const CObjectCondition& object,
                      const s_ObjTimers& timers);

/// The zones that the object's type of device always has switched off; the panel leaves them out.
quint32 HiddenZonesOf(const ReferenceData& data, const CObjectCondition& object);
