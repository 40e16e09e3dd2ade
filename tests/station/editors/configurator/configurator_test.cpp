#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/pictures/picture_store.h"
#include "station/objects/event_codes.h"
#include "station/objects/exchange/object_export.h"
#include "station/runtime/parts/data_refresh.h"
#include "tests/station/editors/configurator/configurator_fixture.h"
#include "tests/support/windows/screenshot.h"

#include <QAction>
#include <QDir>
#include <QGuiApplication>
#include <QTextEdit>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Configurator : public ConfiguratorFixture {
protected:
    void SetUp() override
    {
        ConfiguratorFixture::SetUp();
        ShowWindow(window);
    }

    QString Description() { return Find<QTextEdit>(window, "description").toPlainText(); }
    bool HasPicture(s_ObjAddr address) { return m_a_ObjPict_ReadFile(address, 0).has_value(); }
    void GivePicture(s_ObjAddr address)
    {
        ASSERT_TRUE(station.runtime.Pictures().m_a_ObjPict_SetPicture(address, 0, "picture", true));
    }

    /// Types a name into the next card and closes it with that button.
    void NextCard(const QString& name, const QString& button)
    {
        script.Dialog([=, this](QWidget& card) {
            EXPECT_TRUE(window.IsBusy());
            Type(card, "name", name);
            Click(card, button);
        });
    }

    /// As a lock or a full disk would.
    void RefuseObjectWrites()
    {
        station.db.Execute("create exception REFUSED 'refused'");
        station.db.Execute("create trigger REFUSE for OBJECTS before insert or update or delete as "
                           "begin exception REFUSED; end");
    }

    CPConfDialog window{nullptr, station.runtime, windows, cardMemory, CPConfDialog::Mode::Configurator};
};

TEST_F(Configurator, FiltersExcludeEachOtherAndSearchAsOneTypes)
{
    EXPECT_THAT(Listed(window), ElementsAre("12/1", "12/2", "13/1", "4000/16"));
    EXPECT_EQ(window.windowTitle(), "Конфигуратор ( 4 объектов зарегистрировано)");
    SaveScreenshot(window, "configurator-window");

    Type(window, "address", "5 ЛЕНИНА");
    EXPECT_THAT(Listed(window), ElementsAre("12/1"));
    Type(window, "number", "12");
    EXPECT_THAT(Listed(window), ElementsAre("12/1", "12/2"));
    EXPECT_EQ(TextOf(window, "address"), "");
    Type(window, "anyText", "банк");
    EXPECT_THAT(Listed(window), ElementsAre("13/1"));
    EXPECT_TRUE(Description().contains("пр. Мира, 5"));

    SetChecked(window, "autoSearch", false);
    Type(window, "anyText", "аптека");
    EXPECT_THAT(Listed(window), ElementsAre("13/1"));
    PressKey(Find(window, "anyText"), Qt::Key_Return);
    EXPECT_THAT(Listed(window), IsEmpty());
    EXPECT_EQ(Description(), "");

    Click(window, "clear");
    EXPECT_EQ(Listed(window).size(), 4);
    EXPECT_EQ(Table(window).currentIndex().row(), 2) << "the cursor is back on the bank";
}

TEST_F(Configurator, FollowsTheReloadAndKeepsItsCursor)
{
    PressKey(Table(window), Qt::Key_Down);
    Add({1, 1}, "Аптека", "");
    EXPECT_EQ(Listed(window).first(), "1/1");
    EXPECT_TRUE(Description().contains("Склад"));
}

TEST_F(Configurator, GrantsAClientsEditPermissionOnlyWhileOpen)
{
    EXPECT_TRUE(station.state.m_bConfiguratorVisible);
    PressKey(Table(window), Qt::Key_Escape);
    EXPECT_TRUE(window.isVisible());
    window.close();
    EXPECT_FALSE(station.state.m_bConfiguratorVisible);

    CPConfDialog search(nullptr, station.runtime, windows, cardMemory, CPConfDialog::Mode::Search);
    ShowWindow(search);
    EXPECT_FALSE(station.state.m_bConfiguratorVisible);
}

