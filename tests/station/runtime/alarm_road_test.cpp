#include "common/alarm_json.h"
#include "station/core/records/send_status.h"
#include "station/database/message_hold.h"
#include "station/devices/modems/gsm_modem.h"
#include "station/devices/panelport/line_code.h"
#include "station/events/response_team.h"
#include "station/notify/sendways/user_ways.h"
#include "station/objects/feedback_packet.h"
#include "station/objects/storage/send_ways_storage.h"
#include "station/runtime/parts/links/panel_port.h"
#include "station/runtime/parts/links/receiver_link.h"
#include "station/runtime/supervisor.h"
#include "tests/station/runtime/runtime_test.h"
#include "tests/support/devices/fake_modem.h"
#include "tests/support/events/panel_packets.h"
#include "tests/support/notify/smtp_server.h"
#include "tests/support/runtime/recipients.h"

#include <QHostAddress>

using testing::ElementsAre;

namespace {

constexpr int kObjects = 97;
constexpr int kFlood = 5000;
constexpr FeedbackCommand kSetClock{.address = {}, .setClock = true};

s_ObjAddr FloodAddress(int index)
{
    return {static_cast<quint16>(1 + index % kObjects), 1};
}

class AlarmRoad : public RuntimeTest {
protected:
    void StartWithPanel()
    {
        settings.m_comport_xxxx = PortKindText(e_comport_com_);
        settings.m_panelPortName = panel.PortName();
        StartWithShop();
        ASSERT_TRUE(RunUntil([&] { return runtime.Panel().Shared().openResult.load(); }));
    }

    /// The shop's messages go to a mail address and to a telephone.
    void StartWithRecipients()
    {
        settings.m_ModemsList.m_Modem_N0_COM = modem.PortName();
        Start();
        s_SendWaysSetts ways = data.m_a_SendWays;
        ObjectConfig shop = Shop();
        AddRecipient(shop, 0, "owner@example.org", ways).m_mail_setts = smtp.Settings();
        AddRecipient(shop, 1, "+79001234567", ways).m_sms_setts.m_provider = kSmsProviderModem;
        ASSERT_TRUE(m_a_SendWays_SaveToBase(db, ways));
        AddObject(kShop, shop);
    }

    std::vector<int> SendStatuses()
    {
        std::vector<int> statuses;
        for (const Row& row : db.Query("select STATUS from SMSHTTPSERV order by UID"))
            statuses.push_back(row.Int(0));
        return statuses;
    }

    PseudoTerminal panel{"panel"};
    FakeModem modem;
    LoopbackSmtpServer smtp;
};

} // namespace

TEST(AlarmFlood, ReachesTheJournalInOrderThoughAHoldInterruptsIt)
{
    RunningStation station;
    station.Start();
    for (int index = 1; index < kObjects; ++index)
        StoreTestObject(station.db, FloodAddress(index));
    station.AddObject(FloodAddress(0));
    const auto logged = [&] { return station.db.QueryInt("select count(*) from MESS_LOG where MESS_TYPE=80"); };

    FakeReceiver receiver(station.state.m_settings.m_25server_TCP_port);
    const auto send = [&](int first, int end) {
        for (int index = first; index < end; ++index)
            receiver.Send(TestAlarm(FloodAddress(index)));
    };
    send(0, kFlood / 2);
    ASSERT_TRUE(WaitFor([&] { return logged() > 0; }));
    {
        const MessageHold hold(station.state);
        const qint64 before = logged();
        send(kFlood / 2, kFlood);
        auto& waiting = station.runtime.Receiver()->Queues().messages;
        EXPECT_TRUE(WaitFor([&] { return before + qint64(waiting.Size()) == kFlood; }));
        RunEventsFor(300ms);
        EXPECT_EQ(logged(), before);
    }

    ASSERT_TRUE(WaitFor([&] { return station.journal.Rows().UnquitedCount() == kFlood; }, 120s));
    int index = 0;
    for (const Row& row : station.db.Query("select NOMER from MESS_LOG where MESS_TYPE=80 order by MESSAGE_ID"))
        ASSERT_EQ(row.Int(0), FloodAddress(index++).NOMER);
    EXPECT_EQ(index, kFlood);
    EXPECT_TRUE(WaitFor([&] { return station.sounds.Commands().contains("play alarm.wav"); }));
}

TEST_F(AlarmRoad, OneTickEndsWithItsBudgetAndPassesOverBrokenRecords)
{
    StartWithShop();
    auto& waiting = runtime.Receiver()->Queues().messages;
    waiting.Push("{not json");
    for (int count = 0; count < 10; ++count)
        waiting.Push(ToJsonText(TestAlarm(kShop), AlarmJsonForm::Full));

    // Every message takes 200 ms.
    std::optional<std::size_t> leftAfterFirstTick;
    QObject::connect(&processor, &MessageProcessor::LoaderRow, [&] { clock.Skip(200ms); });
    QObject::connect(&processor, &MessageProcessor::LampsChanged,
                     [&] { leftAfterFirstTick = leftAfterFirstTick.value_or(waiting.Size()); });
    ASSERT_TRUE(RunUntil([&] { return waiting.IsEmpty(); }));
    EXPECT_EQ(leftAfterFirstTick, 8u);
    EXPECT_EQ(CountLogged(80), 10);
    processor.disconnect();
}

TEST_F(AlarmRoad, NothingIsTakenInsideSomeoneElsesTransaction)
{
    StartWithShop();
    FakeReceiver receiver(settings.m_25server_TCP_port);
    {
        const Transaction neverCommitted(db);
        receiver.Send(TestAlarm(kShop));
        ASSERT_TRUE(WaitFor([&] { return !runtime.Receiver()->Queues().messages.IsEmpty(); }));
        Pass(2s);
    }
    Pass(1s);
    EXPECT_EQ(CountLogged(80), 1);
}

