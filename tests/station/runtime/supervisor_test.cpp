#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/time/sleep.h"
#include "station/database/message_hold.h"
#include "station/devices/modems/gsm_modem.h"
#include "station/runtime/parts/links/panel_port.h"
#include "station/runtime/parts/links/receiver_link.h"
#include "station/runtime/sound/sound_player.h"
#include "station/runtime/supervisor.h"
#include "tests/station/runtime/runtime_test.h"
#include "tests/support/devices/fake_modem.h"
#include "tests/support/events/recorded_outputs.h"
#include "tests/support/station/alarm_records.h"

#include <QTcpServer>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// A tick that meets a reload is put off.
testing::Matcher<int> At(int second)
{
    return testing::AnyOf(second, second + 1);
}

class Supervision : public RuntimeTest {
protected:
    Indicators Shown() { return runtime.Supervision().CurrentIndicators(); }

    /// The seconds, counted from now, at which the event is journaled.
    std::vector<int> SecondsOf(
        int code, int seconds, const std::function<void()>& everySecond = [] {})
    {
        std::vector<int> found;
        const int before = CountLogged(code);
        for (int second = 1; second <= seconds; ++second) {
            everySecond();
            Pass(1s);
            if (CountLogged(code) > before + int(found.size()))
                found.push_back(second);
        }
        return found;
    }

    /// Of all that has been asked for so far: the player has got through it once it plays a file that sorts last.
    int RemindersPlayed()
    {
        const QString marker = platform::InstallationPath("zz.wav");
        EXPECT_TRUE(platform::ReplaceFile(marker, "sound"));
        const int markers = sounds.Commands().count("play zz.wav");
        runtime.Sounds().Play(marker);
        EXPECT_TRUE(RunUntil([&] { return sounds.Commands().count("play zz.wav") > markers; }));
        return sounds.Commands().count("play remind.wav");
    }

    int RemindersIn(std::chrono::seconds time)
    {
        const int before = RemindersPlayed();
        Pass(time);
        return RemindersPlayed() - before;
    }
};

} // namespace

TEST_F(Supervision, AMissingReceiverIsReportedEveryFiveMinutesAndItsReturnOnce)
{
    settings.m_IPRecieverDisappMessage = true;
    Start();
    EXPECT_THAT(SecondsOf(284, 330), ElementsAre(At(12), At(320)));
    EXPECT_EQ(Shown().receiver, IndicatorState::Fault);

    FakeReceiver receiver(settings.m_25server_TCP_port);
    {
        const MessageHold hold(state);
        receiver.SendStatus();
        s_MutexedTriState& link = runtime.Receiver()->Server().Presence().LinkState();
        ASSERT_TRUE(WaitFor([&] { return link.Get() == s_MutexedTriState::State::Present; }));
        EXPECT_EQ(Shown().receiver, IndicatorState::Working);
        Pass(2s);
    }
    Pass(5s);
    EXPECT_THAT(LoggedCodes(), ElementsAre(509, 521, 284, 284, 285));
    EXPECT_EQ(data.m_IndicForCli.ipReceiverOn, 1);

    Pass(5s);
    EXPECT_TRUE(RunUntil([&] { return CountLogged(284) == 3; }));
}

TEST_F(Supervision, TheReminderSoundsUntilTheRowIsAcknowledged)
{
    Start();
    EXPECT_EQ(RemindersIn(3s), 0);
    processor.ProMes_MakeSystemEvent(kSysReceiverLost, kControlPanelAddr);
    EXPECT_TRUE(RunUntil([&] { return sounds.Commands().contains("play remind.wav"); }));

    settings.m_bSoundOff_Remind = true;
    EXPECT_EQ(RemindersIn(6s), 0);
    settings.m_bSoundOff_Remind = false;
    const CJournalElement row = *journal.Rows().ItemAtRow(0);
    ASSERT_TRUE(processor.CanAcknowledge(row));
    processor.Acknowledge(row);
    EXPECT_EQ(RemindersIn(6s), 0);
}

TEST_F(Supervision, TheReminderSoundsAsSoonAsTheStationWorksAgain)
{
    Start();
    processor.ProMes_MakeSystemEvent(kSysReceiverLost, kControlPanelAddr);
    runtime.StopWork();
    const int before = RemindersPlayed();
    runtime.StartWork();
    EXPECT_GT(RemindersPlayed(), before);
}

