#include "receiver/transport/message_list.h"
#include "receiver/transport/objects_registry.h"
#include "receiver/transport/time_message_filter.h"
#include "tests/support/test_clock.h"

#include <QJsonDocument>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const QDateTime kNoon({2024, 3, 1}, {12, 0}, Qt::UTC);
constexpr auto kInterval = 29s;

s_received_message_item Message(quint32 object, quint32 code = 1, int deviceSecond = 0)
{
    s_received_message_item message;
    message.m_record.CONT.atr.uniqnum.address.n = object;
    message.m_record.CONT.atr.kyrMesCod = code;
    message.m_record.CONT.time_dev_utc.FromDateTime(kNoon.addSecs(deviceSecond));
    return message;
}

int FlagsOf(CTimeMessageFilter& filter, s_received_message_item message)
{
    filter.CheckRepeat(message, kInterval);
    return message.m_flags;
}

std::vector<quint32> ShownObjects(const s_loader_items_store& store)
{
    std::vector<quint32> objects;
    for (int row = 0; const auto* message = store.Shown().ItemAtRow(row); ++row)
        objects.push_back(message->m_record.CONT.atr.uniqnum.address.n);
    return objects;
}

TEST(ReceivedMessage, IsLateFromTenMinutesOn)
{
    s_received_message_item message = Message(1);
    for (const auto& [delay, late] : {std::pair{600, true}, {599, false}, {86400, true}, {-3600, false}}) {
        message.m_receivedUtc = kNoon.addSecs(delay);
        message.Correct_m_time_dev_was_old();
        EXPECT_EQ(message.m_record.CONT.time_dev_was_old, late) << delay;
    }
    message.m_record.CONT.time_dev_utc = {};
    message.Correct_m_time_dev_was_old();
    EXPECT_FALSE(message.m_record.CONT.time_dev_was_old);
}

TEST(RepeatFilter, JudgesByDeviceTime)
{
    CTimeMessageFilter filter;
    const std::pair<int, int> steps[] = {{0, 0},  {28, e_flag_repeat}, {-5, e_flag_repeat | e_flag_time_back},
                                         {29, 0}, {57, e_flag_repeat}, {58, 0}};
    for (const auto& [second, flags] : steps)
        EXPECT_EQ(FlagsOf(filter, Message(7, 1, second)), flags) << second;

    s_received_message_item undated = Message(7);
    undated.m_record.CONT.time_dev_utc = {};
    EXPECT_EQ(FlagsOf(filter, undated), e_flag_repeat);
}

TEST(RepeatFilter, ComparesContentButNotTheRoute)
{
    using Record = s_decoded_six_bytes;
    const struct {
        const char* name;
        void (*make)(Record&);
        bool isRepeat;
    } changes[] = {{"identity",
                    [](Record& r) {
                        r.CONT.atr.uniqnum = {{.d = 3, .n = 7, .gr = 4}, 555};
                    },
                    true},
                   {"first partition", [](Record& r) { r.CONT.atr.uniqnum.address.p = 1; }, true},
                   {"channel", [](Record& r) { r.CHAN.CanPER = 2, r.CONT.pk_counter = 9; }, true},
                   {"second partition", [](Record& r) { r.CONT.atr.uniqnum.address.p = 2; }, false},
                   {"zone", [](Record& r) { r.CONT.atr.ZoneNum = 0; }, false},
                   {"data", [](Record& r) { r.CONT.atr.dataWord = 1; }, false}};
    for (const auto& change : changes) {
        CTimeMessageFilter filter;
        s_received_message_item message = Message(7);
        FlagsOf(filter, message);
        change.make(message.m_record);
        EXPECT_EQ(FlagsOf(filter, message) == e_flag_repeat, change.isRepeat) << change.name;
    }
}

