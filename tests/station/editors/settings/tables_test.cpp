#include "station/database/maintenance.h"
#include "station/editors/settings/page_controls.h"
#include "station/objects/event_codes.h"
#include "station/objects/storage/mess_type_storage.h"
#include "station/objects/storage/reference_rows.h"
#include "station/runtime/parts/data_refresh.h"
#include "tests/station/editors/settings/open_sheet.h"

#include <QListWidget>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Key;
using testing::Pair;

namespace {

void SelectKey(CGridEditVyx& grid, int key)
{
    for (int row = 0; row < grid.GetRowCount(); ++row) {
        if (grid.GetCellInt(row, 0) == key)
            return ClickCell(grid, row, 1);
    }
    ADD_FAILURE() << "no row " << key;
}

} // namespace

TEST_F(SettingsSheet, AnOperatorIsCreatedChangedDeletedAndCreatedAgain)
{
    SecondWorkstation other;
    QWidget& page = Page("operators");
    EXPECT_FALSE(IsEnabled(page, "delete") || IsEnabled(page, "J_quiting")) << "his own row";

    const quint16 number = *LowestFreeKey(data.m_a_Operators, 255);
    WillEnter({{"text", "О'Нил"}});
    Click(page, "new");
    EXPECT_EQ(other.Follow().m_a_Operators.at(number), (s_OperatorRecord{.name = "О'Нил", .number = number}));

    Type(page, "password", "a b'c");
    Click(page, "journalAll");
    SetChecked(page, "C_obj_edit", true);
    script.Message("оператора: О'Нил", QMessageBox::Yes);
    Click(page, "save");
    const s_OperatorRecord saved = other.Follow().m_a_Operators.at(number);
    EXPECT_EQ(saved.rights, 0xFFEu | C_obj_edit | C_GlobalFB_edit);
    EXPECT_TRUE(saved.CheckPassword("ab'c"));
    EXPECT_EQ(station.db.QueryInt("select count(*) from OPERS where OPERPASSWORD containing ?", {"b'c"}), 0);

    // An untouched password stays and cannot be revealed; view-only drops the other journal rights.
    Click(page, "reveal");
    EXPECT_EQ(Find<QLineEdit>(page, "password").echoMode(), QLineEdit::Password);
    SetChecked(page, "J_viewonly", true);
    script.Message("Действительно ли", QMessageBox::Yes);
    Click(page, "save");
    EXPECT_EQ(data.m_a_Operators.at(number).passwordHash, saved.passwordHash);
    EXPECT_EQ(data.m_a_Operators.at(number).rights & kJournalRights, J_viewonly);

    // A right that is given afterwards ends view-only, which would drop it.
    SetChecked(page, "J_quiting", true);
    PressKey(Find(page, "password"), Qt::Key_Backspace);
    script.Message("Действительно ли", QMessageBox::Yes);
    Click(page, "save");
    EXPECT_FALSE(other.Follow().m_a_Operators.at(number).HasPassword());
    EXPECT_EQ(data.m_a_Operators.at(number).rights & kJournalRights, J_quiting);

    script.Message(QString("только номер (%1)").arg(number));
    Click(page, "delete");
    EXPECT_FALSE(other.Follow().m_a_Operators.contains(number));
    WillEnter({{"text", "Петров"}});
    Click(page, "new");
    EXPECT_EQ(other.Follow().m_a_Operators.at(number).name, "Петров");
    EXPECT_FALSE(windows.lampPanelHidden);
}

TEST_F(SettingsSheet, AnOperatorsPasswordIsNotDroppedWithoutAsking)
{
    QWidget& page = Page("operators");
    WillEnter({{"text", "Иванова"}});
    Click(page, "new");
    const int number = data.m_a_Operators.begin()->first;
    Type(page, "password", "anna");
    script.Message("Изменения не сохранены", QMessageBox::No);
    Click(page, "new");
    script.Message("Изменения не сохранены", QMessageBox::No);
    SelectKey(GridOf(page), state.m_configuratorOperator.number);
    EXPECT_EQ(CurrentRowKey(GridOf(page)), number);

    script.Message("оператора: Иванова", QMessageBox::Yes);
    Click(page, "save");
    EXPECT_TRUE(data.m_a_Operators.at(quint16(number)).CheckPassword("anna"));
}

