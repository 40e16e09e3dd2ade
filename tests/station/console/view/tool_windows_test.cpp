#include "common/threads/locked_queue.h"
#include "platform/storage/installation.h"
#include "station/objects/event_codes.h"
#include "tests/station/console/view/console_test.h"

#include <QFile>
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
