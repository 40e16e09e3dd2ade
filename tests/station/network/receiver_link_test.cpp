#include "station/core/json.h"
#include "station/events/decoder/decoded_message.h"
#include "station/network/receiverlink/objects_table.h"
#include "station/network/receiverlink/receiver_link_server.h"
#include "tests/station/network/link_peer.h"
#include "tests/support/free_port.h"
#include "tests/support/receiver/cut_off.h"
#include "tests/support/test_clock.h"

#include <QElapsedTimer>

#include <gtest/gtest.h>

#include <random>

namespace {

using State = s_MutexedTriState::State;
using Report = s_MutexedTriState::Report;

constexpr auto kOtherKey = "AnotherLinkKey01";
constexpr auto kStatus = R"({"devicesCount": {"count": 5}})";

QByteArray Frame(LinkPayload type, const QByteArray& payload, const QByteArray& key = kDefaultLinkKey,
                 LinkDirection direction = LinkDirection::ToStation)
{
    return EncodeLinkJson(payload, {.dir = direction, .typ = type}, key);
}

QByteArray Command(const QByteArray& payload)
{
    return Frame(LinkPayload::DeviceCommand, payload, kDefaultLinkKey, LinkDirection::ToReceiver);
}

/// Plays the receiver program.
class Receiver : public LinkPeer {
public:
    /// The payloads of that type that have come so far.
    std::vector<QByteArray> Got(LinkPayload type)
    {
        m_reader.Append(bytesAvailable() > 0 ? readAll() : QByteArray());
        while (const auto frame = m_reader.ExtractLinkFrame(kDefaultLinkKey))
            m_payloads[frame->header.typ].push_back(frame->payload);
        return m_payloads[type];
    }

    [[nodiscard]] bool WaitForCount(LinkPayload type, std::size_t count)
    {
        return WaitFor([&] { return Got(type).size() == count; });
    }

private:
    LinkFrameReader m_reader{kMaxFrameToReceiver};
    std::map<LinkPayload, std::vector<QByteArray>> m_payloads;
};

struct ReceiverLink : testing::Test {
    ReceiverLink()
    {
        link.SetPort(port);
        link.SetServerWorkstation(true);
        link.SetPaused(false);
        link.Start();
    }

    /// The greeting shows that the link has accepted the connection.
    void Join(Receiver& newcomer, quint16 at)
    {
        const auto greetings = newcomer.Got(LinkPayload::HeadersTable).size();
        ASSERT_TRUE(newcomer.Join(at));
        ASSERT_TRUE(newcomer.WaitForCount(LinkPayload::HeadersTable, greetings + 1));
    }

    /// Returns once the link has dealt with the bytes: the alarm behind them has reached the queue.
    void Say(const QByteArray& bytes)
    {
        receiver.Send(bytes + Frame(LinkPayload::AlarmMessage, "{}"));
        ASSERT_TRUE(WaitFor([&] { return queues.messages.TakeOldest() == "{}"; }));
    }

    void GiveCommand(const QByteArray& payload)
    {
        queues.deviceCommands.Push({Command(payload), std::make_shared<CommandReceipt>([this] { ++unsent; })});
    }

    State LinkState() { return link.Presence().LinkState().Get(); }