TEST_F(SettingsSheet, TheConfiguratorOperatorChangesOnlyHisNameAndPassword)
{
    const quint32 rights = state.m_configuratorOperator.rights;
    QWidget& page = Page("operators");
    Type(page, "name", "Начальник");
    Type(page, "password", "new");
    Click(page, "reveal");
    EXPECT_EQ(Find<QLineEdit>(page, "password").displayText(), "new");
    EXPECT_TRUE(WaitFor([&] { return Find<QLineEdit>(page, "password").displayText() != "new"; }));
    script.Message("Действительно ли", QMessageBox::Yes);
    Click(page, "save");

    for (const s_OperatorRecord& slot : {state.m_curOperator, state.m_configuratorOperator}) {
        EXPECT_EQ(std::pair(slot.name, slot.rights), std::pair(QString("Начальник"), rights));
        EXPECT_TRUE(slot.CheckPassword("new"));
    }
}

TEST_F(SettingsSheet, NobodyLocksTheLastChiefOut)
{
    const s_OperatorRecord chief = state.m_configuratorOperator;
    QWidget& page = Page("operators");
    for (const char* name : {"", "  "}) {
        Type(page, "name", name);
        script.Message("Действительно ли", QMessageBox::Yes).Message("Имя оператора не может быть пустым");
        Click(page, "save");
    }
    script.Message("Изменения не сохранены", QMessageBox::Yes);
    WillEnter({{"text", "Заместитель"}});
    Click(page, "new");

    state.m_curOperator = state.m_configuratorOperator = {.rights = C_come_in | C_oper_edit | C_oper_del, .number = 1};
    SelectKey(Find<CGridEditVyx>(page, "grid"), chief.number);
    SetChecked(page, "C_come_in", false);
    script.Message("Действительно ли", QMessageBox::Yes).Message("Должен остаться оператор");
    Click(page, "save");
    script.Message("ПОДТВЕРДИТЕ УДАЛЕНИЕ").Message("Должен остаться оператор");
    Click(page, "delete");
    EXPECT_EQ(SecondWorkstation().Follow().m_a_Operators.at(chief.number), chief);
}

TEST_F(SettingsSheet, ObjectTypesTakeFreedNumbersAndOneInUseStays)
{
    SecondWorkstation other;
    QWidget& page = Page("objectTypes");
    const qint16 type = *LowestFreeKey(data.m_a_ObjectTypes, 255);
    WillEnter({{"text", "Склад"}});
    Click(page, "new");
    Type(page, "name", QString(60, u'я'));
    script.Message("Изменения не сохранены", QMessageBox::No);
    Click(page, "new");
    script.Message("типа объекта: Склад", QMessageBox::Yes);
    Click(page, "save");
    EXPECT_EQ(other.Follow().m_a_ObjectTypes.at(type), QString(50, u'я'));

    WillEnter({});
    Click(page, "delete");
    EXPECT_FALSE(data.m_a_ObjectTypes.contains(type) || other.Follow().m_a_ObjectTypes.contains(type));
    WillEnter({{"text", "Гараж"}});
    Click(page, "new");
    EXPECT_EQ(other.Follow().m_a_ObjectTypes.at(type), "Гараж");
    EXPECT_EQ(station.db.QueryInt("select count(*) from OBJECT_TYPES where OBJECT_TYPE=?", {type}), 1);

    ObjectConfig garage;
    garage.OBJECT_TYPE = type;
    station.AddObject({7, 1}, garage);
    WillEnter({});
    script.Message("назначен объекту");
    Click(page, "delete");
    EXPECT_TRUE(data.m_a_ObjectTypes.contains(type));
    EXPECT_FALSE(IsEnabled(page, "delete"));
}

