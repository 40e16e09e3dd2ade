#include "receiver/shell/message_columns.h"
#include "receiver/transport/received_message.h"

namespace {

using Message = s_received_message_item;

constexpr int kDeviceTime = 2;
constexpr int kDeviceDate = 3;
constexpr int kObject = 4;
constexpr int kDescription = 8;
constexpr int kData = 10;
constexpr int kSeries = 15;

TEST(MessageColumns, ShowWhatOnlySomeMessagesCarry)
{
    const auto with = [](AlarmAttributes event, AlarmChannel channel = {}, quint8 protocol = 0) {
        return Message{.m_record = {.HDR = protocol, .CONT = {.atr = event}, .CHAN = channel}};
    };
    const std::tuple<Message, int, QString> cases[] = {
        {with({.dataWord = 0x8205, .dataBits = 16, .ZoneMask = 1}), kData, "1-3-- ----0 ----- 6"},
        {with({.dataWord = 5, .dataBits = 16}), kData, "5 (0x0005)"},
        {with({.dataWord = 0x1AB, .dataBits = 8}, {.levelForRD = 3}), kData, "171 (0xab) (РД, у=3)"},
        {with({.dataWord = 9}), kData, "0 (0x0)"},
        {with({.CID_ = AlarmContactId{.group = 2, .userOrZone = 17}}), kData, "польз. или зона=17 , раздел=2  "},
        {with({.UserNum = 12}), 9, "12"},
        {with({.uniqnum = {.IMEIorMAC = 42}}, {.CanPER = 3}), 11, "000000000000042"},
        {with({.uniqnum = {.IMEIorMAC = 42}}, {.CanPER = 15}), 11, "00:00:00:00:00:2a"},
        {with({}, {}, 0x24), kSeries, "GSM"},
        {with({}, {}, 0x26), kSeries, "Ж-серия"},
        {with({}, {.srcOrpu_ = AlarmRelaySource()}, 0x28), kSeries, "ДЗТ"},
        {with({}, {}, 0x29), kSeries, ""},
        {{.m_record = {.CONT = {.time_dev_was_null = true}}, .m_flags = e_flag_time_back}, kDeviceDate, " * -"},
        {{.m_raw8 = "\xAB\x01"}, 16, "AB 01"},
        {{.m_packet = "\xAB\x01\x02"}, 17, "AB0102..."},
    };
    for (const auto& [message, column, text] : cases)
        EXPECT_EQ(MessageTableColumns()[column].content(message).toString(), text) << "column " << column;
}

TEST(MessageColumns, TheMarksOfSingleCellsWinOverThoseOfTheRow)
{
    const Message message{.m_record = {.CONT = {.time_dev_was_old = true}},
                          .m_flags = e_flag_repeat | e_flag_not_registered};
    const std::pair<int, QString> cases[] = {
        {kDeviceTime, "#50ff50"}, {kDeviceDate, "#50ff50"}, {kDescription, "#ffdd88"}, {kObject, "#c8c8c8"}};
    for (const auto& [column, colour] : cases)
        EXPECT_EQ(MessageCellColour(message, MessageTableColumns()[column], true).name(), colour);
}

} // namespace
