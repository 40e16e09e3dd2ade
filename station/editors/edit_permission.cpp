#include "station/editors/edit_permission.h"

#include "station/database/station_state.h"
#include "station/widgets/prompts.h"

Database* DatabaseForEdit(QWidget* parent, StationState& state)
{
    Database* db = state.GetDatabaseForEdit();
    if (!db)
        ShowInfo(parent, "нет прав на эту операцию");
    return db;
}