TEST_F(Configurator, CreatesAtTheNextFreeAddressAndGoesOnEditingAfterApply)
{
    constexpr s_ObjAddr kNew{14, 1};
    GivePicture(kNew);
    NextCard("Аптека", "apply");
    NextCard("Аптека 24", "ok");
    Click(window, "new");

    ASSERT_TRUE(Object(kNew));
    EXPECT_EQ(Object(kNew)->NAME, "Аптека 24");
    EXPECT_EQ(Object(kShop)->NAME, "Магазин \"Заря\"");
    EXPECT_FALSE(HasPicture(kNew));
    EXPECT_EQ(station.CountLogged(kOperObjectAdded), 1);
    EXPECT_EQ(station.CountLogged(kOperObjectChanged), 1);
    EXPECT_TRUE(Description().contains("Аптека 24"));
    EXPECT_FALSE(window.IsBusy());
}

TEST_F(Configurator, ReopensARenumberedObjectUnderItsNewNumber)
{
    script.Dialog([](QWidget& card) {
        Type(card, "number", "20");
        Click(card, "apply");
    });
    script.Message("", QMessageBox::Yes).Dialog([](QWidget& card) { EXPECT_EQ(TextOf(card, "number"), "20"); });
    DoubleClickCell(Table(window), 0, 2);
    EXPECT_THAT(Listed(window), ElementsAre("12/2", "13/1", "20/1", "4000/16"));
}

TEST_F(Configurator, DeletesAnObjectWithItsPicturesAfterYes)
{
    GivePicture(kShop);
    script.Message("Вы действительно хотите удалить объект 12 / 1 ?", QMessageBox::No);
    Click(window, "delete");
    EXPECT_TRUE(Object(kShop));

    script.Message("удалить объект", QMessageBox::Yes);
    Click(window, "delete");
    EXPECT_THAT(Listed(window), ElementsAre("12/2", "13/1", "4000/16"));
    EXPECT_FALSE(HasPicture(kShop));
    EXPECT_FALSE(windows.lampPanelHidden);
}

TEST_F(Configurator, DeletesNobodyElseWhoHasGotTheNumberDuringTheQuestion)
{
    script.Dialog([this](QWidget& question) {
        Add(kShop, "Аптека", "пр. Мира, 1");
        dynamic_cast<QMessageBox&>(question).button(QMessageBox::Yes)->click();
    });
    Click(window, "delete");
    EXPECT_EQ(Object(kShop)->NAME, "Аптека");
    EXPECT_TRUE(station.ui.WasTold("другой номер"));
}

TEST_F(Configurator, StopsWhenTheDatabaseRefuses)
{
    GivePicture(kShop);
    RefuseObjectWrites();
    script.Message("удалить объект", QMessageBox::Yes);
    Click(window, "delete");
    NextCard("Аптека", "apply");
    Click(window, "new");

    EXPECT_EQ(Listed(window).size(), 4);
    EXPECT_TRUE(HasPicture(kShop));
    EXPECT_EQ(station.ui.Notices().size(), 2u);
}

TEST_F(Configurator, ACardThatCouldNotBeSavedKeepsItsEditsForAnotherTry)
{
    RefuseObjectWrites();
    script.Dialog([this](QWidget& card) {
        Type(card, "name", "Аптека");
        Click(card, "ok");
        EXPECT_TRUE(card.isVisible());
        EXPECT_EQ(Object(kShop)->NAME, "Магазин \"Заря\"");
        station.db.Execute("alter trigger REFUSE inactive");
        Click(card, "ok");
    });
    Click(window, "edit");

    EXPECT_EQ(Object(kShop)->NAME, "Аптека");
    EXPECT_EQ(station.CountLogged(kOperObjectChanged), 1);
}

