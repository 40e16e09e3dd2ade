#include "station/runtime/build_date.h"
#include "station/runtime/parts/links/station_network.h"
#include "tests/station/editors/settings/open_sheet.h"
#include "tests/support/free_port.h"

using testing::ElementsAre;

namespace {

constexpr int kClientRow = 1;
enum { kName = 1, kAllowed, kLogin, kPassword, kOptions, kFilter };

void EditCell(ModalScript& script, CGridEditVyx& grid, int column, const std::optional<QString>& text)
{
    script.Dialog([text](QWidget& editor) {
        if (text)
            Type(editor, "text", *text);
        PressKey(Find(editor, "text"), Qt::Key_Return);
    });
    DoubleClickCell(grid, kClientRow, column);
}

/// Workstation 2 as it knocks at the server.
struct Client {
    Client(quint16 port, const QString& password)
    {
        link.Configure({"127.0.0.1", port});
        link.Start();
        link.SendAccount({2, {}, "пост#2", password, BuildDateText(false)});
        EXPECT_TRUE(WaitFor([this] { return link.LoginAnswer().has_value(); }));
    }

    NetMessQueue messages;
    CThread_client_of_ZV2plus link{messages};
};

} // namespace

TEST_F(SettingsSheet, AnAccountSetOnTheNetworkPageAdmitsItsClient)
{
    SecondWorkstation other;
    QWidget& page = Page("network");
    CGridEditVyx& grid = GridOf(page, "rights");
    DoubleClickCell(grid, kClientRow, kName); // Not allowed yet, so no editor opens.
    DoubleClickCell(grid, kClientRow, kAllowed);
    EditCell(script, grid, kName, "О'Нил");
    EditCell(script, grid, kLogin, "пост 2");
    EditCell(script, grid, kPassword, "secret");
    EditCell(script, grid, kPassword, std::nullopt);

    // An empty filter would silence the client.
    script.Dialog([](QWidget& filter) { Click(filter, "ok"); });
    DoubleClickCell(grid, kClientRow, kFilter);
    EXPECT_EQ(RowTexts(grid, kClientRow).back(), "");
    script.Menu("Квитирование").Menu("Создание отчётов").Menu("Фильтр включен");
    script.Dialog([](QWidget& filter) {
        Click(filter, "allOn");
        Click(filter, "ok");
    });
    script.Menu("Выход (Esc)");
    ClickCell(grid, kClientRow, kName, Qt::RightButton);
    EXPECT_THAT(RowTexts(grid, kClientRow),
                ElementsAre("2", "О#Нил", "*", "пост#2", "********", "прав.кн.мыши", "Вкл."));
    EXPECT_FALSE(state.m_workstations.AnyEnabled());

    const quint16 port = FreePort();
    Type(page, "listenPort", QString::number(port));
    Click(page, "save");

    other.Follow();
    const s_WorkstationRecord& own = other.state.m_settings.m_OwnWsRecord;
    EXPECT_EQ(own.rights, (WorkstationRights{.canQuit = true, .canReport = true}));
    EXPECT_TRUE(own.filter.on);
    EXPECT_EQ(
        station.db.QueryInt("select count(*) from WS_RIGHTS where PASSW_FOR || PASSWORD_HASH containing 'secret'"), 0);
    EXPECT_FALSE(Client(port, "wrong").link.IsAuthorised());
    Client admitted(port, "secret");
    EXPECT_TRUE(admitted.link.IsAuthorised());

    ClickCell(GridOf(page, "groups"), 0, 0);
    script.Message("Группа 1 отключена: тревоги её объектов (1) нигде не видны.");
    Click(page, "save");
    EXPECT_TRUE(WaitFor([&] { return admitted.link.TakeNotifyFlag(); }));
    EXPECT_TRUE(admitted.link.IsAuthorised());
}

TEST_F(SettingsSheet, GroupLinksAreStoredEvenWhenTheRightsCannotBe)
{
    QWidget& page = Page("network");
    CGridEditVyx& grid = GridOf(page, "groups");
    ASSERT_FALSE(data.m_a_ObjGroups.ObjGroups_IsEnabled(5));
    const QString members = data.m_a_ObjGroups.ObjGroups_GroupText(5).remove('-');
    ClickCell(grid, 4, 7);
    EXPECT_FALSE(IsEnabled(page, "save"));
    for (const int column : {0, 3})
        ClickCell(grid, 4, column);
    DoubleClickCell(GridOf(page, "rights"), kClientRow, kAllowed);

    BreakTable("WS_RIGHTS");
    script.Message("ошибка при корректировке прав станций");
    Click(page, "save");
    EXPECT_EQ(SecondWorkstation().data.m_a_ObjGroups.ObjGroups_GroupText(5), members + "3|");
    EXPECT_FALSE(state.m_workstations.AnyEnabled());
    EXPECT_TRUE(IsEnabled(page, "save"));

    Click(page, "current");
    EXPECT_EQ(GridOf(page, "rights").GetCellText(kClientRow, kAllowed), "");
}

TEST_F(SettingsSheet, BecomingAClientEndsTheServersWorkAndWritesNoTable)
{
    const s_ObjGroupsTable groups = data.m_a_ObjGroups;
    const std::size_t logged = station.LoggedCodes().size();
    QWidget& page = Page("network");
    ClickCell(GridOf(page, "groups"), 4, 0);
    EXPECT_FALSE(IsEnabled(page, "login"));
    Select(page, "workstation", WsNum_ChoiceText(2));
    EXPECT_FALSE(Find(page, "tables").isVisible() || IsEnabled(page, "listenPort"));
    Type(page, "serverAddress", "10.0.0.1");
    Type(page, "login", "пост 2");
    Type(page, "password", "a b");
    script.Message("требуют перезапуска", QMessageBox::Yes);
    Click(page, "save");

    EXPECT_TRUE(station.runtime.IsRestartPending() && !sheet->isVisible());
    EXPECT_GT(station.LoggedCodes().size(), logged) << "the server journals its stop";
    EXPECT_EQ(SecondWorkstation().data.m_a_ObjGroups, groups);

    // The password is kept through a save that did not touch it.
    OpenSheet();
    SetChecked(Page("network"), "editingOnly", true);
    script.Message("требуют перезапуска", QMessageBox::Yes);
    Click(Page("network"), "save");
    const s_ProgramSettings stored = StoredSettings();
    EXPECT_EQ(stored.GetWorkStation(), 2);
    EXPECT_TRUE(stored.m_bEdiObjectsOnly_dntshow__log_Nmessz);
    EXPECT_THAT((QStringList{stored.m_netClientAddress, stored.GetNetLogin(), stored.GetNetPassword()}),
                ElementsAre("10.0.0.1", "пост#2", "a#b"));
}
