#include "station/runtime/operations.h"

#include "platform/process.h"
#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/objects/storage/object_save.h"

bool SaveObjectEdit(const StationContext& station, ObjectPictureStore& pictures, const s_ObjEditRequest& request)
{
    const auto save = [&]() -> quint16 {
        const auto event = CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(station.data, station.state, station.ui,
                                                                               pictures, request);
        return event.value_or(OperatorEventCode{});
    };
    return station.processor.ApplyObjectEditThroughSluice(request, save) != 0;
}

void StartConfiguredProgram(const StationContext& station, const QString& argument)
{
    const QString program = station.state.m_settings.m_calltoProgrammString.trimmed();
    if (program.isEmpty())
        return;
    if (const Status started = platform::StartDetached(platform::MapStoredPath(program), {argument}); !started)
        station.ui.Notify({.text = started.Reason(), .severity = Severity::Error});
}