TEST_F(Configurator, EachCommandNeedsItsRight)
{
    const auto without = [this](quint32 right) { station.state.m_configuratorOperator.rights = ~right; };
    for (const auto& [command, right] : {std::pair{"new", C_obj_create}, {"edit", C_obj_edit}, {"delete", C_obj_del}}) {
        without(right);
        Click(window, command); // The script fails the test on any window.
    }
    EXPECT_EQ(station.ui.NoticeTexts().count("У оператора нет прав для этой операции"), 3);
    for (const quint32 right : {C_obj_create, C_obj_edit}) {
        without(right);
        script.Message("импортировать объекты", QMessageBox::Yes);
        Click(window, "import");
    }
    EXPECT_EQ(station.ui.NoticeTexts().count("Нет прав на изменение базы"), 2);
    EXPECT_FALSE(window.IsBusy());
}

TEST_F(Configurator, ImportBringsBackWhatWasExported)
{
    const auto documents = [this] {
        std::string text;
        for (const s_ObjAddr address : {kShop, kShopStore, kBank}) {
            Json::Value document =
                m_a_ConditionsNP_CPConfDialog_objectToJson__whenNOTdeleting_1(station.data, {.onlyObject = address})[0];
            document.removeMember("FIREMON"); // An import gives an empty block to an object without one.
            text += document.toStyledString();
        }
        return text;
    };
    const std::string before = documents();
    script.Message("экспортировать объекты", QMessageBox::Yes).Message("objects.obj_json");
    Click(window, "export");
    for (int deleted = 0; deleted < 3; ++deleted) {
        script.Message("удалить объект", QMessageBox::Yes);
        Click(window, "delete");
    }
    EXPECT_THAT(Listed(window), ElementsAre("4000/16"));
    script.Message("импортировать объекты", QMessageBox::Yes).File(ObjectExportPath());
    Click(window, "import");

    EXPECT_EQ(documents(), before);
    EXPECT_EQ(Listed(window).size(), 4);
    EXPECT_TRUE(window.isVisible());
    EXPECT_TRUE(station.processor.AcceptsDeviceMessages());
}

TEST_F(Configurator, WritesTheSpreadsheetOfAllObjects)
{
    Type(window, "number", "13");
    Click(window, "excel");
    const QString path = platform::InstallationPath("obj.xls");
    const QStringList lines = QString::fromUtf8(*platform::ReadFile(path)).split("\r\n");
    ASSERT_EQ(lines.size(), 6);
    EXPECT_EQ(lines[0], "\"Номер\"\t\"Раздел\"\t\"Отключен\"\t\"Тип объекта\"\t\"Важность\"\t\"Краткое наименование\"\t"
                        "\"Адрес\"\t\"Охр.устр.\"\t\"Рабочая группа\"\t\"Время охр(будни)\"\t\"Время охр(вых)\"\t"
                        "\"Описание\"");
    const QStringList cells = {"12",
                               "1",
                               "",
                               ObjectType().second,
                               "",
                               "Магазин 'Заря'",
                               "ул. Ленина, 5",
                               station.data.m_DevTypes.DevTypes_GetByType(1)->DEVICE_DESC,
                               "1",
                               "??",
                               "??",
                               "Вход со двора"};
    EXPECT_EQ(lines[1], '"' + cells.join("\"\t\"") + "\"\t");

    ASSERT_TRUE(QFile::remove(path) && QDir().mkdir(path));
    script.Message("Нет доступа к файлу просмотра");
    Click(window, "excel");

    ASSERT_TRUE(QDir().rmdir(path) && QFile::link("nowhere/obj.xls", path));
    script.Message("При работе с файлом Excel возникла ошибка.");
    Click(window, "excel");
}

TEST_F(Configurator, TheCardExportsItsOwnObject)
{
    script.Dialog([](QWidget& card) { Click(card, "export"); }).Message("N00012_R01.obj_json");
    Click(window, "edit");
    const QByteArray file = *platform::ReadFile(platform::InstallationPath("N00012_R01.obj_json"));
    EXPECT_TRUE(file.contains(ToCp1251("Заря")));
    EXPECT_FALSE(file.contains(ToCp1251("Склад")));
}

