#include "common/bytes/crc16.h"
#include "station/core/comport_stat.h"
#include "station/devices/panelport/line_code.h"
#include "station/devices/panelport/tcp_blocks.h"
#include "tests/support/devices/fake_panel.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

using enum DecodedFrame::Verdict;

QByteArray Hex(const char* digits)
{
    return QByteArray::fromHex(digits);
}

TEST(LineCode, EncodesTetradsAndTheirSum)
{
    EXPECT_EQ(EncodeLineFrame({}), Hex("01 03"));
    EXPECT_EQ(EncodeLineFrame(Hex("A5")), Hex("01 A2 50 13"));
}

TEST(LineCode, TheTwoDecodersJudgeFrames)
{
    const struct {
        QByteArray frame;
        DecodedFrame::Verdict serial;
        DecodedFrame::Verdict usb;
        const char* usbError = "";
    } cases[] = {
        {Hex("01 03"), Accepted, Accepted},
        {Hex("01 A2 50 13"), Unanswered, Accepted},
        {Hex("01 A2 50 B3"), Rejected, Rejected, "crc по тертадам неверная (0xA)"},
        {Hex("01 A2 63"), Unanswered, Rejected, "нет завершающей младшей для байта"},
        {Hex("01 A2 B2 03"), Rejected, Rejected, "повтор старшей тетрады на байте 0xB2"},
        {Hex("01 50 B3"), Rejected, Rejected, "нет предшествующей старшей тетрады для байта 0x50"},
        {Hex("01 05 03"), Accepted, Rejected, "need parse_NEW_getAnswersFlags_removeEmThan"},
        {Hex("A2 03"), Unanswered, Unanswered},
        {Hex("51 B3"), Accepted, Accepted},
        {PanelFrameWithCrc("alarm"), Accepted, Accepted},
        {PanelFrame("alarm"), Rejected, Rejected, "crc16 собранного сообщения неверная"},
        {PanelFrame(Hex("06 12 34")), Accepted, Accepted},
        {PanelFrame(Hex("07 12 34")), Accepted, Accepted},
        {PanelFrame(Hex("09 12 34")), Accepted, Accepted},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.frame.toHex().data());
        s_comport_counters counters;
        EXPECT_EQ(DecodeFrame(each.frame, counters).verdict, each.serial);
        const DecodedFrame usb = DecodeTetradFrame(each.frame, counters);
        EXPECT_EQ(usb.verdict, each.usb);
        EXPECT_EQ(usb.error, each.usbError);
        EXPECT_TRUE(usb.verdict == Accepted || usb.message.isEmpty());
    }
}

TEST(LineCode, AFrameStartsAtOneAndOnlyTheSerialLineRestartsAtAnyFirstByte)
{
    const QByteArray stream = Hex("51 B3  05  01 A2 51 B3  01 07 03  20 20");
    s_comport_counters serial;
    EXPECT_THAT(FrameFinder(FrameFinder::Line::Serial).FindFrames(stream, serial),
                ElementsAre(Hex("51 B3"), Hex("01 07 03")));
    EXPECT_EQ(serial, (s_comport_counters{.flags = 1, .unformatted = 4}));

    s_comport_counters usb;
    EXPECT_THAT(FrameFinder(FrameFinder::Line::Usb).FindFrames(stream, usb), ElementsAre(Hex("01 03")));
    EXPECT_EQ(usb, (s_comport_counters{.flags = 2, .unformatted = 8}));
}

TEST(LineCode, AFrameWithoutEndIsGivenUp)
{
    FrameFinder finder(FrameFinder::Line::Serial);
    s_comport_counters counters;
    EXPECT_TRUE(finder.FindFrames('\x01' + QByteArray(FrameFinder::kMaxFrameSize, 0x20) + '\x03', counters).isEmpty());
    EXPECT_EQ(counters.unformatted, FrameFinder::kMaxFrameSize + 2u);
}

TEST(TcpBlocks, GoodBlocksSurviveDamageAroundThemAtEveryReadSize)
{
    QByteArray badCrc = PanelTcpBlock("lost");
    badCrc.back() = char(badCrc.back() ^ 1);
    const QByteArray largest(kMaxTcpPayload, '$');
    const QByteArray stream = "$$" + PanelTcpBlock("one") + badCrc + PanelTcpBlock(largest + 'x') +
                              PanelTcpBlock(largest) + Hex("24 FF FF 0F 00 00") + PanelTcpBlock("two");
    for (const int readSize : {7, 256, int(stream.size())}) {
        TcpBlockReader reader;
        QByteArray payloads;
        for (int at = 0; at < stream.size(); at += readSize)
            payloads += reader.Feed(stream.mid(at, readSize));
        EXPECT_EQ(payloads, "one" + largest + "two") << readSize;
    }
}

} // namespace
