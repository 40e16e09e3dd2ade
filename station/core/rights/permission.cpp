#include "station/core/rights/permission.h"

#include "station/core/operator_interface.h"

namespace {

struct WorkstationRight {
    bool WorkstationRights::*granted;
    Refusal refusal;
};

constexpr WorkstationRight kCanQuit{&WorkstationRights::canQuit, Refusal::WorkstationMayNotAcknowledge};
constexpr WorkstationRight kCanEditBase{&WorkstationRights::canEditBase, Refusal::WorkstationMayNotControl};
constexpr WorkstationRight kCanReport{&WorkstationRights::canReport, Refusal::WorkstationMayNotReport};
constexpr WorkstationRight kCanConfigure{&WorkstationRights::canOpenConfigurator, Refusal::WorkstationMayNotConfigure};

struct Needs {
    quint32 operatorRights = 0; ///< All of them.
    const WorkstationRight* workstationRight = nullptr;
};

Needs NeedsOf(Action action)
{
    using enum Action;
    // clang-format off
    switch (action) {
    case Acknowledge:         return {J_quiting, &kCanQuit};
    case ControlObject:       return {0, &kCanEditBase};
    case ClearAlarmRows:      return {J_quiting, &kCanEditBase};
    case Patrol:              return {J_patrul, &kCanEditBase};
    case MarkArmed:           return {J_postanovka, &kCanEditBase};
    case MarkBattery:         return {J_accum, &kCanEditBase};
    case MarkMains:           return {J_220, &kCanEditBase};
    case MarkFire:            return {J_fire, &kCanEditBase};
    case RestorePeriodics:    return {J_test_zorvan, &kCanEditBase};
    case RestoreZones:        return {J_alarmed_broken, &kCanEditBase};
    case SwitchZones:         return {J_zonez, &kCanEditBase};
    case CommandPanel:        return {J_sendFBfrLampz, &kCanEditBase};
    case ArmPanel:            return {J_sendFBfrLampz | J_postanovka, &kCanEditBase};
    case SwitchPanelZones:    return {J_sendFBfrLampz | J_zonez, &kCanEditBase};
    case ArrangeLamps:        return {J_movesortLamps};
    case MakeReports:         return {0, &kCanReport};
    case OpenConfigurator:    return {0, &kCanConfigure};
    case EnterConfigurator:   return {C_come_in};
    case EditTables:          return {};
    case EditKeyFobsAndTeams: return {C_come_in};
    case ChangeLampSymbols:   return {0, &kCanConfigure};
    case AcknowledgeByForce:  return {J_quiting, &kCanQuit};
    case CreateObject:        return {C_obj_create};
    case EditObject:          return {C_obj_edit};
    case DeleteObject:        return {C_obj_del};
    case ImportObjects:       return {C_obj_create | C_obj_edit}; // The file both creates and overwrites them.
    case CreateOperator:      return {C_oper_create};
    case EditOperator:        return {C_oper_edit};
    case DeleteOperator:      return {C_oper_del};
    case CreateObjectType:    return {C_objtype_create};
    case EditObjectType:      return {C_objtype_edit};
    case DeleteObjectType:    return {C_objtype_del};
    case EditNetwork:         return {C_net_edit};
    case EditServices:        return {C_GlobalFB_edit};
    }
    // clang-format on
    Q_UNREACHABLE();
}

constexpr std::pair<Refusal, const char*> kReasons[] = {
    {Refusal::OperatorLacksRight, "У оператора нет прав для этой операции"},
    {Refusal::OperatorMayNotSend, "оператор не имеет прав для отправки сообщений ОС"},
    {Refusal::WorkstationMayNotAcknowledge, "у станции нет прав на эту операцию"},
    {Refusal::WorkstationMayNotControl, "Станция не имеет прав на управление объектами"},
    {Refusal::WorkstationMayNotReport, "Станция не имеет прав на создание отчётов"},
    {Refusal::WorkstationMayNotConfigure, "Станция не имеет прав на открытие Конфигуратора"},
    {Refusal::BaseNotEditable, "нет прав на эту операцию"},
    {Refusal::NotWorking, "Станция не работает с базой данных"},
    {Refusal::ProcessingHeld, "Обработка сообщений приостановлена, повторите команду позже"},
    {Refusal::ServerLost, "Нет связи с сервером"},
    {Refusal::NoSuchObject, "объект не найден или отключен"},
    {Refusal::ForeignObject, "Объект не входит в группы этой станции"},
    {Refusal::MaintenanceWhileArmed, "Регламент не включён: объект под охраной"},
    {Refusal::MaintenanceOffSchedule, "Регламент не включён: расписание объекта сейчас его не разрешает"},
    {Refusal::MaintenanceRunning, "Регламент на объекте уже идёт"},
    {Refusal::NoAlarmsToIgnore, "На объекте нет тревог и неисправностей, которые можно игнорировать"},
    {Refusal::NoSuchTeam, "ГБР не вызвана: она или дежурный оператор удалены из базы"},
    {Refusal::PanelTakesNoSuchCommand, "Эта команда не разрешена в карточке объекта"},
    {Refusal::NoWayToPanel,
     "Команда не отправлена: канал обратной связи не задан или не принял её (разделы 2–16 команд не принимают)"},
};

} // namespace

QString Permission::Reason() const
{
    if (!m_refusal)
        return {};
    for (const auto& [refusal, reason] : kReasons) {
        if (refusal == *m_refusal)
            return reason;
    }
    return QString("отказ № %1").arg(qint32(*m_refusal));
}

bool Permission::OrTell(OperatorInterface& ui) const
{
    if (m_refusal)
        ui.Notify({Reason()});
    return !m_refusal;
}

bool IsConfiguratorAction(Action action)
{
    return action >= Action::EnterConfigurator;
}

Permission CheckWorkstation(Action action, const WorkstationRights& rights)
{
    const WorkstationRight* needed = NeedsOf(action).workstationRight;
    return needed && !(rights.*needed->granted) ? needed->refusal : Permission();
}

Permission CheckOperator(Action action, const s_OperatorRecord& record)
{
    const quint32 missing = NeedsOf(action).operatorRights & ~record.rights;
    if ((missing & J_sendFBfrLampz) != 0)
        return Refusal::OperatorMayNotSend;
    // A view-only operator has no other journal right, so this is the one action that has to ask.
    if (missing != 0 || (action == Action::ControlObject && record.Has(J_viewonly)))
        return Refusal::OperatorLacksRight;
    return {};
}

bool IsChief(const s_OperatorRecord& record)
{
    return !record.name.isEmpty() && record.number <= kLastOperatorNumber &&
           CheckOperator(Action::EnterConfigurator, record) && CheckOperator(Action::CreateOperator, record) &&
           CheckOperator(Action::EditOperator, record);
}
