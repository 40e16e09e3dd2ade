#pragma once

#include "common/device_codes.h"

#include <QtGlobal>

// The codes of the journal: MESS_TYPE of MESS_TYPES and MESS_LOG. The ranges do not overlap. Below the first are the
// messages of devices (kind 'N').

constexpr quint16 kFirstSystemEvent = 256;
constexpr quint16 kFirstOperatorEvent = 512;
constexpr quint16 kLastMessageCode = 766;

/// What the station notices itself (kind 'A').
enum SystemEventCode : quint16 {
    kSysProtectionLost = 256,
    kSysTestLost = 257,
    kSysLinkRestored = 258,
    kSysTechnician = 259,
    kSysNoDisarmSignal = 260,
    kSysNoArmSignal = 261,
    kSysControlByProtection = 262,
    kSysControlByTest = 263,
    kSysJournalAutoSaved = 264,
    kSysJournalSavedByOperator = 265,
    kSysJournalSavedToDefault = 266,
    kSysJournalSaveFailed = 267,
    kSysAlarmIgnoringEnded = 268,
    kSysArmingAllowed = 269,
    kSysArmingRefused = 270,
    kSysArmedFromStation = 271,
    kSysDisarmingAllowed = 272,
    kSysDisarmingRefused = 273,
    kSysOutputCommand = 274,
    kSysScheduleViolated = 275,
    kSysPanelNotConnected = 276,
    kSysNoMessages = 277,
    kSysModemError = 279,
    kSysBackupFailed = 280,
    kSysBlackListedUser = 281,
    kSysModemLost = 282,
    kSysModemRestored = 283,
    kSysReceiverLost = 284,
    kSysReceiverRestored = 285,
    kSysFireMonitoringLost = 286, ///< At an object: the service is there, but has refused the object's card or fire.
    kSysFireMonitoringRestored = 287,
    kSysWorkstationStarted = 509,
    kSysWorkstationStopped = 510,
};

/// What an operator does (kind 'U').
enum OperatorEventCode : quint16 {
    kOperMainsLost = 512,
    kOperMainsRestored = 513,
    kOperBatteryLow = 514,
    kOperBatteryRestored = 515,
    kOperPatrol = 516,
    kOperArmed = 517,
    kOperDisarmed = 518,
    kOperFireSet = 519,
    kOperFireCleared = 520,
    kOperShiftTaken = 521,
    kOperShiftHandedOver = 522,
    kOperTestRestored = 523,
    kOperProtectionRestored = 524,
    kOperConfiguratorOpened = 525,
    kOperSpecialSymbolsHidden = 526,
    kOperSpecialSymbolsShown = 527,
    kOperAlarmIgnoringOn = 528,
    kOperAlarmIgnoringOff = 529,
    kOperObjectChanged = 530,
    kOperObjectAdded = 531,
    kOperObjectDeleted = 532,
    kOperMaintenance1Hour = 533,
    kOperMaintenance3Hours = 534,
    kOperMaintenance5Hours = 535,
    kOperMaintenanceOff = 536,
    kOperForcedAcknowledgement = 537,
    kOperObjectRenumbered = 539,
    kOperTamperIgnoringOn = 540,
    kOperTamperIgnoringOff = 541,
    kOperRadioBatteryIgnoringOn = 542,
    kOperRadioBatteryIgnoringOff = 543,
    kOperInspectionEnded = 546,
    kOperMaintenanceOn = 547, ///< For the number of minutes that the row carries.
    kOperTeamCalled = 548,
    kOperZoneSwitchedOn = 764,
    kOperZoneSwitchedOff = 765,
    kOperZoneRestored = 766,
};
