#include "station/objects/lamps/lamp_net_data.h"

void m_a_ObjTimers_SetLampDataFromNetData(s_ObjTimers& timers, const LampNetData& data, bool onlyWhenDue)
{
    timers.test.CheckDueOrForce(data.flags & LampNetData::kTestDue, onlyWhenDue);
    timers.protection.CheckDueOrForce(data.flags & LampNetData::kProtectionDue, onlyWhenDue);
    timers.reglament.SetEnabled(data.flags & LampNetData::kMaintenance);
}

bool ObjCond_ApplyLampState(CZV3ObjectsList& objects, s_ObjAddr key, const LampNetData& data, bool onlyWhenDue)
{
    CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key);
    if (!object)
        return false;
    static_cast<s_ObjLampState&>(*object) = data.lamp;
    m_a_ObjTimers_SetLampDataFromNetData(*objects.m_a_ObjTimers_GetRawPtr(key), data, onlyWhenDue);
    object->Set(ObjectOption::Debtor, data.flags & LampNetData::kDebtor);
    object->m_bIsArmed = data.flags & LampNetData::kArmed;
    object->m_bTimeTableAlarm = data.flags & LampNetData::kTimeTableAlarm;
    return true;
}
