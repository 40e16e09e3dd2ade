#include "station/editors/edit_permission.h"

#include "station/database/console_rights.h"
#include "station/database/station_state.h"
#include "station/widgets/prompts.h"

Database* DatabaseForEdit(QWidget* parent, StationState& state)
{
    if (const Permission permission = CheckEdit(state, Action::EditTables); !permission)
        ShowInfo(parent, permission.Reason());
    return state.GetDatabaseForEdit();
}
