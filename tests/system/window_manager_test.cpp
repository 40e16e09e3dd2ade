#include "platform/window_manager.h"
#include "tests/support/system/virtual_display.h"
#include "tests/system/station_program.h"

#include <QScopeGuard>

namespace {

using UnderOpenbox = StationProgram;
using WithoutMonitor = StationProgram;

constexpr auto kMainWindow = " - Watcher - ";
constexpr auto kLampPanel = ": [0-9]+ $"; // xdotool does not match Russian letters in every locale.

QString Xdotool(const QStringList& arguments)
{
    QProcess tool;
    tool.start("xdotool", arguments);
    EXPECT_TRUE(tool.waitForFinished()) << "xdotool: " << qPrintable(tool.errorString());
    return tool.readAllStandardOutput().trimmed();
}

/// The id of the window with such a title; empty while there is none on the screen.
QString Shown(const QString& title)
{
    return Xdotool({"search", "--onlyvisible", "--name", title});
}

TEST_F(UnderOpenbox, MinimisingAnotherWindowLeavesTheJournalOnTheScreen)
{
    const VirtualDisplay display;
    QProcess manager;
    manager.start("openbox", {"--sm-disable"});
    const auto stopManager = qScopeGuard([&] {
        manager.kill();
        manager.waitForFinished();
    });
    ASSERT_TRUE(WaitFor([] { return platform::WindowManagerName() == "Openbox"; }));
    RunningProgram& station = StartStation();
    QString lamps;
    ASSERT_TRUE(WaitFor([&] { return !(lamps = Shown(kLampPanel)).isEmpty(); }));

    // The button, the window menu and the keyboard all come to this request.
    Xdotool({"windowminimize", lamps});
    RunEventsFor(1s);
    const QString frame = Shown(kMainWindow);
    ASSERT_FALSE(frame.isEmpty());

    // Qt gives a dialog a new X window when it is opened again.
    for (const char* key : {"KP_Add", "Escape", "KP_Add"}) {
        Xdotool({"key", key});
        RunEventsFor(1s);
    }
    const QString dialog = Xdotool({"getactivewindow"});
    ASSERT_NE(dialog, frame);
    Xdotool({"windowminimize", dialog});
    RunEventsFor(1s);
    ASSERT_FALSE(Shown(kMainWindow).isEmpty());

    Xdotool({"windowminimize", frame});
    EXPECT_TRUE(WaitFor([] { return Shown(kMainWindow).isEmpty() && Shown(kLampPanel).isEmpty(); }));
    EXPECT_EQ(station.Stop(), 0);
}

TEST_F(WithoutMonitor, AStationThatStartsHasAllItsWindows)
{
    const VirtualDisplay display;
    ASSERT_EQ(QProcess::execute("xrandr", {"--fb", "1280x1024", "--output", "screen", "--off"}), 0);
    StartStation();
    EXPECT_TRUE(WaitFor([] { return !Shown(kLampPanel).isEmpty(); }));
}

} // namespace