    std::atomic<int> unsent = 0; ///< Before the link, which may still hold the last command's receipt when it goes.
    TestClock clock;
    const quint16 port = FreePort();
    ReceiverLinkQueues queues;
    s_objects_table table;
    CThread_25server link{queues, table};
    Receiver receiver;
};

TEST_F(ReceiverLink, TakesExactlyTheGoodAlarmsOfAPeerThatClosesAtOnce)
{
    const QByteArray noise[] = {
        "no frame at all",
        Frame(LinkPayload::AlarmMessage, "{}").replace("49322", "0").replace("raw=", "no body"),
        Frame(LinkPayload::AlarmMessage, "{\"other\":\"key\"}", kOtherKey),
        Frame(LinkPayload::AlarmMessage, "{}").replace("49322", "49323"),
        Frame(LinkPayload::AlarmMessage, "{}").left(30) + '\0',
        Frame(LinkPayload::AlarmMessage, "{}", kDefaultLinkKey, LinkDirection::ToReceiver),
        Frame(LinkPayload::DeviceCommand, "{}"),
        Frame(LinkPayload::ReceiverStatus, QByteArray(2000, '[')),
        '\0' + QByteArray("{\"a\":").repeated(2000) + '\0',
    };
    std::mt19937 random(1);
    std::vector<QByteArray> alarms;
    QByteArray stream;
    for (int i = 0; i < 10000; ++i) {
        alarms.push_back("{\"n\":" + QByteArray::number(i) + "}");
        if (random() % 4 == 0)
            stream += noise[random() % std::size(noise)];
        stream += Frame(LinkPayload::AlarmMessage, alarms.back());
    }

    Join(receiver, port);
    for (int sent = 0, cut = 0; sent < stream.size(); sent += cut) {
        cut = int(1 + random() % 700);
        receiver.Send(stream.mid(sent, cut));
    }
    receiver.close();
    EXPECT_TRUE(WaitFor([&] { return link.Snapshot().empty(); }));
    EXPECT_TRUE(queues.messages.Take() == alarms);
}

TEST_F(ReceiverLink, ReportsLossAndReturnByStatusObjects)
{
    s_TickTimer repeat(1h);
    Join(receiver, port);
    for (const char* other : {R"({"devicesCount": 5})", R"({"count": 5})", "[1]", "}"})
        Say(Frame(LinkPayload::ReceiverStatus, other));
    EXPECT_EQ(LinkState(), State::Unknown);

    for (auto quiet = 0s; quiet < 70s; quiet += 3s) {
        clock.Advance(3s);
        Say(Frame(LinkPayload::ReceiverStatus, kStatus));
        ASSERT_EQ(link.Presence().LinkState().Poll(repeat), Report::Nothing);
    }
    EXPECT_EQ(LinkState(), State::Present);

    clock.Advance(9s);
    Say({});
    EXPECT_EQ(LinkState(), State::Present);
    clock.Advance(2s);
    ASSERT_TRUE(WaitFor([&] { return LinkState() == State::Lost; }));
    EXPECT_EQ(link.Presence().LinkState().Poll(repeat), Report::Lost);
    Say(Frame(LinkPayload::ReceiverStatus, kStatus));
    EXPECT_EQ(link.Presence().LinkState().Poll(repeat), Report::Restored);
}

TEST_F(ReceiverLink, OtherWorkstationsIgnoreStatusButNotProcessedAlarms)
{
    link.SetServerWorkstation(false);
    Join(receiver, port);
    Say(Frame(LinkPayload::ReceiverStatus, kStatus));
    EXPECT_EQ(LinkState(), State::Unknown);
    link.NoteAlarmRecord();
    EXPECT_EQ(LinkState(), State::Present);
    EXPECT_FALSE(link.Presence().AliveTimer().IsExpired());
}

TEST_F(ReceiverLink, StrangerGetsNoCommandsAndLosesThePlace)
{
    Join(receiver, port);
    Say({});
    receiver.close();
    Receiver stranger;
    Join(stranger, port);
    EXPECT_FALSE(receiver.TryConnect(port));
    queues.deviceCommands.Push({Command("disarm")});
    clock.Advance(5s);
    EXPECT_EQ(queues.deviceCommands.Size(), 1U);

    clock.Advance(15s);
    const QByteArray foreign = Frame(LinkPayload::ReceiverStatus, kStatus, kOtherKey);
    stranger.Send(foreign);
    ASSERT_TRUE(WaitFor([&] {
        clock.Advance(1ms);
        const auto shown = link.Snapshot();
        return !shown.empty() && shown.begin()->second.info.bytesReceived > 0;
    }));
    clock.Advance(10001ms);
    ASSERT_TRUE(stranger.WaitUntilDropped());
    EXPECT_TRUE(stranger.Got(LinkPayload::DeviceCommand).empty());

    Join(receiver, port);
}

TEST_F(ReceiverLink, ACommandWaitsForTheReceiverOnlyForAMoment)
{
    Join(receiver, port);
    Say({});
    receiver.close();
    ASSERT_TRUE(WaitFor([&] { return link.Snapshot().empty(); }));
    GiveCommand("in time");
    clock.Advance(5s);
    Join(receiver, port);
    Say({});
    ASSERT_TRUE(receiver.WaitForCount(LinkPayload::DeviceCommand, 1));
    EXPECT_EQ(unsent, 0);

    // Over a pulled cable the connection still looks alive.
    clock.Advance(7s);
    GiveCommand("too late");
    clock.Advance(1s);
    ASSERT_TRUE(WaitFor([&] { return unsent == 1; }));
    Say({});
    GiveCommand("now");
    ASSERT_TRUE(receiver.WaitForCount(LinkPayload::DeviceCommand, 2));
    EXPECT_EQ(receiver.Got(LinkPayload::DeviceCommand), (std::vector<QByteArray>{"in time", "now"}));
}

TEST_F(ReceiverLink, TheGiverOfACommandThatIsLostWithItsConnectionIsTold)
{
    Join(receiver, port);
    Say({});
    SetCutOff(receiver, true);
    GiveCommand("lost");
    clock.Advance(5s);
    EXPECT_TRUE(queues.deviceCommands.IsEmpty() && unsent == 0);
    clock.Advance(26s);
    EXPECT_TRUE(WaitFor([&] { return unsent == 1; }));
}

TEST_F(ReceiverLink, SendsTheHeadersTableEveryTenSeconds)
{
    Join(receiver, port);
    DecodedMessage message;
    message.address = {5, 1};
    message.code = 1;
    message.packetKind = 0x24;
    message.link.repeaterLevel = 9;
    link.UpdateObject(message);
    clock.Advance(10001ms);
    ASSERT_TRUE(receiver.WaitForCount(LinkPayload::HeadersTable, 2));
    EXPECT_EQ(ReadJson(receiver.Got(LinkPayload::HeadersTable).back()),
              ReadJson(R"({"headers_list": {"0x24M": 1}, "m_table_count_curr": 1})"));
}

TEST_F(ReceiverLink, FollowsItsSettingsWithoutLosingAnAlarm)
{
    const quint16 otherPort = FreePort();
    const auto expectDropAfter = [&](quint16 at, const std::function<void()>& change) {
        Join(receiver, at);
        receiver.Send(Frame(LinkPayload::AlarmMessage, "{}"));
        change();
        EXPECT_TRUE(receiver.WaitUntilDropped());
        EXPECT_EQ(queues.messages.Take().size(), 1U);
    };
    expectDropAfter(port, [&] {
        link.SetPaused(true);
        link.SetPaused(false);
    });
    expectDropAfter(port, [&] { link.SetPort(otherPort); });
    EXPECT_FALSE(receiver.TryConnect(port));
    expectDropAfter(otherPort, [&] { link.SetPaused(true); });
    EXPECT_FALSE(receiver.TryConnect(otherPort));
    link.SetPaused(false);
    expectDropAfter(otherPort, [&] { link.Start(); });
    expectDropAfter(otherPort, [&] { link.SetKey(kOtherKey); });
}

TEST(AlarmTally, FindsEachMissingAlarmOnceAndStartsAfreshWithANewReceiver)
{
    AlarmTally tally;
    const auto missing = [&](const char* run, int count) {
        return tally.NoteStatus(QString(R"({"alarmsSent": {"run": "%1", "count": %2}})").arg(run).arg(count).toUtf8());
    };
    EXPECT_EQ(missing("first", 500), 0U);
    tally.NoteAlarm();
    EXPECT_EQ(tally.NoteStatus(kStatus), 0U);
    EXPECT_EQ(missing("first", 504), 3U);
    EXPECT_EQ(missing("first", 504), 0U);
    EXPECT_EQ(missing("second", 900), 0U);
    EXPECT_EQ(missing("second", 899), 0U);
}

TEST_F(ReceiverLink, PeerThatNeverReadsStillDeliversAndDoesNotHoldUpTheStop)
{
    Join(receiver, port);
    receiver.StopReading();
    Say({});
    queues.deviceCommands.PushAll(std::vector<WaitingCommand>(10000, {Command(QByteArray(kLinkPieceSize, 'x'))}));
    RunEventsFor(100ms);
    for (int headersPeriod = 0; headersPeriod < 3; ++headersPeriod) {
        clock.Advance(4s);
        Say({});
    }
    EXPECT_FALSE(queues.deviceCommands.IsEmpty());

    QElapsedTimer stopping;
    stopping.start();
    link.Stop();
    EXPECT_LT(stopping.elapsed(), 15000) << "the link gives a peer that keeps talking thirty seconds";
}

} // namespace
