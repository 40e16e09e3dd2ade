#include "station/editors/lists/reference_entry_dialogs.h"
#include "station/objects/reference_data.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"

#include <gtest/gtest.h>

namespace {

TEST(TeamEntry, ANewTeamNeedsAFreeNumberAndGetsAName)
{
    ReferenceData data;
    data.m_a_Gbrs[3] = {3, "Север"};
    s_GbrItem team;
    CEnter_GBR_Dialog dialog(nullptr, data, team, true);
    ModalScript script;
    script.Message("не указан номер ГБР").Message("номер ГБР уже используется");
    for (const char* number : {"256", "3", "7"}) {
        EXPECT_EQ(team, s_GbrItem{});
        Type(dialog, "number", number);
        Click(dialog, "ok");
    }
    EXPECT_EQ(team, (s_GbrItem{7, "ГБР 7"}));

    team = data.m_a_Gbrs[3];
    CEnter_GBR_Dialog existing(nullptr, data, team, false);
    EXPECT_FALSE(Find(existing, "number").isEnabled());
    script.Message("Введите телефон группы");
    Type(existing, "address", "ул. Ленина, 1");
    Click(existing, "ok");
    EXPECT_EQ(team, (s_GbrItem{3, "Север", "ул. Ленина, 1"}));
}

TEST(KeyFobEntry, RefusesAnIdThatIsMissingOrTooLarge)
{
    KeyFob fob;
    CEnter_BRELOK11_14_DATADialog dialog(nullptr, fob, true);
    ModalScript script;
    script.Message("не указан ID брелка").Message("от 1 до 65535");
    for (const char* id : {"0", "65537", "12"}) {
        Type(dialog, "id", id);
        Click(dialog, "ok");
    }
    EXPECT_EQ(fob.BREL_ID, 12);
}

} // namespace
