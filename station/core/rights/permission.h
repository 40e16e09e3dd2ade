#pragma once

// Which right each action needs. Nothing else tests a right: see `CheckRights` for the person at this console.

#include "station/core/rights/operator_record.h"
#include "station/core/rights/workstation_record.h"

#include <optional>

class OperatorInterface;

enum class Action {
    // By the operator on shift.
    Acknowledge,
    ControlObject, ///< Whatever changes an object from its lamp and has no right of its own, maintenance included.
    ClearAlarmRows,
    Patrol,
    MarkArmed,
    MarkBattery,
    MarkMains,
    MarkFire,
    RestorePeriodics,
    RestoreZones,
    SwitchZones,
    CommandPanel,
    ArmPanel,
    SwitchPanelZones,
    ArrangeLamps,
    MakeReports,
    OpenConfigurator, ///< To be asked for the password at all.

    // By the operator who has opened the configurator.
    EnterConfigurator,
    EditTables, ///< Those that have no right of their own.
    EditKeyFobsAndTeams,
    ChangeLampSymbols,
    AcknowledgeByForce,
    CreateObject,
    EditObject,
    DeleteObject,
    ImportObjects,
    CreateOperator,
    EditOperator,
    DeleteOperator,
    CreateObjectType,
    EditObjectType,
    DeleteObjectType,
    EditNetwork,
    EditServices,
};

/// The server names a refusal to its client by this number, so new ones go at the end.
enum class Refusal : qint32 {
    OperatorLacksRight = 1,
    OperatorMayNotSend,
    WorkstationMayNotAcknowledge,
    WorkstationMayNotControl,
    WorkstationMayNotReport,
    WorkstationMayNotConfigure,
    BaseNotEditable,
    NotWorking,
    ProcessingHeld,
    ServerLost,
    NoSuchObject,
    ForeignObject,
    MaintenanceWhileArmed,
    MaintenanceOffSchedule,
    MaintenanceRunning,
    NoAlarmsToIgnore,
    NoSuchTeam,
    PanelTakesNoSuchCommand,
    NoWayToPanel,
};

/// What a rule answers: `return {};` or the refusal.
class [[nodiscard]] Permission {
public:
    Permission() = default;
    Permission(Refusal refusal) : m_refusal(refusal) {}

    explicit operator bool() const { return !m_refusal; }
    /// Only for one that was refused.
    Refusal Why() const { return m_refusal.value_or(Refusal{}); }
    /// In words for the operator; empty when granted.
    QString Reason() const;

    /// True when granted; otherwise the operator is told why not.
    bool OrTell(OperatorInterface& ui) const;

private:
    std::optional<Refusal> m_refusal;
};

bool IsConfiguratorAction(Action action);
Permission CheckWorkstation(Action action, const WorkstationRights& rights);
Permission CheckOperator(Action action, const s_OperatorRecord& record);

/// Can be chosen at the login, enter the configurator and give rights to others. A station must always have one.
bool IsChief(const s_OperatorRecord& record);