TEST_F(SettingsSheet, EachCommandOfOperatorsAndTypesNeedsItsRight)
{
    ASSERT_TRUE(SaveOperator(station.db, data, state, {.name = "Иванов", .number = 9}));
    ASSERT_TRUE(SaveObjectType(station.db, data, 9, "Киоск"));
    for (const auto& [name, rights] : {std::pair("operators", std::array{C_oper_create, C_oper_del, C_oper_edit}),
                                       {"objectTypes", {C_objtype_create, C_objtype_del, C_objtype_edit}}}) {
        for (const OperatorRight right : rights) {
            state.m_configuratorOperator.rights = right;
            OpenSheet();
            QWidget& page = Page(name);
            SelectKey(GridOf(page), 9);
            Type(page, "name", "x");
            EXPECT_THAT((std::array{IsEnabled(page, "new"), IsEnabled(page, "delete"), IsEnabled(page, "save")}),
                        ElementsAre(right == rights[0], right == rights[1], right == rights[2]));
        }
    }
}

TEST_F(SettingsSheet, ADeletedHolidayCanBeAddedAgainAndAFullListStillShrinks)
{
    station.db.Execute("delete from HOLIDAYS_ZV23");
    data.m_a_Holidays.clear();
    SecondWorkstation other;
    QWidget& page = Page("holidays");
    for (int round = 0; round < 2; ++round) {
        EXPECT_FALSE(IsEnabled(page, "delete"));
        WillEnter({{"month", "3"}, {"day", "8"}});
        Click(page, "new");
        EXPECT_THAT(other.Follow().m_a_Holidays, ElementsAre(Holiday{3, 8}));
        script.Message("[месяц=3, число=8]");
        Click(page, "delete");
        EXPECT_THAT(other.Follow().m_a_Holidays, IsEmpty());
    }

    ASSERT_TRUE(station.runtime.Refresh().ReloadNow());
    for (int index = 0; index < 256; ++index)
        data.m_a_Holidays.insert({quint8(1 + index / 28), quint8(1 + index % 28)});
    OpenSheet();
    script.Message("Таблица переполнена").Message("Удалить дату");
    Click(Page("holidays"), "new");
    Click(Page("holidays"), "delete");
    EXPECT_EQ(data.m_a_Holidays.size(), 255);
}

TEST_F(SettingsSheet, AShiftMovesToAFreeGroupOnly)
{
    SecondWorkstation other;
    QWidget& page = Page("numberShifts");
    WillEnter({{"groupId", "5"}, {"shift", "1000"}, {"region", "Юг"}});
    Click(page, "new");
    WillEnter({{"groupId", "40000"}, {"shift", "2000"}});
    Click(page, "new");
    EXPECT_EQ(other.Follow().m_a_NumberShifts, data.m_a_NumberShifts);
    EXPECT_THAT(RowTexts(GridOf(page), 1), ElementsAre("40000", "2000", ""));

    WillEnter({{"groupId", "40000"}});
    script.Message("уже используется");
    WillEnter({{"groupId", "6"}});
    DoubleClickCell(GridOf(page), 0, 1);
    EXPECT_THAT(RowTexts(GridOf(page), 0), ElementsAre("6", "1000", "Юг"));
    EXPECT_THAT(other.Follow().m_a_NumberShifts, ElementsAre(Key(qint16(40000)), Key(6)));

    SelectKey(GridOf(page), 40000);
    script.Message("ID группы=40000");
    Click(page, "delete");
    EXPECT_THAT(other.Follow().m_a_NumberShifts, ElementsAre(Key(6)));
}

