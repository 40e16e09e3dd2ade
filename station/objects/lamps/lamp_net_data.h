#pragma once

#include "station/objects/objects_list.h"

/// One object's lamp as another workstation describes it. The lists that the server sends are in lamp_sync.h.
struct LampNetData {
    enum Flag : quint8 {
        kTestDue = 0x01,
        kProtectionDue = 0x02,
        kTimeTableAlarm = 0x04,
        kArmed = 0x08,
        kMaintenance = 0x10,
        kDebtor = 0x20,
    };

    s_ObjLampState lamp;
    quint8 flags = 0;
};

/// An interval that is not reported as due starts anew; with `onlyWhenDue`, only if it was due here.
void m_a_ObjTimers_SetLampDataFromNetData(s_ObjTimers& timers, const LampNetData& data, bool onlyWhenDue);

/// Whether the object's alarms are ignored stays as this workstation has it. False when there is no such object.
bool ObjCond_ApplyLampState(CZV3ObjectsList& objects, s_ObjAddr key, const LampNetData& data, bool onlyWhenDue);
