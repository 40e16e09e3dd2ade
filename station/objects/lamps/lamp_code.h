#pragma once

#include "common/obj_addr.h"

class CZV3ObjectsList;

/// The look of a lamp: one of the whole pictures, or one circle with one background; plus the last two marks.
using LampCode = quint32;

enum LampMark : quint32 {
    // Whole pictures.
    kLampTestLost = 0x1,
    kLampProtectionLost = 0x2,
    kLampDebtor = 0x4,
    kLampIgnored = 0x8,
    kLampNotAcknowledged = 0x10,
    kLampDisarmDelayOver = 0x20,
    kLampAlarmsIgnored = 0x10000,

    // Circles. A marked one says that a panic button is switched off.
    kLampDisarmed = 0x40,
    kLampDisarmedMarked = 0x80,
    kLampArmed = 0x100,
    kLampArmedMarked = 0x200,
    kLampAlarm = 0x400,
    kLampAlarmMarked = 0x800,

    // Backgrounds. A marked one says that some other zone is switched off.
    kLampNoTrouble = 0x1000,
    kLampNoTroubleMarked = 0x2000,
    kLampTrouble = 0x4000,
    kLampTroubleMarked = 0x8000,

    kLampPeriodicsOff = 0x20000, ///< The white corner: a periodic message is not supervised.
    kLampBig = 0x40000,          ///< The enlarged lamp of the info strip.
};

/// `hiddenZones` are those that the device type always has switched off (DEV_ALW_SZ_MASK): they leave no mark.
LampCode CNewLampDialog_calc_lamp_code(const CZV3ObjectsList& objects, s_ObjAddr key, quint32 hiddenZones, bool big);