TEST_F(SettingsSheet, KeyFobsAndTeamsAreEditedByThoseWhoMayEnterTheConfigurator)
{
    SecondWorkstation other;
    QWidget& fobs = Page("keyFobs");
    WillEnter({{"id", "12"}, {"user", "Иванов"}});
    Click(fobs, "new");
    WillEnter({{"id", "12"}, {"user", "Петров"}});
    script.Message("уже используется");
    WillEnter({{"id", "13"}});
    Click(fobs, "new");
    WillEnter({{"user", "Сидоров"}});
    Click(fobs, "edit");
    EXPECT_THAT(other.Follow().m_a_KeyFobs, ElementsAre(Pair(12, "Иванов"), Pair(13, "Сидоров")));
    script.Message("ID=13", QMessageBox::Yes);
    Click(fobs, "delete");
    EXPECT_THAT(other.Follow().m_a_KeyFobs, ElementsAre(Key(12)));

    QWidget& teams = Page("responseTeams");
    const quint16 number = *LowestFreeKey(data.m_a_Gbrs, 255);
    for (const QString name : {"Север", "Юг"}) {
        WillEnter({{"name", name}});
        Click(teams, "new");
        WillEnter({{"address", "+70001112233"}});
        Click(teams, "edit");
        EXPECT_EQ(other.Follow().m_a_Gbrs.at(number), (s_GbrItem{number, name, "+70001112233"}));
        script.Message("Название: " + name, QMessageBox::Yes);
        Click(teams, "delete");
        EXPECT_FALSE(other.Follow().m_a_Gbrs.contains(number));
    }

    state.m_configuratorOperator.rights &= ~C_come_in;
    script.Message("нет прав для этой операции").Message("нет прав для этой операции");
    Click(teams, "new");
    Click(fobs, "delete");
}

TEST_F(SettingsSheet, AnEditIsFollowedEvenAfterOneFromAWorkstationWhoseClockIsAhead)
{
    SecondWorkstation other;
    ASSERT_TRUE(SaveKeyFob(station.db, data, 1, "Иванов"));
    for (const QString table : {"BRELOK11_14_DATA", "MESS_TYPES", "INTER_WS_SETTS"})
        station.db.Execute("update " + table + " set LASTCHANGETIME_UTC = 29990101000000000");
    other.Follow();

    ASSERT_TRUE(SaveKeyFob(station.db, data, 2, "Петров"));
    ASSERT_TRUE(SaveMessTypes(station.db, data, {{.code = kMessZoneAlarm, .text = "Тревога!"}}));
    ASSERT_TRUE(SaveToBase(station.db, s_FireMonConnSetts{.port = 8080}));
    EXPECT_THAT(other.Follow().m_a_KeyFobs, ElementsAre(Key(1), Key(2)));
    EXPECT_EQ(other.data.MessType(kMessZoneAlarm).m_GetText(), "Тревога!");
    EXPECT_EQ(other.data.m_FireMonConnSetts.Get().port, 8080);
}

TEST_F(SettingsSheet, AFailedWriteIsShownAndLeavesMemoryAndRowsAsTheyWere)
{
    ASSERT_TRUE(SaveKeyFob(station.db, data, 3, "Иванов"));
    const auto tables = [this] {
        return std::tuple(data.m_a_Operators, data.m_a_ObjectTypes, data.m_a_Holidays, data.m_a_NumberShifts,
                          data.m_a_KeyFobs, data.m_a_Gbrs, data.m_a_SendWays, data.m_FireMonConnSetts.Get(),
                          settings.m_technicsAddress, settings.m_25server_TCP_port);
    };
    const auto before = tables();
    for (const char* table : {"OPERS", "OBJECT_TYPES", "HOLIDAYS_ZV23", "NUMBERSHIFTS", "BRELOK11_14_DATA", "GBRS",
                              "SMSWAYS_LIST", "INTER_WS_SETTS"})
        BreakTable(table);

    const std::tuple<QString, std::map<QString, QString>, QString> additions[] = {
        {"operators", {{"text", "Петров"}}, "ОШИБКА1:"},
        {"objectTypes", {{"text", "Склад"}}, "ОШИБКА9:"},
        {"holidays", {{"month", "4"}, {"day", "1"}}, "таблицей праздников"},
        {"numberShifts", {{"groupId", "5"}}, "таблицей смещений (3)"},
        {"responseTeams", {}, "ОШИБКА во время добавления"},
    };
    for (const auto& [page, fields, error] : additions) {
        WillEnter(fields);
        script.Message(error);
        Click(Page(page), "new");
    }
    script.Message("удалить брелок", QMessageBox::Yes).Message("ОШИБКА во время удаления");
    Click(Page("keyFobs"), "delete");
    EXPECT_EQ(station.db.QueryInt("select count(*) from BRELOK11_14_DATA where DELETED_MARK=0"), 1);

    const auto nameWay = [](QWidget& editor) {
        Type(editor, "name", "Первый");
        Click(editor, "sms");
        Click(editor, "ok");
    };
    script.Dialog(nameWay).Message("Не удалось сохранить").Message("Не удалось сохранить");
    Click(Page("mailAndSms"), "addWay");

    Type(Page("services"), "fireHost", "city");
    Type(Page("services"), "receiverPort", "1");
    Click(Page("services"), "save");
    EXPECT_TRUE(IsEnabled(Page("services"), "save"));
    EXPECT_TRUE(tables() == before);
}

