#include "station/devices/modems/gsm_modem.h"
#include "station/editors/tools/call_notify_dialog.h"
#include "station/editors/tools/common_log_dialog.h"
#include "station/editors/tools/connections_dialog.h"
#include "station/editors/tools/statistics_dialog.h"
#include "station/notify/notifier.h"
#include "station/runtime/parts/links/panel_port.h"
#include "station/widgets/controls/color_bar.h"
#include "tests/support/runtime/running_station.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QClipboard>
#include <QGuiApplication>

namespace {

TEST(CommonLog, ShowsTheChosenLogUnlessFrozen)
{
    TestClock clock;
    RunningStation station;
    s_TimedLogLines& modem = station.runtime.Modem().Link().log;
    CCommonLogDialog window(nullptr, station.runtime);
    modem.Push("AT");
    ShowWindow(window);

    SetChecked(window, "frozen", true);
    modem.Push("OK");
    clock.Advance(1s);
    EXPECT_EQ(TextOf(window, "text"), "AT\n");
    SetChecked(window, "frozen", false);
    clock.Advance(1s);
    EXPECT_EQ(TextOf(window, "text"), "OK\nAT\n");
    SaveScreenshot(window, "configurator-common-log");

    station.runtime.Notifications().SmtpLog().AppendText("250 accepted");
    Click(window, "mail");
    Click(window, "copy");
    EXPECT_TRUE(QGuiApplication::clipboard()->text().contains("250 accepted"));
    Click(window, "clear");
    EXPECT_EQ(station.runtime.Notifications().SmtpLog().Text(), "");
    EXPECT_EQ(modem.Copy().size(), 2u);
}

TEST(CommonLog, TellsWhetherTheReceiverIsHeard)
{
    RunningStation station;
    station.Start();
    station.AddObject({12, 1});
    CCommonLogDialog window(nullptr, station.runtime);
    ShowWindow(window);
    Click(window, "receiver");
    EXPECT_EQ(TextOf(window, "text"), "Нет сообщений от IP-приёмника\n\nКоличество  0 из 2\n");

    FakeReceiver receiver(station.state.m_settings.m_25server_TCP_port);
    receiver.Send(TestAlarm({12, 1}));
    EXPECT_TRUE(WaitFor([&] { return TextOf(window, "text").endsWith("секунд назад\n\nКоличество  1 из 2\n"); }));
}

TEST(Statistics, BarsAreCappedAndSurviveALimitOfZero)
{
    TestClock clock;
    RunningStation station;
    s_ProgramSettings& settings = station.state.m_settings;
    CMemoStatsDlg window(
        nullptr, station.journal, settings, station.runtime.Panel().Shared(),
        [] {
            return CMemoStatsDlg::LoaderFill{999, 2000};
        },
        [] {});
    const auto bars = [&] {
        station.runtime.Panel().Shared().silentTicks = 90;
        station.runtime.Panel().Shared().ticksSinceActivity = 900;
        window.hide();
        ShowWindow(window);
        return std::pair{int(static_cast<CColorProBarVyx&>(Find(window, "panelSilence")).GetPos()),
                         int(static_cast<CColorProBarVyx&>(Find(window, "systemSilence")).GetPos())};
    };
    EXPECT_EQ(bars(), std::pair(100, 25));
    EXPECT_EQ(TextOf(window, "loader") + ' ' + TextOf(window, "loaderLoad"), "999 строк из 2000 49%");
    SaveScreenshot(window, "configurator-statistics");

    settings.m_wVPUlost_whenSayFirstTO = 0;
    settings.m_bCounterOfEfirIsOn = false;
    EXPECT_EQ(bars(), std::pair(0, 0));
}

TEST(Connections, AsksForTheChosenOnesOnlyWhileVisible)
{
    TestClock clock;
    std::vector<ConnectionChoice> asked;
    const auto source = [&asked](ConnectionChoice choice) {
        asked.push_back(choice);
        ConnectionRow row{{}, true, "12", " autorized<WS 12>"};
        row.connection.info = {1200, 34000, "post", "192.168.0.12", 50123};
        row.connection.receiveActivity.Restart();
        return std::vector{row, row};
    };
    {
        CNetSpyDialog window(nullptr, source);
        ShowWindow(window);
        SaveScreenshot(window, "configurator-connections");
        Click(window, "pending");
        clock.Advance(300ms);
        window.resize(555, 333);
        window.close();
        clock.Advance(1s);
    }
    using enum ConnectionChoice;
    EXPECT_THAT(asked, testing::ElementsAre(All, Pending, Pending));
    EXPECT_EQ(CNetSpyDialog(nullptr, source).size(), QSize(555, 333));
}

TEST(CallNotice, IsIdleAfterItsFadeOrOnceClosed)
{
    TestClock clock;
    CARIcallingUserNotifyDialog window;
    window.m_ShowNotify("+79001234567");
    clock.Advance(100ms);
    EXPECT_FALSE(window.m_IsIdle());
    window.close();
    clock.Advance(25ms);
    EXPECT_TRUE(window.m_IsIdle());
    EXPECT_FALSE(window.isVisible());

    window.m_ShowNotify("+79007654321");
    clock.Advance(250ms);
    EXPECT_TRUE(window.m_IsIdle());
    EXPECT_TRUE(window.isVisible());
    EXPECT_EQ(TextOf(window, "phone"), "+79007654321");
}

} // namespace