TEST_F(Configurator, HidesAndShowsTheSpecialSymbolsOfAllLamps)
{
    bool waited = false;
    QObject::connect(&station.runtime.Processor(), &MessageProcessor::LampsChanged, &window,
                     [&] { waited = QGuiApplication::overrideCursor() != nullptr; });
    Click(window, "specialSymbols1");
    EXPECT_TRUE(waited && !QGuiApplication::overrideCursor());
    EXPECT_TRUE(Object(kBank)->Has(ObjectOption::HideSpecialSymbols));
    Click(window, "specialSymbols4");
    EXPECT_FALSE(Object(kBank)->Has(ObjectOption::HideSpecialSymbols));
    EXPECT_EQ(station.CountLogged(kOperSpecialSymbolsHidden), 1);
    EXPECT_EQ(station.CountLogged(kOperSpecialSymbolsShown), 1);
}

TEST_F(Configurator, OpensItsTools)
{
    for (const char* tool :
         {"settings", "databaseOperations", "messageTypes", "contactId", "multiEdit", "joinJournals"}) {
        script.Dialog([this](QWidget&) { EXPECT_TRUE(window.IsBusy()); });
        Click(window, tool);
    }
    EXPECT_FALSE(window.IsBusy());
    EXPECT_EQ(station.console.exitRequests, 0);
}

TEST_F(Configurator, TheMiddleButtonSwitchesTheJournalsFilter)
{
    s_ObjAddr pointedAt;
    QObject::connect(&window, &CPConfDialog::ObjectChosen, [&](s_ObjAddr address) { pointedAt = address; });
    ClickCell(Table(window), 2, 0, Qt::MiddleButton);
    EXPECT_EQ(pointedAt, kBank);
    EXPECT_TRUE(station.journal.Rows().ShowsOnly(kBank));
    ClickCell(Table(window), 2, 0, Qt::MiddleButton);
    EXPECT_FALSE(station.journal.Rows().Filter().objectOn);
}

using ObjectSearchWindow = ConfiguratorFixture;

TEST_F(ObjectSearchWindow, OnlyShowsCardsAndComesBackAsItWasLeft)
{
    {
        CPConfDialog search(nullptr, station.runtime, windows, cardMemory, CPConfDialog::Mode::Search);
        ShowWindow(search);
        EXPECT_FALSE(search.findChild<QAction*>("delete"));
        script.Dialog([](QWidget& card) { EXPECT_FALSE(Find(card, "ok").isEnabled()); });
        PressKey(Table(search), Qt::Key_Return);

        search.Table().setColumnWidth(2, 333);
        search.SetDescriptionFont(QFont("Serif", 21));
    }
    const CPConfDialog search(nullptr, station.runtime, windows, cardMemory, CPConfDialog::Mode::Search);
    EXPECT_EQ(search.Table().columnWidth(2), 333);
    EXPECT_EQ(search.DescriptionFont().pointSize(), 21);
    const CPConfDialog configurator(nullptr, station.runtime, windows, cardMemory, CPConfDialog::Mode::Configurator);
    EXPECT_NE(configurator.Table().columnWidth(2), 333);
}

TEST(NewObjectRequest, TakesTheNextFreeAddressAndWrapsAround)
{
    CZV3ObjectsList objects;
    for (const s_ObjAddr taken : {s_ObjAddr{1, 1}, {5, 1}, {6, 1}, {16000, 1}, {16000, 16}})
        objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(taken);
    const std::pair<s_ObjAddr, s_ObjAddr> cases[] = {
        {{}, {2, 1}}, {kControlPanelAddr, {2, 1}}, {{5, 1}, {7, 1}}, {{16000, 1}, {1, 2}}, {{16000, 16}, {2, 1}}};
    for (const auto& [model, expected] : cases)
        EXPECT_EQ(NewObjectRequest(objects, model, 0)->m_Addr, expected);
}

} // namespace
