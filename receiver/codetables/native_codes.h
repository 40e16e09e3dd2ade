#pragma once

#include <QtGlobal>

// The native message codes (`kyrMesCod`) that the receiver treats specially.
constexpr quint32 kNativeModemRegistration = 0;
constexpr quint32 kNativeAccess = 5;
constexpr quint32 kNativeArming = 6;
constexpr quint32 kNativeZoneNotArmed = 10;
constexpr quint32 kNativeParameter = 23;
constexpr quint32 kNativeDisarming = 64;
constexpr quint32 kNativeContactId = 93;
constexpr quint32 kNativeGuardPeriodic = 96;
constexpr quint32 kNativeTestPeriodic = 97;
constexpr quint32 kNativeAccessControl = 98;
constexpr quint32 kNativeAlarmRepeat = 100;
constexpr quint32 kNativeCpuReset = 117;
