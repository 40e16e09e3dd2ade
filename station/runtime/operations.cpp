#include "station/runtime/operations.h"

#include "platform/process.h"
#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"
#include "station/database/console_rights.h"
#include "station/database/station_state.h"
#include "station/events/actions/operator_actions.h"
#include "station/events/commands/command_rules.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/group_warnings.h"
#include "station/objects/storage/object_save.h"

#include <QFile>

namespace {

Action ActionOf(ObjectEditOperation operation)
{
    if (operation == ObjectEditOperation::Add)
        return Action::CreateObject;
    return operation == ObjectEditOperation::Delete ? Action::DeleteObject : Action::EditObject;
}

} // namespace

bool SaveObjectEdit(const StationContext& station, ObjectPictureStore& pictures, const s_ObjEditRequest& request)
{
    if (!CheckEdit(station.state, ActionOf(request.m_Operation)).OrTell(station.ui))
        return false;
    const auto save = [&]() -> quint16 {
        const auto event = CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(station.data, station.state, station.ui,
                                                                               pictures, request);
        return event.value_or(OperatorEventCode{});
    };
    if (station.processor.ApplyObjectEditThroughSluice(request, save) == 0)
        return false;
    const QString warning = WarnOfGroups(station.data, station.state, std::set<int>{request.m_Object.WORKSTATION});
    if (request.m_Operation != ObjectEditOperation::Delete && !warning.isEmpty())
        station.ui.Notify({warning});
    return true;
}

void ChangeSpecialSymbols(const StationContext& station, quint16 command)
{
    if (!CheckProcessing(station.processor.Context(), Action::ChangeLampSymbols).OrTell(station.ui))
        return;
    const OperatorEventCode event = command < kShowOnAll ? kOperSpecialSymbolsHidden : kOperSpecialSymbolsShown;
    station.processor.ProMes_MakeOperatorEvent(event, {},
                                               {.value = command, .by = station.state.m_configuratorOperator});
}

Status AcknowledgeAllByForce(const StationContext& station)
{
    if (const Permission rights = CheckEdit(station.state, Action::AcknowledgeByForce); !rights)
        return Failure{rights.Reason()};
    const s_OperatorRecord by = station.state.m_configuratorOperator;
    if (const Status written = station.journal.AcknowledgeAllByForce(by.number); !written)
        return Failure{"Не удалось квитировать из-за ошибки при работе с базой\n\n" + written.Reason()};
    station.processor.ProMes_MakeOperatorEvent(kOperForcedAcknowledgement, {}, {.by = by});
    return {};
}

void StartConfiguredProgram(const StationContext& station, const QString& argument)
{
    const QString program = station.state.m_settings.m_calltoProgrammString.trimmed();
    if (program.isEmpty())
        return;
    // Blanks belong to a program's path, or options follow it.
    const bool isPath = QFile::exists(platform::MapStoredPath(program));
    const QStringList words = isPath ? QStringList(program) : QProcess::splitCommand(program);
    const QString path = platform::MapStoredPath(words.value(0));
    const Status started = platform::StartDetached(path.isEmpty() ? words.value(0) : path, words.mid(1) << argument);
    if (!started)
        station.ui.Notify({.text = started.Reason(), .severity = Severity::Error});
}