TEST_F(Supervision, ASilentPanelIsReportedThoughTheReceiverBringsMessages)
{
    settings.m_bDontShow_PULT_NE_PODKLU4EN = false;
    settings.m_comport_xxxx = PortKindText(e_comport_com_);
    StartWithShop();
    Pass(1s);
    const auto alarm = [&] { processor.ProMes_ProcessAlarmRecord(TestAlarm(kShop)); };
    EXPECT_THAT(SecondsOf(276, 610, alarm), ElementsAre(At(60), At(300), At(600)));
    const auto confirmProbe = [&] { runtime.Panel().Shared().NoteBytes("\x05"); };
    EXPECT_THAT(SecondsOf(276, 310, confirmProbe), IsEmpty());
}

TEST_F(Supervision, APanelThatIsBackIsNotReportedAgainThoughItHasNoMessage)
{
    settings.m_bDontShow_PULT_NE_PODKLU4EN = false;
    settings.m_comport_xxxx = PortKindText(e_comport_usb_); // No worker takes its requests.
    Start();
    EXPECT_THAT(SecondsOf(276, 70), ElementsAre(At(60)));
    s_comport_shared& port = runtime.Panel().Shared();
    port.probeRequest = false;
    const auto answerProbe = [&port] {
        if (port.probeRequest.exchange(false))
            port.NoteBytes("\x05");
    };
    EXPECT_THAT(SecondsOf(276, 310, answerProbe), IsEmpty());
}

TEST_F(Supervision, ALongTimeWithoutMessagesIsReportedOnceAlsoWithoutAPanel)
{
    settings.m_bDontShow_PULT_NE_PODKLU4EN = false;
    settings.m_wCounterOfEfirTriggerValue = 20;
    StartWithShop();
    EXPECT_THAT(SecondsOf(277, 60), ElementsAre(At(20)));
    Alarm(kShop);
    EXPECT_THAT(SecondsOf(277, 60), ElementsAre(At(20)));
    EXPECT_EQ(CountLogged(276), 0);
}

TEST_F(Supervision, TheModemsLossIsRepeatedAndItsErrorsAreJournaledOnceAnHour)
{
    FakeModem modem;
    modem.Unplug();
    EXPECT_EQ(Shown().modem, IndicatorState::NotSet);
    settings.m_ModemsList.m_Modem_N0_COM = modem.PortName();
    Start();
    ASSERT_TRUE(RunUntil([&] { return CountLogged(282) == 1; }));
    EXPECT_EQ(Shown().modem, IndicatorState::Fault);
    Pass(602s);
    EXPECT_EQ(CountLogged(282), 2);

    modem.Plug();
    ASSERT_TRUE(RunUntil([&] { return CountLogged(283) == 1; }));
    EXPECT_EQ(Shown().modem, IndicatorState::Working);

    for (const char* error : {"first", "second"}) {
        runtime.Modem().Link().SetError(error);
        Pass(2s);
    }
    EXPECT_EQ(CountLogged(279), 1);
    EXPECT_EQ(Shown().modem, IndicatorState::Busy);
    clock.Advance(1h);
    Pass(1s);
    EXPECT_EQ(CountLogged(279), 2);

    runtime.Modem().Link().journalErrorNow = true;
    for (const char* error : {"asked for", "not asked for"}) {
        runtime.Modem().Link().SetError(error);
        Pass(2s);
        EXPECT_EQ(CountLogged(279), 3);
    }
}

TEST_F(Supervision, SilentObjectsMissedSchedulesAndTheEndOfIgnoringAreJournaled)
{
    Start();
    AddObject({20, 1}, AlwaysArmedShop());
    AddObject(kShop, Shop(), {.testOn = true, .testMinutes = 2});
    s_ObjTimers& timers = *data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop);
    timers.ignoring.emplace(60s);

    Pass(59s);
    EXPECT_TRUE(timers.AreAlarmsIgnored());
    Pass(70s);
    EXPECT_FALSE(timers.AreAlarmsIgnored());
    EXPECT_THAT(LoggedCodes(), ElementsAre(509, 521, 268, 257, 275));
}

TEST_F(Supervision, AnArmingThatAnOutageHasDelayedIsNotMissed)
{
    Start();
    AddObject({20, 1}, AlwaysArmedShop());
    const CObjectCondition& shop = AddObject(kShop, AlwaysArmedShop());
    const auto visit = [this] {
        for (const quint16 code : {kMessDisarmed, kMessArmed})
            processor.ProMes_ProcessAlarmRecord(AlarmRecord(kShop, code));
    };
    Pass(59s);
    EXPECT_TRUE(shop.m_bTimeTableAlarm) << "Only the event waits";
    visit(); // Its device has kept this during the outage.
    // The last arming may come just before the check that ends the wait.
    const auto armLate = [this] {
        if (CountLogged(275) == 0)
            data.m_NewlyViolatedSchedules.insert(kShop);
    };
    EXPECT_THAT(SecondsOf(275, 70, armLate), testing::SizeIs(1)) << "The other one is still disarmed";
    // Later on, whoever was inside for a moment is reported.
    visit();
    Pass(3s);
    EXPECT_EQ(CountLogged(275), 2);
}

