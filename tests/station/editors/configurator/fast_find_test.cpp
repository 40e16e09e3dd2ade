#include "station/editors/tools/fast_find_dialog.h"
#include "station/objects/event_codes.h"
#include "tests/station/editors/configurator/configurator_fixture.h"
#include "tests/support/windows/screenshot.h"

namespace {

class FastFind : public ConfiguratorFixture {
protected:
    void SetUp() override
    {
        ConfiguratorFixture::SetUp();
        ShowWindow(window);
        QObject::connect(&window, &CFastFindDialog::ObjectPointedAt,
                         [this](s_ObjAddr address) { pointedAt = address; });
    }

    void PressDigits(const QString& digits)
    {
        for (const QChar digit : digits)
            Click(window, QString("digit") + digit);
    }

    CPConfDialog search{nullptr, station.runtime, windows, cardMemory, CPConfDialog::Mode::Search};
    CFastFindDialog window{nullptr, station.processor, search};
    s_ObjAddr pointedAt;
};

TEST_F(FastFind, TheKeypadFillsTheFieldUsedLast)
{
    PressDigits("13");
    EXPECT_TRUE(Find(window, "contactIdPartition").isVisible());
    SaveScreenshot(window, "configurator-fast-find");
    PressDigits("4567");
    EXPECT_EQ(TextOf(window, "number"), "13456");
    EXPECT_FALSE(Find(window, "contactIdPartition").isVisible());

    window.FocusPartition();
    PressDigits("23");
    EXPECT_EQ(TextOf(window, "partition"), "12");
    Click(window, "clear");
    PressDigits("9");
    EXPECT_EQ(TextOf(window, "number") + '/' + TextOf(window, "partition"), "9/");
}

TEST_F(FastFind, ShowOpensTheSearchWindowAndClosesItTheSecondTime)
{
    PressDigits("12");
    Click(window, "show");
    EXPECT_EQ(pointedAt, kShop);
    EXPECT_TRUE(search.isVisible());
    EXPECT_THAT(Listed(search), testing::ElementsAre("12/1", "12/2"));
    Click(window, "show");
    EXPECT_FALSE(search.isVisible());
}

TEST_F(FastFind, ShowChoosesTheTypedPartitionEvenWhenItIsNotRegistered)
{
    s_ObjAddr chosen;
    QObject::connect(&search, &CPConfDialog::ObjectChosen, [&](s_ObjAddr address) { chosen = address; });
    const auto show = [&](const char* number, const char* partition) {
        Type(window, "number", number);
        Type(window, "partition", partition);
        Click(window, "show");
        return chosen;
    };
    EXPECT_EQ(show("12", "2"), kShopStore);
    EXPECT_EQ(RowTexts(Table(search), Table(search).currentIndex().row())[1], "2");
    EXPECT_EQ(show("13", "3"), (s_ObjAddr{13, 3}));

    EXPECT_EQ(show("12", "2"), kShopStore);
    EXPECT_EQ(show("12", ""), kShop);
    EXPECT_FALSE(search.isVisible());
    ShowWindow(search);
    EXPECT_EQ(RowTexts(Table(search), Table(search).currentIndex().row())[1], "1");
}

TEST_F(FastFind, EnterSwitchesTheJournalsFilter)
{
    struct Step {
        const char* number;
        const char* partition;
        s_ObjAddr filter;
    };
    const Step steps[] = {{"12", "", kShop},     {"12", "2", kShopStore}, {"12", "2", {}},    {"13", "1", kBank},
                          {"65548", "1", kBank}, {"12", "17", kBank},     {"12", "0", kBank}, {"0", "1", {}}};
    for (const auto& [number, partition, filter] : steps) {
        Type(window, "number", number);
        Type(window, "partition", partition);
        PressKey(Find(window, "number"), Qt::Key_Return);
        const s_GridObjectFilter& now = station.journal.Rows().Filter();
        EXPECT_EQ(now.objectOn ? now.address : s_ObjAddr{}, filter) << number << '/' << partition;
    }
    EXPECT_TRUE(window.isVisible());

    Type(window, "partition", "2");
    Type(window, "number", "123");
    EXPECT_EQ(TextOf(window, "partition"), "1") << "of the object before";
    Type(window, "partition", "2");
    PressKey(Find(window, "number"), Qt::Key_Backspace);
    EXPECT_EQ(TextOf(window, "partition"), "2") << "only a digit was corrected";
}

TEST_F(FastFind, GivesFiveMinutesOfMaintenanceOnce)
{
    Type(window, "number", "99");
    Click(window, "maintenance");
    Type(window, "number", "12");
    Click(window, "maintenance");
    Click(window, "maintenance");
    EXPECT_TRUE(station.data.m_Objects.m_a_ObjTimers_GetIsReglamentNow(kShop));
    EXPECT_EQ(station.data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop)->reglament.Timer().Period(), 5min);
    EXPECT_EQ(station.CountLogged(kOperMaintenanceOn), 1);
}

TEST_F(FastFind, MaintenanceFollowsTheRuleOfTheLampMenu)
{
    const auto refusal = [this] {
        window.StartMaintenance();
        return station.ui.NoticeTexts().join('|').section('|', -1);
    };
    StationState& state = station.state;
    Type(window, "number", "12");

    const quint32 rights = std::exchange(state.m_curOperator.rights, J_viewonly);
    EXPECT_EQ(refusal(), "У оператора нет прав для этой операции");
    state.m_curOperator.rights = rights;

    state.m_settings.SetWorkStation(2);
    state.m_settings.m_OwnWsRecord.rights = {};
    EXPECT_EQ(refusal(), "Станция не имеет прав на управление объектами");
    state.m_settings.SetWorkStation(1);

    Object(kShop)->m_bIsArmed = true;
    EXPECT_EQ(refusal(), "Регламент не включён: объект под охраной");
    EXPECT_FALSE(station.data.m_Objects.m_a_ObjTimers_GetIsReglamentNow(kShop));
}

} // namespace
