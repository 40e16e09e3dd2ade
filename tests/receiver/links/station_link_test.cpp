#include "receiver/devices/device_sessions.h"
#include "receiver/devices/packets/device_command.h"
#include "receiver/links/station_link.h"
#include "receiver/transport/shared_state.h"
#include "tests/support/receiver/fake_station.h"
#include "tests/support/test_clock.h"

#include <numeric>

namespace {

using testing::ElementsAre;

const QByteArray kKey = "another link key";
constexpr quint32 kPassword = 654321;
constexpr s_MessSourceId kDevice{{.d = 2, .n = 77, .gr = 3}, 356938035643809};
// More than the system's socket buffers hold.
constexpr int kLongQueue = 60000;

class StationLink : public testing::Test {
protected:
    StationLink()
    {
        m_shared.keys.Set({.link = kKey});
        m_sessions.UpdateSessionFromMessage(
            kDevice, {.m_sock_uid = 1, .m_thread_ident_number = 4, .protocol = e_transport::Tcp});
        m_link.SetEndpoint({"127.0.0.1", m_station.Port()});
        m_link.start();
        EXPECT_TRUE(WaitFor([&] { return m_link.IsConnected() && m_station.IsConnected(); }));
    }

    void Queue(quint32 object, quint16 partition = 0)
    {
        s_decoded_six_bytes record{.bIsCorrect = true};
        record.CONT.atr = {.uniqnum = {{.n = object, .p = partition}}, .kyrMesCod = 80};
        m_shared.stationQueue.Push(record);
    }

    std::vector<int> QueueMany(int count)
    {
        std::vector<int> objects(count);
        std::iota(objects.begin(), objects.end(), 1);
        for (const int object : objects)
            Queue(object);
        return objects;
    }

    /// Returns how many records stay queued once the link has stopped taking them.
    std::size_t AwaitStandstill()
    {
        std::size_t left = 0;
        while (std::exchange(left, m_shared.stationQueue.Size()) != left)
            RunEventsFor(300ms);
        return left;
    }

    static QByteArray Command(const s_object_address& address = kDevice.address)
    {
        return MakeDeviceCommandPacket(kPassword, {kCommandOutput, 1}, address, kDefaultDeviceKey);
    }

    static s_encode_info_header CommandHeader()
    {
        return {LinkDirection::ToReceiver, LinkPayload::DeviceCommand, kPassword, kDevice};
    }

    std::vector<s_raw_data_item> AwaitCommands()
    {
        EXPECT_TRUE(WaitFor([&] { return !m_shared.TcpServerQueue(4).IsEmpty(); }));
        return m_shared.TcpServerQueue(4).Take();
    }

