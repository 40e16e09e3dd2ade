#include "tests/station/editors/settings/open_sheet.h"

#include "station/objects/reload/reload.h"

SecondWorkstation::SecondWorkstation()
{
    state.m_settings.SetWorkStation(2);
    state.m_db.Open(s_DBLocation::Default());
    EXPECT_TRUE(LoadAllReferenceData(data, state, ui));
}

const ReferenceData& SecondWorkstation::Follow()
{
    EXPECT_TRUE(PollAndReloadTables(data, state, ui));
    return data;
}
