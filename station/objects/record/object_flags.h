#pragma once

#include <QFlags>

/// The options of an object's card. Each has its own column and JSON key.
enum class ObjectOption : quint32 {
    HideSpecialSymbols = 1u << 0,       ///< HIDE_SPECIAL_SYMB
    DontShowOffedPeriodics = 1u << 1,   ///< DONT_SHOW_OFFED_PERIODICS
    HardMin = 1u << 8,                  ///< HARD_PERIODICS & 1: protection periodics are always journaled.
    HardTest = 1u << 9,                 ///< HARD_PERIODICS & 2: tests are always journaled.
    Debtor = 1u << 10,                  ///< IS_DOLZHNIK
    AutoOffByTest = 1u << 16,           ///< AUTOOFFBYTEST_OBJ
    AutoOffByAccess = 1u << 17,         ///< AUTOOFFBYACCS_OBJ
    DontWaitForArmSignal = 1u << 18,    ///< DONTSTANDBYOHRNSIGNAL_OBJ
    SmsOnlyIfScheduleBroken = 1u << 19, ///< SENDSMSIF_TT_BR_ONLY_OBJ
    RepeatPeriodicAlarms = 1u << 20,    ///< M_BREPPERIODALARMS
    CalmTampers = 1u << 21,             ///< M_BCALMDOWNTEMPERS
    CalmRadioBatteries = 1u << 22,      ///< M_BCALMBATTRDNKEYRINGS
    Commercial = 1u << 23,              ///< M_BIS_KOMMERCE
    UseTechnician = 1u << 31,           ///< USE_TECHNIC
};
Q_DECLARE_FLAGS(ObjectOptions, ObjectOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(ObjectOptions)

/// What event processing leaves on an object. The next tick turns each Pending flag into its system event.
enum class ObjectLiveFlag : quint32 {
    InBottomTable = 1u << 6, ///< The journal's bottom table holds a message of the object.
    PendingAlarmIgnoringEnded = 1u << 7,
    HasReceivedCoordinates = 1u << 8, ///< From the companion program, which the database does not know.
    LossIsOld = 1u << 9,              ///< It was reported before the object was switched off.
    SaidDisarmed = 1u << 10,          ///< Its last word, also by Contact ID signals that its type does not know.
    PendingNoArmSignal = 1u << 24,
    PendingNoDisarmSignal = 1u << 25,
    DisarmDelay = 1u << 26, ///< An entry zone has opened and the access interval is watched.
    PendingControlByProtection = 1u << 27,
    PendingControlByTest = 1u << 28,
    PendingLinkRestored = 1u << 29,
    PendingTechnician = 1u << 30,
};
Q_DECLARE_FLAGS(ObjectLiveFlags, ObjectLiveFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(ObjectLiveFlags)

/// The bits of `m_LampFlags`, as lamp synchronisation carries them.
enum class LampFlag : quint8 {
    Fire = 0x01,
    MainsDown = 0x02,
    BatteryDown = 0x04,
    NotAcknowledged = 0x08,
};
Q_DECLARE_FLAGS(LampFlags, LampFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(LampFlags)

/// The values of CHANCTRL_ON.
enum ObjectImportance : quint8 { kOrdinaryObject = 0, kImportantObject = 1, kMostImportantObject = 2 };