TEST(RepeatFilter, ALinkThatComesAndGoesIsNewsEachTimeButItsCopiesAreNot)
{
    constexpr std::pair kLost{126, 241};
    constexpr std::pair kOtherLost{126, 242};
    constexpr std::pair kBack{125, 245};
    const struct {
        std::pair<int, int> report;
        int deviceSecond;
        bool isRepeat;
    } steps[] = {{kLost, 0, false}, {kOtherLost, 1, false},  {kLost, 2, true},   {kBack, 16, false},
                 {kLost, 0, true},  {kBack, 16, true},       {kLost, 18, false}, {kBack, 16, true},
                 {kLost, 19, true}, {kOtherLost, 19, false}, {kBack, 20, false}, {kLost, 20, false}};
    CTimeMessageFilter filter;
    for (const auto& step : steps) {
        s_received_message_item message = Message(7, step.report.first, step.deviceSecond);
        message.m_record.CONT.atr.dataWord = step.report.second;
        EXPECT_EQ(FlagsOf(filter, message), step.isRepeat ? e_flag_repeat : 0)
            << "code " << step.report.first << '/' << step.report.second << " of second " << step.deviceSecond;
    }
}

TEST(RepeatFilter, ARadioMessageAfterItsRestorationMayBeACopy)
{
    for (const bool isRadio : {false, true}) {
        CTimeMessageFilter filter;
        quint16 packet = 0;
        for (const quint32 code : {80, 81, 80}) {
            s_received_message_item message = Message(7, code);
            message.m_record.HDR = '&';
            message.m_record.CHAN.PackID = ++packet;
            if (isRadio)
                message.m_record.CHAN.srcRetr_ = {3, 4};
            EXPECT_EQ(FlagsOf(filter, message), isRadio && packet == 3 ? e_flag_repeat : 0) << packet;
        }
    }
}

TEST(RepeatFilter, RepeatsDoNotProlongAnEntry)
{
    TestClock clock;
    CTimeMessageFilter filter;
    FlagsOf(filter, Message(7));
    clock.Advance(20s);
    filter.TakeLastWords();
    EXPECT_EQ(FlagsOf(filter, Message(7)), e_flag_repeat);
    clock.Advance(10s);
    filter.TakeLastWords();
    EXPECT_EQ(FlagsOf(filter, Message(7)), 0);
}

TEST(RepeatFilter, FullTableLetsNewMessagesThrough)
{
    CTimeMessageFilter filter;
    for (quint32 object = 1; object <= kMostRepeatKeys; ++object)
        ASSERT_EQ(FlagsOf(filter, Message(object)), 0);
    EXPECT_EQ(FlagsOf(filter, Message(0)), e_flag_tmf_full);
    EXPECT_EQ(FlagsOf(filter, Message(0)), e_flag_tmf_full);
    EXPECT_EQ(FlagsOf(filter, Message(1)), e_flag_repeat);
}

TEST(MessageList, EachCriterionMustMatchExactly)
{
    s_received_message_item message = Message(0, 96);
    message.m_record.CONT.atr.uniqnum = {{.d = 1, .n = 2, .gr = 3, .p = 4}, 860000000000005};
    message.m_flags = e_flag_repeat;

    const s_message_criteria matching{true, true, 1, 2, 3, 4, 860000000000005};
    EXPECT_TRUE(matching.Passes(message));

    std::vector<s_message_criteria> others(7, matching);
    others[0].m_showPeriodics = false;
    others[1].m_showRepeats = false;
    others[2].m_district = 0;
    others[3].m_number = 3;
    others[4].m_group = 2;
    others[5].m_partition = 65536 + 4;
    others[6].m_identity = static_cast<quint32>(860000000000005);
    for (size_t i = 0; i < others.size(); ++i) {
        EXPECT_FALSE(others[i].Passes(message)) << "criterion " << i;
        others[i].m_showAll = true;
        EXPECT_TRUE(others[i].Passes(message)) << "criterion " << i;
    }
}