TEST_F(Supervision, OnlyTheQuietThatAnOperatorHasAskedForGoesOnWhileTheComputerSleeps)
{
    platform::ReplaceTimeAsleep(0ms);
    Start();
    AddObject(kShop, Shop(), {.testOn = true, .testMinutes = 2});
    const s_IntervalReglament& maintenance = data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop)->reglament;
    processor.ProMes_MakeOperatorEvent(kOperMaintenanceOn, kShop, {.value = 60});
    AddObject({20, 1}, Shop());
    s_ObjTimers& office = *data.m_Objects.m_a_ObjTimers_GetRawPtr({20, 1});
    office.ignoring.emplace(1h);

    platform::ReplaceTimeAsleep(20min);
    Pass(1s);
    EXPECT_EQ(std::chrono::round<std::chrono::minutes>(maintenance.Timer().GetRemaining()), 40min);
    EXPECT_TRUE(office.AreAlarmsIgnored());

    platform::ReplaceTimeAsleep(12h);
    clock.Advance(100ms);
    EXPECT_FALSE(maintenance.IsRunning());
    EXPECT_FALSE(office.AreAlarmsIgnored());
    Pass(5s);
    EXPECT_EQ(CountLogged(kSysTestLost), 0);
    EXPECT_TRUE(ui.WasTold("Компьютер спал 700 мин."));
    platform::ReplaceTimeAsleep({});
}

TEST_F(Supervision, EachOperatorHearsOnceOfATimeInWhichNoAlarmCanBeHeard)
{
    Start();
    const auto toldAfter = [this](platform::SoundPath path) {
        sounds.path = path;
        Pass(1min);
        return ui.NoticeTexts().filter("Тревог не слышно").size();
    };
    EXPECT_EQ(toldAfter(platform::SoundPath::Works), 0);
    EXPECT_EQ(toldAfter(platform::SoundPath::Stuck), 1);
    EXPECT_EQ(toldAfter(platform::SoundPath::NoDevice), 1);
    EXPECT_EQ(toldAfter(platform::SoundPath::Works), 1);
    EXPECT_EQ(toldAfter(platform::SoundPath::Muted), 2);
    state.m_curOperator.number = 1; // Takes over from somebody who has closed the notice.
    EXPECT_EQ(toldAfter(platform::SoundPath::Muted), 3);
    settings.m_bSoundOff = true;
    EXPECT_EQ(toldAfter(platform::SoundPath::Works), 3);
    EXPECT_EQ(toldAfter(platform::SoundPath::NoDevice), 3);
}

TEST_F(Supervision, APortThatAnotherProgramHoldsIsReportedAndOpensOnceItIsFree)
{
    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::AnyIPv4, settings.m_25server_TCP_port));
    Start();
    const QString port = QString("Порт %1 занят").arg(settings.m_25server_TCP_port);
    EXPECT_TRUE(RunUntil([&] { return ui.WasTold(port); }));
    Pass(1min);
    EXPECT_EQ(ui.NoticeTexts().filter("занят").size(), 1);

    other.close();
    FakeReceiver receiver(settings.m_25server_TCP_port);
    EXPECT_TRUE(RunUntil([&] { return !runtime.Receiver()->Server().IsPortRefused(); }));
    receiver.SendStatus();
}

TEST_F(Supervision, AClientShowsTheServersStates)
{
    Start();
    RecordedOutputs server;
    WorkstationCopies* const own = std::exchange(processor.Outputs().workstations, &server);
    data.m_IndicForCli = {.ipReceiverOn = 1, .privCabinetOn = 0, .modemOn = 3};
    settings.SetWorkStation(2);
    EXPECT_EQ(Shown().receiver, IndicatorState::Working);
    EXPECT_EQ(Shown().cabinet, IndicatorState::NotSet);
    EXPECT_EQ(Shown().modem, IndicatorState::Busy);

    server.reachesServer = false;
    EXPECT_EQ(Shown().receiver, IndicatorState::NotSet) << "what the server said last may be long past";
    settings.SetWorkStation(1);
    processor.Outputs().workstations = own;
}
