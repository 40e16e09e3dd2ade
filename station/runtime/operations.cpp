#include "station/runtime/operations.h"

#include "platform/installation.h"
#include "platform/process.h"
#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/objects/lamps/lamp_positions.h"
#include "station/objects/storage/object_save.h"

namespace {

bool Report(OperatorInterface& ui, const Status& status)
{
    if (!status)
        ui.Notify({.text = status.Reason(), .severity = Severity::Error});
    return bool(status);
}

} // namespace

bool SaveObjectEdit(const StationContext& station, ObjectPictureStore& pictures, const s_ObjEditRequest& request)
{
    const auto save = [&]() -> quint16 {
        const auto event = CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(station.data, station.state, station.ui,
                                                                               pictures, request);
        return event.value_or(OperatorEventCode{});
    };
    return station.processor.ApplyObjectEditThroughSluice(request, save) != 0;
}

bool SortLampsAfterConfirmation(const StationContext& station)
{
    const auto confirms = [&station](const QString& text) { return station.ui.Ask({text}) == Answer::Yes; };
    return confirms("Действительно хотите отсортировать лампы по возрастанию?") &&
           confirms("Подтвердите ещё раз сортировку ламп по возрастанию.") &&
           Report(station.ui, CNewLampDialog_SortLampPosesAscending(station.data, station.state));
}

void StartConfiguredProgram(const StationContext& station, const QString& argument)
{
    const QString program = station.state.m_settings.m_calltoProgrammString.trimmed();
    if (!program.isEmpty())
        Report(station.ui, platform::StartDetached(platform::MapStoredPath(program), {argument}));
}