TEST(MessageList, FilteredRowsStayRightWhileOldMessagesDrop)
{
    s_loader_items_store store;
    store.SetMaxCount(5);
    s_message_criteria alarmsOnly;
    alarmsOnly.m_showPeriodics = false;
    EXPECT_TRUE(store.SetCriteria(alarmsOnly));
    EXPECT_FALSE(store.SetCriteria(alarmsOnly));

    for (quint32 object = 1; object <= 25; ++object)
        store.AddMessage(Message(object, object % 3 == 0 ? 98 : 97));
    EXPECT_THAT(ShownObjects(store), ElementsAre(24, 21, 18));
    EXPECT_EQ(store.Shown().ItemAtRow(-1), nullptr);
    EXPECT_EQ(store.MessageListStatusText(), "Сообщений в таблице 10/10  (отфильтровано: 3/10)");

    store.SetCriteria({});
    EXPECT_THAT(ShownObjects(store), ElementsAre(25, 24, 23, 22, 21, 20, 19, 18, 17, 16));
}

TEST(MessageList, PauseHoldsMessagesBackInOrder)
{
    s_loader_items_store store;
    store.AddMessage(Message(1));
    store.SetPaused(true);
    for (const quint32 object : {2, 3, 4})
        store.AddMessage(Message(object));
    EXPECT_THAT(ShownObjects(store), ElementsAre(1));
    EXPECT_EQ(store.MessageListStatusText(), "Сообщений в таблице 1/10000  (приостановлено сообщений: 3/10000)");

    store.SetPaused(false);
    EXPECT_THAT(ShownObjects(store), ElementsAre(4, 3, 2, 1));
    EXPECT_EQ(store.MessageListStatusText(), "Сообщений в таблице 4/10000");
}

TEST(ObjectsRegistry, CountsObjectsByNumberAndPartition)
{
    s_objects_hash registry;
    s_decoded_six_bytes record = Message(5).m_record;
    EXPECT_TRUE(registry.UpdateEntry(record));

    record.CONT.atr.uniqnum.address = {.d = 1, .n = 65536 + 5, .gr = 2, .p = 1};
    record.HDR = 0x28;
    EXPECT_TRUE(registry.UpdateEntry(record));

    record.CONT.atr.uniqnum.address.p = 2;
    record.CHAN.srcOrpu_ = AlarmRelaySource();
    EXPECT_TRUE(registry.UpdateEntry(record));
    EXPECT_FALSE(registry.UpdateEntry(Message(6, 0).m_record));

    EXPECT_EQ(registry.Count(), 2u);
    EXPECT_EQ(registry.Snapshot().headers_list, (QMap<QString, quint32>{{"0x28", 1}, {"0x28M", 1}}));
}

TEST(ObjectsRegistry, FollowsTheStationsTables)
{
    s_objects_hash registry;
    registry.ReadObjectsTable(QJsonDocument::fromJson(R"({"m_ObjectsCountMax": 2, "objects_list": [
        {"n": {"n": 5, "p": 1}, "i": {"HD": 42, "RA": 1, "TS": 1}}, {"n": {"n": 6}, "i": {}}]})")
                                  .toVariant());
    EXPECT_EQ(registry.Snapshot().headers_list, (QMap<QString, quint32>{{"0x2AT", 1}, {"0x??", 1}}));
    EXPECT_TRUE(registry.UpdateEntry(Message(6).m_record));
    EXPECT_FALSE(registry.UpdateEntry(Message(7).m_record));

    const auto headers = s_headers_table::FromVariant(
        QJsonDocument::fromJson(R"({"headers_list": {"0x26": 1}, "m_table_count_curr": 1})").toVariant());
    EXPECT_EQ(headers.m_table_count_max, 65535u);
    registry.CheckAgainstHeaders(registry.Snapshot());
    EXPECT_EQ(registry.Count(), 2u);
    registry.CheckAgainstHeaders(headers);
    EXPECT_EQ(registry.Count(), 0u);
    EXPECT_EQ(registry.Capacity(), 0u);
}

} // namespace