    TestClock m_clock;
    FakeStation m_station{true, kKey};
    s_shared_state m_shared;
    s_device_sessions m_sessions;
    CZorvan3plusClientThread m_link{m_shared, m_sessions};
};

TEST_F(StationLink, SendsOneFramePerRecordAndPartition0As1)
{
    Queue(10, 0);
    Queue(11, 5);
    ASSERT_TRUE(m_station.AwaitAlarms(2));
    EXPECT_EQ(FakeStation::AddressOf(m_station.Alarms()[0]), QJsonObject({{"n", 10}, {"p", 1}}));
    EXPECT_EQ(FakeStation::AddressOf(m_station.Alarms()[1]), QJsonObject({{"n", 11}, {"p", 5}}));
}

TEST_F(StationLink, ReportsItsDevicesOnConnectingAndEveryThreeSeconds)
{
    const auto status = [](int count) {
        const auto devices = [](const QJsonObject& json) { return json["devicesCount"].toObject(); };
        return testing::ResultOf(devices, QJsonObject{{"count", count}});
    };
    ASSERT_TRUE(WaitFor([&] { return !m_station.Statuses().empty(); }));
    m_sessions.DeviceSessions_RemoveSocket(1);
    m_clock.Advance(3001ms);
    ASSERT_TRUE(WaitFor([&] { return m_station.Statuses().size() > 1; }));
    EXPECT_THAT(m_station.Statuses(), ElementsAre(status(1), status(0)));
}

TEST_F(StationLink, KeepsRecordsWhileTheStationIsAwayAndFollowsItToANewPort)
{
    m_station.GoAway();
    ASSERT_TRUE(WaitFor([&] { return !m_link.IsConnected(); }));
    const auto objects = QueueMany(1000);
    m_station.Listen();
    m_clock.Advance(1100ms);
    ASSERT_TRUE(m_station.AwaitAlarms(1000));
    EXPECT_EQ(m_station.Objects(), objects);

    FakeStation moved(true, kKey);
    m_link.SetEndpoint({"127.0.0.1", moved.Port()});
    ASSERT_TRUE(WaitFor([&] { return moved.IsConnected() && !m_station.IsConnected(); }));
    Queue(7);
    ASSERT_TRUE(moved.AwaitAlarms(1));
}

TEST_F(StationLink, KeepsRecordsFromWhoeverCouldNotReadThem)
{
    TcpPeer silentStranger;
    FakeStation stationWithOtherKey(true, "some other's key");
    FakeStation stationWhoseChecksumFits(true, "Other key 042813");
    Queue(1);
    ASSERT_TRUE(m_station.AwaitAlarms(1));
    for (const TcpPeer* peer :
         std::initializer_list<TcpPeer*>{&silentStranger, &stationWithOtherKey, &stationWhoseChecksumFits}) {
        m_link.SetEndpoint({"127.0.0.1", peer->Port()});
        ASSERT_TRUE(WaitFor([&] { return peer->IsConnected() && !m_link.HasStation(); }));
        Queue(2);
        m_clock.Advance(20s);
        RunEventsFor(100ms);
    }
    EXPECT_EQ(m_shared.stationQueue.Size(), 3u);
    EXPECT_TRUE(m_link.HasOtherKey());

    m_link.SetEndpoint({"127.0.0.1", m_station.Port()});
    EXPECT_TRUE(m_station.AwaitAlarms(4));
    EXPECT_TRUE(m_link.HasStation());
}

TEST_F(StationLink, KeepsRecordsFromAChangeOfItsKeyUntilItCanReadTheStation)
{
    ASSERT_TRUE(WaitFor([&] { return m_link.HasStation() && !m_station.Statuses().empty(); }));
    m_shared.keys.Set({.link = "some other's key"});
    Queue(1);
    RunEventsFor(100ms);
    EXPECT_EQ(m_shared.stationQueue.Size(), 1u);

    m_shared.keys.Set({.link = kKey});
    m_station.Send(EncodeLinkJson("{}", {LinkDirection::ToReceiver, LinkPayload::HeadersTable}, kKey));
    EXPECT_TRUE(m_station.AwaitAlarms(1));
}

TEST_F(StationLink, LeavesRecordsQueuedWhileTheStationStalls)
{
    m_station.SetStalled(true);
    const auto objects = QueueMany(kLongQueue);
    EXPECT_GT(AwaitStandstill(), kLongQueue / 2u);

    m_station.SetStalled(false);
    ASSERT_TRUE(m_station.AwaitAlarms(kLongQueue));
    EXPECT_TRUE(m_station.Objects() == objects);
}

TEST_F(StationLink, KeepsWhatTheSystemHadNotTakenWhenTheConnectionEnds)
{
    m_station.SetStalled(true);
    QueueMany(kLongQueue);
    const std::size_t left = AwaitStandstill();
    m_link.SetEndpoint({});
    ASSERT_TRUE(WaitFor([&] { return !m_link.IsConnected(); }));

    m_station.SetStalled(false);
    ASSERT_TRUE(WaitFor([&] { return !m_station.IsConnected(); }));
    EXPECT_GE(m_station.Objects().size() + left, std::size_t{kLongQueue});
}

TEST_F(StationLink, KeepsRecordsQueuedWhileTheCableIsPulled)
{
    m_station.SetCutOff(true);
    std::vector<int> objects;
    ASSERT_TRUE(WaitFor([&] {
        Queue(objects.emplace_back(static_cast<int>(objects.size()) + 1));
        RunEventsFor(100ms);
        return m_shared.stationQueue.Size() >= 3;
    }));

    m_station.SetCutOff(false);
    ASSERT_TRUE(m_station.AwaitAlarms(objects.size()));
    EXPECT_EQ(m_station.Objects(), objects);
}

TEST_F(StationLink, GivesUpAStationThatHasVanishedButNotOneThatIsSlowToRead)
{
    m_station.SetStalled(true);
    const auto objects = QueueMany(kLongQueue);
    AwaitStandstill();
    m_clock.Advance(120s);
    RunEventsFor(500ms);
    EXPECT_EQ(m_station.ConnectionCount(), 1);
    m_station.SetStalled(false);
    ASSERT_TRUE(m_station.AwaitAlarms(kLongQueue));

    m_station.SetCutOff(true);
    m_clock.Advance(3001ms); // The status frame goes unanswered.
    ASSERT_TRUE(WaitFor([&] {
        Queue(1);
        RunEventsFor(100ms);
        return m_shared.stationQueue.Size() >= 10;
    }));
    const std::size_t held = m_shared.stationQueue.Size();
    m_clock.Advance(20s);
    RunEventsFor(300ms);
    EXPECT_EQ(m_station.ConnectionCount(), 1);
    m_clock.Advance(6s);
    ASSERT_TRUE(WaitFor([&] { return m_station.ConnectionCount() == 2; }));
    EXPECT_TRUE(m_station.AwaitAlarms(kLongQueue + held));
}

TEST_F(StationLink, ExitGoesOnForAsLongAsTheStationKeepsReading)
{
    m_station.SetStalled(true);
    const auto objects = QueueMany(kLongQueue);
    AwaitStandstill();
    m_link.RequestStop();
    for (int pause = 0; pause < 3; ++pause) {
        m_clock.Advance(kExitPatience - 1s);
        const std::size_t before = m_shared.stationQueue.Size();
        m_station.SetStalled(false);
        // Stalled again before the wait ends, which would let the whole queue through.
        ASSERT_TRUE(WaitFor([&] {
            const bool hasRead = before == 0 || m_shared.stationQueue.Size() < before;
            m_station.SetStalled(hasRead);
            return hasRead;
        }));
    }

    m_station.SetStalled(false);
    ASSERT_TRUE(m_station.AwaitAlarms(kLongQueue));
    EXPECT_TRUE(m_station.Objects() == objects);
}

TEST_F(StationLink, ExitWaitsForASlowStationThatIsStillTalking)
{
    m_station.SetStalled(true);
    const auto objects = QueueMany(2000);
    AwaitStandstill();
    m_link.RequestStop();
    RunEventsFor(100ms);
    m_station.Send("_");
    RunEventsFor(20ms);
    m_station.SetStalled(false);

    ASSERT_TRUE(WaitFor([&] { return !m_station.IsConnected(); }));
    EXPECT_EQ(m_station.Objects().size(), objects.size());
}

TEST_F(StationLink, AStalledStationDoesNotHoldUpTheExit)
{
    m_station.SetStalled(true);
    QueueMany(kLongQueue);
    const std::size_t left = AwaitStandstill();

    m_link.RequestStop();
    EXPECT_TRUE(WaitFor([&] {
        m_clock.Advance(100ms);
        return m_link.isFinished();
    }));
    EXPECT_GT(m_shared.stationQueue.Size(), left / 2);
}

TEST_F(StationLink, FindsACommandBehindAnythingAndPassesItOnUnchanged)
{
    const QByteArray table(10000, 't');
    QByteArray pieces;
    for (const auto& piece : EncodeLinkSeries(table, {LinkDirection::ToReceiver, LinkPayload::HeadersTable}, kKey, 1))
        pieces += piece;
    const QByteArray oversized = EncodeLinkJson(Command() + QByteArray(20000, 'x'), CommandHeader(), kKey);

    for (const QByteArray& before : {QByteArray(), QByteArray("_\0{junk\0\0x", 10), pieces, oversized}) {
        const QByteArray command = Command();
        const QByteArray frame = EncodeLinkJson(command, CommandHeader(), kKey);
        m_station.Send(before + frame.left(40));
        RunEventsFor(20ms);
        m_station.Send(frame.mid(40));

        const auto items = AwaitCommands();
        ASSERT_EQ(items.size(), 1u);
        EXPECT_EQ(items[0].m_packet, command);
        EXPECT_EQ(items[0].m_deviceIdent, kDevice);
    }
    EXPECT_EQ(m_shared.headersTableBytes.Get(), table);
}

TEST_F(StationLink, DropsCommandsThatAreNotForAConnectedDevice)
{
    const std::function<void(s_encode_info_header&)> faults[] = {
        [](auto& header) { header.dir = LinkDirection::ToStation; },
        [](auto& header) { header.typ = LinkPayload::AlarmMessage; },
        [](auto& header) { header.adminPassword = 1; },
    };
    for (const auto& spoil : faults) {
        auto header = CommandHeader();
        spoil(header);
        m_station.Send(EncodeLinkJson(Command(), header, kKey));
    }
    m_station.Send(EncodeLinkJson(Command({.n = 78}), CommandHeader(), kKey));
    m_station.Send(EncodeLinkJson(Command(), CommandHeader(), kDefaultLinkKey));

    const QByteArray good = Command();
    m_station.Send(EncodeLinkJson(good, CommandHeader(), kKey));
    EXPECT_EQ(AwaitCommands().at(0).m_packet, good);
}

TEST_F(StationLink, ACommandReachesTheObjectsDeviceAsItReportsNowButNoNeighbours)
{
    constexpr quint64 kNamed = kDevice.IMEIorMAC;
    const auto reached = [this] {
        m_station.Send(EncodeLinkJson(Command(), CommandHeader(), kKey));
        return AwaitCommands().at(0).m_deviceIdent.IMEIorMAC;
    };
    const auto report = [this](quint64 socket, quint64 id, quint16 partition, quint32 group = kDevice.address.gr) {
        m_clock.Advance(1s);
        m_sessions.UpdateSessionFromMessage(
            {{.d = 2, .n = 77, .gr = group, .p = partition}, id},
            {.m_sock_uid = socket, .m_thread_ident_number = 4, .protocol = e_transport::Tcp});
    };
    report(1, kNamed, 3);
    EXPECT_EQ(reached(), kNamed);
    report(2, 5, 1);
    EXPECT_EQ(reached(), 5u); // The named one may have moved to the neighbour.
    report(1, kNamed, 1);
    report(2, 5, 1);
    EXPECT_EQ(reached(), kNamed);

    m_sessions.DeviceSessions_RemoveSocket(1);
    report(4, 6, 0);
    report(3, 7, 1);
    report(5, 8, 2);
    report(6, 9, 1, 4);
    EXPECT_EQ(reached(), 7u);
}

TEST(PieceJoiner, YieldsOnlyUnbrokenSeries)
{
    const auto join = [](const std::vector<s_part_info>& pieces) {
        PieceJoiner joiner;
        QByteArray joined;
        for (const s_part_info& piece : pieces)
            joined +=
                joiner.Add({{.piece = piece}, QString("%1.%2 ").arg(piece.id).arg(piece.inx).toLatin1()}).value_or("");
        return joined;
    };
    EXPECT_EQ(join({{1, 0}, {1, 1}, {1, 2, true}, {2, 0, true}}), "1.0 1.1 1.2 2.0 ");
    EXPECT_EQ(join({{1, 0}, {2, 0}, {2, 1, true}}), "2.0 2.1 ");
    EXPECT_EQ(join({{1, 0}, {1, 2, true}}), "");
    EXPECT_EQ(join({{1, 0}, {2, 1, true}}), "");
    EXPECT_EQ(join({{1, 1, true}}), "");
}

} // namespace
