#include "common/device_codes.h"
#include "platform/time/clock.h"
#include "receiver/engine/hand_over.h"
#include "receiver/settings/settings.h"
#include "receiver/transport/message_list.h"
#include "receiver/transport/shared_state.h"
#include "tests/support/test_clock.h"

#include <gmock/gmock.h>

#include <numeric>

using testing::ElementsAre;

namespace {

constexpr s_consumers_up kNobody;
constexpr s_consumers_up kStation{.station = true};

std::vector<quint32> Range(quint32 first, quint32 last)
{
    std::vector<quint32> numbers(last - first + 1);
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

/// A millisecond passes whenever somebody looks at it.
class SlowMachine final : public platform::Clock {
public:
    SlowMachine() { platform::ReplaceClock(this); }
    ~SlowMachine() override { platform::ReplaceClock(nullptr); }

    std::chrono::milliseconds Monotonic() const override { return ++m_now; }
    QDateTime Utc() const override { return platform::SystemClock().Utc(); }

private:
    mutable std::chrono::milliseconds m_now{};
};

class HandOverTest : public testing::Test {
protected:
    void SwitchAllRelaysOn()
    {
        m_settings.cidLink.mode = m_settings.kyr2000Link.mode = e_relay_mode::Tcp;
        m_settings.common.RetrToIpReceiver_ison = true;
    }

    void Receive(const AlarmAttributes& event)
    {
        s_received_message_item message{.m_record = {.bIsCorrect = true, .CONT = {event}}};
        message.m_record.CONT.time_dev_utc.FromDateTime(platform::UtcNow());
        ASSERT_TRUE(m_shared.StoreReceived({message}));
    }

    void ReceiveAlarms(quint32 first, quint32 last)
    {
        for (const quint32 object : Range(first, last))
            Receive({.uniqnum = {{.n = object}}, .kyrMesCod = 80, .ZoneNum = 1});
    }

    std::vector<quint32> TakeStationObjects()
    {
        std::vector<quint32> objects;
        for (const auto& record : m_shared.stationQueue.Take())
            objects.push_back(record.CONT.atr.uniqnum.address.n);
        return objects;
    }

    /// Who has got something since the last call: Station, Contact ID, KYR2000, the other Receiver.
    std::string TakeRecipients()
    {
        return std::string(m_shared.stationQueue.Take().size(), 'S') + std::string(m_cid.Take().size(), 'C') +
               std::string(m_kyr2000.Take().size(), 'K') + std::string(m_shared.relayBuffer.Clear(), 'R');
    }

    const s_received_message_item& NewestRow() const { return *m_table.Shown().ItemAtRow(0); }

    s_shared_state m_shared;
    s_settings m_settings;
    s_loader_items_store m_table;
    s_LockedQueue<QByteArray> m_cid{4096};
    s_LockedQueue<QByteArray> m_kyr2000{4096};
    HandOver m_handOver{m_shared, m_settings, m_table, m_cid, m_kyr2000};
};

TEST_F(HandOverTest, SendsEachKindOfMessageToThoseWhoTakeIt)
{
    SwitchAllRelaysOn();
    const auto recipientsOf = [&](quint32 code, quint32 data = 0, quint8 bits = 0) {
        Receive({{{.n = 5}}, code, data, bits, 1});
        m_handOver.Run({.kyr2000Relay = true});
        return TakeRecipients();
    };
    EXPECT_EQ(recipientsOf(80), "SCKR");
    EXPECT_EQ(NewestRow().m_flags, 0);
    EXPECT_EQ(recipientsOf(80), "R");
    EXPECT_EQ(NewestRow().m_flags, e_flag_repeat);

    EXPECT_EQ(recipientsOf(0), "SKR");
    EXPECT_EQ(NewestRow().m_flags, e_flag_not_registered);
    m_settings.cidAssembly.m_cid_options_resend_reg_modem = true;
    EXPECT_EQ(recipientsOf(0, 1), "SCKR");

    m_settings = {};
    EXPECT_EQ(recipientsOf(81), "S");
    for (const quint32 data : {0x0140, 0x007F})
        EXPECT_EQ(recipientsOf(23, data, 16), "");
    for (const quint32 data : {0x403F, 0x0080, 0x00C0})
        EXPECT_EQ(recipientsOf(23, data, 16), "S");
    EXPECT_EQ(recipientsOf(23, 0x40, 8), "S");
}

class RepeatedHandOverTest : public HandOverTest {
protected:
    std::vector<quint32> TakeCodes()
    {
        m_handOver.Run(kStation);
        std::vector<quint32> codes;
        for (const auto& record : m_shared.stationQueue.Take())
            codes.push_back(record.CONT.atr.kyrMesCod);
        return codes;
    }

    /// The packets bring no time, so their numbers tell the copies.
    std::vector<quint32> Report(quint32 code, quint16 packet, std::optional<AlarmContactId> signal = {})
    {
        s_received_message_item message{.m_record = {.bIsCorrect = true, .HDR = 0x24, .PackVariant = 1}};
        message.m_record.CONT = {.atr = {{{.n = 5}}, code, 3, 8, 3, {}, signal}};
        message.m_record.CONT.time_dev_utc.FromDateTime(platform::UtcNow());
        message.m_record.CHAN.PackID = packet;
        EXPECT_TRUE(m_shared.StoreReceived({message}));
        clock.Advance(1s);
        return TakeCodes();
    }

    TestClock clock;
};

TEST_F(RepeatedHandOverTest, TellsTheStationOfAZoneThatAlarmsAgainAndOfTheLastStateOfAFlappingOne)
{
    EXPECT_THAT(Report(80, 1), ElementsAre(80));
    EXPECT_THAT(Report(80, 1), ElementsAre());
    EXPECT_THAT(Report(81, 2), ElementsAre(81));
    EXPECT_THAT(Report(80, 1), ElementsAre());
    EXPECT_THAT(Report(80, 3), ElementsAre(80));
    EXPECT_THAT(Report(81, 4), ElementsAre(81));
    EXPECT_THAT(Report(80, 5), ElementsAre());

    clock.Advance(20s);
    m_handOver.PassOnLastWords();
    EXPECT_THAT(TakeCodes(), ElementsAre());
    clock.Advance(4s);
    m_handOver.PassOnLastWords();
    EXPECT_THAT(TakeCodes(), ElementsAre(80));

    EXPECT_THAT(Report(81, 6), ElementsAre());
    m_handOver.PassOnAllLastWords();
    EXPECT_THAT(TakeCodes(), ElementsAre(81));
}

TEST_F(RepeatedHandOverTest, TellsTheStationOfAFlappingZoneBeforeItsObjectIsArmedOrDisarmed)
{
    quint16 packet = 0;
    for (const auto& [code, signal] : {std::pair<quint32, std::optional<AlarmContactId>>{kMessDisarmed, {}},
                                       {kMessTestPeriodic, {}},
                                       {kMessCode4p2, {}},
                                       {kMessContactId, AlarmContactId{1, 407, 2, 5}},
                                       {kMessContactId, AlarmContactId{0, 441, 2, 5}}}) {
        for (const quint32 zone : {80, 81, 80, 81})
            EXPECT_THAT(Report(zone, ++packet), ElementsAre(zone));
        EXPECT_THAT(Report(80, ++packet), ElementsAre());
        EXPECT_THAT(Report(code, ++packet, signal), ElementsAre(80, code));
        clock.Advance(60s);
        m_handOver.PassOnLastWords();
        EXPECT_THAT(TakeCodes(), ElementsAre());
    }
}

TEST_F(HandOverTest, HoldsTheNewestWhileNobodyIsUpAndLosesNoMoreOnceSomebodyIs)
{
    m_settings.common.in_tcp_udp_messages_max_count = 10;
    ReceiveAlarms(1, 13);
    EXPECT_TRUE(m_handOver.Run(kNobody));
    EXPECT_FALSE(m_handOver.Run(kNobody));
    EXPECT_EQ(m_handOver.PendingCount(), 10u);
    EXPECT_FALSE(m_handOver.IsPending(3));
    EXPECT_TRUE(m_handOver.IsPending(4));
    EXPECT_TRUE(m_shared.stationQueue.IsEmpty());

    ReceiveAlarms(14, 20);
    while (m_handOver.HasWork(kStation))
        EXPECT_TRUE(m_handOver.Run(kStation));
    EXPECT_EQ(TakeStationObjects(), Range(4, 20));
    EXPECT_FALSE(m_handOver.IsPending(20));
    EXPECT_EQ(m_table.Shown().RowCount(), 10);
}

TEST_F(HandOverTest, SignsOfLifeAndRepeatsMakeRoomForTheOthers)
{
    m_settings.common.in_tcp_udp_messages_max_count = 10;
    ReceiveAlarms(1, 5);
    for (const quint32 code : {kMessLinkOnly, kMessProtectionPeriodic, kMessTestPeriodic})
        Receive({.uniqnum = {{.n = 100 + code}}, .kyrMesCod = code});
    ReceiveAlarms(5, 5);
    ReceiveAlarms(6, 9);
    m_handOver.Run(kNobody);
    m_handOver.Run(kStation);
    EXPECT_THAT(TakeStationObjects(), ElementsAre(1, 2, 3, 4, 5, 100 + kMessTestPeriodic, 6, 7, 8, 9));
}

TEST_F(HandOverTest, NoSignOfLifeCostsTheOtherReceiverAnAlarm)
{
    m_settings.common.RetrToIpReceiver_ison = true;
    const QByteArray held(s_shared_state::kRelayBufferBytes - 1000, ' ');
    m_shared.relayBuffer.Push(held);
    for (const quint32 object : Range(1, 10))
        Receive({.uniqnum = {{.n = object}}, .kyrMesCod = kMessTestPeriodic});
    m_handOver.Run(kStation);
    EXPECT_TRUE(m_shared.relayBuffer.TakeOldest() == held);
    EXPECT_GT(m_shared.relayBuffer.Size(), 0u);
}

TEST_F(HandOverTest, KeepsWhatARunHasNoTimeFor)
{
    const SlowMachine machine;
    ReceiveAlarms(1, 5000);
    m_handOver.Run(kStation);
    EXPECT_FALSE(m_shared.incoming.IsEmpty());

    while (m_handOver.HasWork(kStation))
        m_handOver.Run(kStation);
    EXPECT_TRUE(TakeStationObjects() == Range(1, 5000));
}

TEST_F(HandOverTest, TheStationsTablesDecideTheCountAndWhoIsRegistered)
{
    m_shared.objectsTableBytes.Set(R"({"m_ObjectsCountMax":1,"objects_list":[{"n":{"n":1,"p":1},"i":{}}]})");
    m_handOver.TakeStationTables();
    EXPECT_EQ(m_handOver.HeadersTable().m_table_count_max, 1u);
    for (const auto& [object, consumers, flags] :
         {std::tuple(1, kStation, 0), std::tuple(2, kStation, +e_flag_not_registered), std::tuple(3, kNobody, 0)}) {
        ReceiveAlarms(object, object);
        m_handOver.Run(consumers);
        EXPECT_EQ(NewestRow().m_flags, flags) << object;
    }

    for (const char* text : {R"({"m_table_count_curr":42})", "{broken", ""}) {
        m_shared.headersTableBytes.Set(text);
        m_handOver.TakeStationTables();
        EXPECT_EQ(m_handOver.HeadersTable().m_table_count_curr, 42u) << text;
    }
}

} // namespace