TEST_F(AlarmRoad, APanelsAlarmBecomesARow)
{
    StartWithPanel();
    panel.Write(EncodeLineFrame(PanelZoneEvent(kShop, kMessZoneAlarm, 3)));

    ASSERT_TRUE(RunUntil([&] { return journal.Rows().HasUnquitedOfObject(kShop); }));
    EXPECT_THAT(LoggedCodes(), ElementsAre(509, 521, 80));
    QByteArray answer;
    EXPECT_TRUE(WaitFor([&] { return !(answer += panel.ReadAvailable()).isEmpty(); }));
    EXPECT_TRUE(answer.startsWith('\x05'));
}

TEST_F(AlarmRoad, FifteenCommandsWaitAndThePanelGetsOneEvery200Ms)
{
    StartWithPanel();
    for (int count = 0; count < 15; ++count)
        runtime.Feedback().CZorvanNView_SendPKPfeedback(kSetClock, {});
    EXPECT_FALSE(runtime.Panel().PortRingPush({"sixteenth"}));
    EXPECT_EQ(runtime.Panel().CommandFlags(), 0xFFFF);

    QByteArray received;
    for (const int expected : {1, 2}) {
        clock.Advance(200ms);
        EXPECT_TRUE(WaitFor([&] { return (received += panel.ReadAvailable()).count('\x01') >= expected; }));
        RunEventsFor(50ms);
        EXPECT_EQ((received += panel.ReadAvailable()).count('\x01'), expected);
    }
    EXPECT_EQ(runtime.Panel().CommandFlags(), 0xFF5F);
}

TEST_F(AlarmRoad, ACommandWaitsForThePanelOnlyForAMoment)
{
    StartWithPanel();
    Pass(1s);
    panel.Unplug();
    ASSERT_TRUE(WaitFor([&] { return !runtime.Panel().Shared().reachesPanel; }));
    int unsent = 0;
    runtime.Feedback().CZorvanNView_SendPKPfeedback(kSetClock, [&unsent] { ++unsent; });
    Pass(4s);
    EXPECT_EQ(unsent, 0);
    Pass(2s);
    EXPECT_EQ(unsent, 1);

    panel.Plug();
    ASSERT_TRUE(RunUntil([&] { return runtime.Panel().Shared().reachesPanel.load(); }));
    Pass(1s);
    RunEventsFor(50ms);
    EXPECT_EQ(panel.ReadAvailable().replace(EncodeLineFrame({}), ""), "");
}

TEST_F(AlarmRoad, AnAlarmBecomesAMailAndAnSmsWhoseRowsSaySo)
{
    StartWithRecipients();
    FakeReceiver receiver(settings.m_25server_TCP_port);
    receiver.Send(TestAlarm(kShop));

    EXPECT_TRUE(RunUntil([&] { return smtp.mails.size() == 1 && modem.sentPdus.size() == 1; }));
    EXPECT_EQ(smtp.mails.at(0).recipient, "owner@example.org");
    EXPECT_TRUE(RunUntil([&] { return db.QueryInt("select count(*) from SMSHTTPSERV where DEVICEANSWER='OK'") == 1; }));
    EXPECT_TRUE(RunUntil([&] { return std::ranges::count(SendStatuses(), kSendWaiting) == 0; }));
    EXPECT_THAT(SendStatuses(), ElementsAre(kSendHandedToMail, kSendHandedToModem));
}

TEST_F(AlarmRoad, AResponseTeamGetsItsSmsAlsoWhenItsRuleChoosesByAddress)
{
    StartWithRecipients();
    s_SendWaysSetts& ways = data.m_a_SendWays;
    data.m_a_Gbrs[1].GBR_CELL = "+79001234567";
    CallResponseTeam(processor, 1, kShop);
    EXPECT_TRUE(ui.WasTold("Группа не получит СМС"));

    for (const s_SendWay* way : UserWaysInDisplayOrder(ways))
        m_a_SendWays_FillDefaultsWithUserWay(ways, way->m_GUID);
    ways.at(m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_ForGBR))
        .SetReferentGuid(m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress));

    CallResponseTeam(processor, 1, kShop);
    EXPECT_TRUE(RunUntil([&] { return modem.sentPdus.size() == 1; }));
}

TEST_F(AlarmRoad, WhatHasNotLeftAtTheStopStaysRecordedAsWaiting)
{
    modem.Unplug();
    smtp.scripted[""] = "";
    StartWithRecipients();
    Alarm(kShop);
    runtime.Close();

    db.Open(s_DBLocation::Default());
    EXPECT_THAT(SendStatuses(), ElementsAre(kSendWaiting, kSendWaiting));
}

TEST_F(AlarmRoad, TheCabinetIsFedAndItsIndicatorFollows)
{
    settings.m_Cabinet_ison = true;
    StartWithShop();
    QTcpSocket cabinet;
    ASSERT_TRUE(RunUntil([&] {
        if (cabinet.state() == QAbstractSocket::UnconnectedState)
            cabinet.connectToHost(QHostAddress::LocalHost, settings.m_cabinetPort.toUShort());
        else if (cabinet.state() == QAbstractSocket::ConnectedState)
            cabinet.write("\n");
        return runtime.Supervision().CurrentIndicators().cabinet == IndicatorState::Working;
    }));

    Alarm(kShop);
    EXPECT_TRUE(RunUntil([&] { return cabinet.canReadLine(); }));
}