TEST_F(SettingsSheet, SendWaysAreWrittenAtOnceAndTheirRolesOnSave)
{
    SecondWorkstation other;
    QWidget& page = Page("mailAndSms");
    auto& list = Find<QListWidget>(page, "ways");
    const auto ruleOf = [&](e_defaultness kind) {
        const s_SendWaysSetts& ways = other.Follow().m_a_SendWays;
        return m_a_SendWays_GetDisplayNameByGuid(
            ways, ways.at(m_a_SendWays_GetGuidOfDefaultWay(ways, kind)).GetReferentGuid());
    };
    const int before = list.count();
    script.Dialog([](QWidget& editor) { Click(editor, "cancel"); });
    Click(page, "addWay");
    EXPECT_EQ(list.count(), before);
    for (const QString name : {"Первый", "Второй"}) {
        script.Dialog([name](QWidget& editor) {
            Type(editor, "name", name);
            Click(editor, "sms");
            SetChecked(editor, "on", false);
            Click(editor, "ok");
        });
        Click(page, "addWay");
    }
    EXPECT_EQ(ruleOf(e_defaultness_ForSms), "Первый");

    script.Menu("Сделать по умолчанию для СМС");
    emit list.customContextMenuRequested(list.visualItemRect(list.item(before + 1)).center());
    Select(page, "teamsWay", list.item(before)->text());
    Type(page, "technicianAddress", QString(81, 'a'));
    Click(page, "save");
    EXPECT_EQ(ruleOf(e_defaultness_ForSms), "Первый") << "the long address was only cut";
    script.Message("Фильтр пуст, технику не придёт ничего");
    Click(page, "save");
    EXPECT_EQ(ruleOf(e_defaultness_ForSms), "Второй");
    EXPECT_EQ(StoredSettings().m_technicsAddress, QString(80, 'a'));

    // A way that is switched off stays chosen through another save.
    Type(page, "technicianAddress", "");
    Click(page, "save");
    EXPECT_EQ(ruleOf(e_defaultness_ForGBR), "Первый");

    list.setCurrentRow(before);
    script.Message("Правило для ГБР\n\nОни перейдут на способ 'Второй'", QMessageBox::Yes);
    Click(page, "deleteWay");
    EXPECT_EQ(m_a_SendWays_CountKind(other.Follow().m_a_SendWays, e_defaultness_UserSet), before + 1);
    EXPECT_EQ(ruleOf(e_defaultness_ForGBR), "Второй");
    EXPECT_TRUE(Find<QComboBox>(page, "teamsWay").currentText().contains("Второй"));

    list.setCurrentRow(before);
    script.Message("этим пользуются:\nПо умолчанию для СМС");
    Click(page, "deleteWay");
    script.Dialog([](QWidget& editor) { Click(editor, "ok"); }).Message("Сообщения не получат те");
    emit list.itemDoubleClicked(list.currentItem());
    QCoreApplication::processEvents();
    EXPECT_EQ(ruleOf(e_defaultness_ForSms), "Второй");
    EXPECT_TRUE(sheet->close()) << "nothing is unsaved";
}
