#include "common/threads/locked_queue.h"
#include "platform/storage/installation.h"
#include "station/objects/event_codes.h"
#include "tests/station/console/view/console_test.h"

#include <QFile>
#include <QTabWidget>
#include <QTest>

namespace {

constexpr s_ObjAddr kShop{12, 1};

QWidget& OpenWindow(const QString& name)
{
    QWidget* window = FindOpenWindow(name);
    if (!window)
        throw std::runtime_error(name.toStdString() + " is not open");
    return *window;
}

TEST(ToolWindows, TheConfiguratorOpensAfterALoginAndHoldsUpTheExitWhileItEdits)
{
    OpenConsole console;
    console.Start();
    ModalScript script;
    script.Dialog([](QWidget& login) { Click(login, "cancel"); });
    Click(console.frame, "configurator");
    EXPECT_FALSE(FindOpenWindow("configurator"));

    script.Dialog(LogIn());
    Click(console.frame, "configurator");
    Click(console.frame, "configurator");
    EXPECT_EQ(console.station.CountLogged(kOperConfiguratorOpened), 1);
    EXPECT_TRUE(console.view.Lamps().isVisible());

    script.Dialog([&](QWidget&) { console.frame.close(); });
    Click(OpenWindow("configurator"), "levels");
    EXPECT_EQ(console.exits, 0);

    console.station.runtime.StopWork();
    EXPECT_FALSE(FindOpenWindow("configurator"));
    EXPECT_FALSE(console.station.state.m_bConfiguratorVisible);
}

TEST(ToolWindows, TheKeypadFindsAnObjectAndF11LeadsToTheLogs)
{
    OpenConsole console;
    console.Start();
    console.station.AddObject(kShop);
    QTest::keyClick(console.frame.windowHandle(), Qt::Key_Plus, Qt::KeypadModifier);
    QWidget& fastFind = OpenWindow("fastFind");
    Type(fastFind, "number", "12");
    QTest::keyClick(fastFind.windowHandle(), Qt::Key_Asterisk, Qt::KeypadModifier);
    EXPECT_EQ(console.view.SelectedObject(), kShop);
    EXPECT_EQ(TextOf(OpenWindow("objectSearch"), "number"), "12");

    QTest::keyClick(console.frame.windowHandle(), Qt::Key_F11);
    Click(OpenWindow("statistics"), "logs");
    EXPECT_TRUE(FindOpenWindow("commonLog"));
}

TEST(ToolWindows, F11LeadsToTheLogsWhileTheSettingsAreOpen)
{
    OpenConsole console;
    console.Start();
    ModalScript script;
    script.Dialog(LogIn());
    Click(console.frame, "configurator");
    script.Dialog([](QWidget& sheet) {
        QTest::keyClick(sheet.windowHandle(), Qt::Key_F10);
        QTest::keyClick(sheet.windowHandle(), Qt::Key_F11);
        Click(Find(sheet, "statistics"), "logs");
        EXPECT_TRUE(Find(sheet, "commonLog").isVisible());
    });
    Click(OpenWindow("configurator"), "settings");
    EXPECT_FALSE(FindOpenWindow("commonLog"));
    EXPECT_FALSE(console.Button("feedback").isChecked());
}

TEST(ToolWindows, TheObjectFoundInTheSearchIsSelectedButAReloadSelectsNothing)
{
    constexpr s_ObjAddr kBank{13, 1};
    OpenConsole console;
    console.Start();
    console.station.AddObject(kShop);
    console.station.AddObject(kBank);
    QTest::keyClick(console.frame.windowHandle(), Qt::Key_F, Qt::AltModifier);
    QWidget& search = OpenWindow("objectSearch");
    auto& table = Find<QtLikeQAbstractItemView>(search, "objects");
    PressKey(table, Qt::Key_Down);
    EXPECT_EQ(console.view.SelectedObject(), kBank);
    EXPECT_EQ(console.view.Lamps().SelectedObject(), kBank);
    Type(search, "number", "12");
    EXPECT_EQ(console.view.SelectedObject(), kShop);

    console.view.SelectObject(kBank);
    console.station.AddObject({14, 1});
    EXPECT_EQ(console.view.SelectedObject(), kBank);
    ClickCell(table, 0, 0);
    EXPECT_EQ(console.view.SelectedObject(), kShop);
}

TEST(ToolWindows, ACardOpensOnTheTabThatWasOpenLastInEitherWindow)
{
    OpenConsole console;
    console.Start();
    ObjectConfig shop;
    shop.OBJECT_TYPE = console.station.data.m_a_ObjectTypes.begin()->first;
    shop.DEVICE_TYPE = 1;
    console.station.AddObject(kShop, shop);
    ModalScript script;
    script.Dialog(LogIn());
    Click(console.frame, "configurator");
    script.Dialog([](QWidget& card) { Find<QTabWidget>(card, "pages").setCurrentIndex(3); });
    Click(OpenWindow("configurator"), "edit");

    Click(console.frame, "objectSearch");
    script.Dialog([](QWidget& card) { EXPECT_EQ(Find<QTabWidget>(card, "pages").currentIndex(), 3); });
    PressKey(Find<QtLikeQAbstractItemView>(OpenWindow("objectSearch"), "objects"), Qt::Key_Return);
}

TEST(ToolWindows, CallersAreAnnouncedInTheirOrder)
{
    OpenConsole console;
    console.station.runtime.CallingPersons().PushAll({"+79001111111", "+79002222222"});
    EXPECT_TRUE(WaitFor([&] { return console.station.runtime.CallingPersons().IsEmpty(); }));
    EXPECT_EQ(TextOf(OpenWindow("callNotify"), "phone"), "+79002222222");
}

TEST(ToolWindows, TheNotebookIsSettledBeforeTheExit)
{
    OpenConsole console;
    console.Start();
    Click(console.frame, "notebook");
    Type(OpenWindow("notebook"), "text", "note");
    ModalScript script;
    script.Message("блокнота", QMessageBox::Cancel).Message("блокнота", QMessageBox::Yes);
    script.Message("выйти из программы", QMessageBox::Yes);
    console.frame.close();
    EXPECT_TRUE(QFile::exists(platform::InstallationPath("notebook_ZV3.txt")));
    EXPECT_EQ(console.exits, 1);
}

} // namespace
