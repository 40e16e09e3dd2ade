#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "common/text/cp1251.h"
#include "station/core/settings/program_settings.h"
#include "station/events/decoder/decoded_message.h"
#include "station/network/companion/message_service.h"
#include "station/objects/objects_list.h"
#include "tests/station/network/link_peer.h"
#include "tests/support/free_port.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

namespace {

constexpr quint8 kWorkstation = 3;
constexpr s_ObjAddr kShop{0x0102, 4};

/// A frame built without the code under test. The tail itself is left to the caller.
QByteArray Frame(quint16 code, const QByteArray& payload = {}, quint32 tailLength = 0)
{
    ByteWriter header;
    header.U8(0x88).U16(code).U8(quint8(11 + payload.size())).U8(kWorkstation).U32(tailLength);
    const quint16 crc = Crc16Ccitt(header.Data() + QByteArray(2, '\0') + payload);
    return header.U16(crc).Bytes(payload).Data();
}

QByteArray Hex(const char* digits)
{
    return QByteArray::fromHex(digits);
}

TEST(LowProtocol, FindsTheSameFramesAtEveryReadSize)
{
    QByteArray badCrc = Frame(6009, "a");
    badCrc.back() = 'b';
    const QByteArray zeroLengths = Hex("88 7117 00 00 00000000 0000");
    const QByteArray stream = "noise" + badCrc + zeroLengths + Frame(6003) + Frame(6001, "bits", 11) + Frame(6008) +
                              Frame(6009, "m", 8180) + QByteArray(8180, '\x88') + Frame(6005);
    const std::vector<s_lowProtocol_frame> expected{{CompanionCode::AskOptions},
                                                    {CompanionCode::SetOptions, "bits"},
                                                    {CompanionCode::SetMode, "m"},
                                                    {CompanionCode::AskAlive}};
    for (const int readSize : {1, 7, 8192, int(stream.size())}) {
        s_lowProtocol reader;
        std::vector<s_lowProtocol_frame> frames;
        for (int at = 0; at < stream.size(); at += readSize)
            std::ranges::copy(reader.ReceiveAndProcess(stream.mid(at, readSize)), std::back_inserter(frames));
        EXPECT_TRUE(frames == expected) << readSize;
    }
}

TEST(LowProtocol, OverlongFrameEmptiesTheBuffer)
{
    for (const quint32 tailLength : {8182U, 0xFFFFFFF5U, 0xFFFFFFFFU}) {
        s_lowProtocol reader;
        EXPECT_TRUE(reader.ReceiveAndProcess(Frame(6003, {}, tailLength) + Frame(6005)).empty()) << tailLength;
        EXPECT_EQ(reader.ReceiveAndProcess(Frame(6005)).size(), 1U) << tailLength;
        EXPECT_EQ(reader.OverlongFrames(), 1U);
    }
}

TEST(LowProtocol, CanPassOverFramesThatNameNoWorkstation)
{
    const s_lowProtocol_frame frame{CompanionCode::AskAlive};
    const QByteArray stream = frame.ToBytes(0) + frame.ToBytes(255) + frame.ToBytes(1);
    EXPECT_EQ(s_lowProtocol().ReceiveAndProcess(stream).size(), 3U);
    EXPECT_EQ(s_lowProtocol().ReceiveAndProcess(stream, s_lowProtocol::Senders::Named).size(), 1U);
}

struct MessageServiceChannel : testing::Test {
    void SetUp() override
    {
        settings.SetWorkStation(kWorkstation);
        ASSERT_TRUE(service.Open(port));
        Join();
    }

    void Join()
    {
        ASSERT_TRUE(companion.TryConnect(port));
        ASSERT_TRUE(WaitFor([&] { return service.IsConnected(); }));
    }

    void ExpectNext(const QByteArray& frame) { EXPECT_EQ(companion.Receive(frame.size()).toHex(), frame.toHex()); }

    /// Also proves that nothing else has been sent to the companion.
    void Say(const QByteArray& frames)
    {
        companion.Send(frames + Frame(6005));
        ExpectNext(Frame(1006));
    }

    TestClock clock;
    const quint16 port = FreePort();
    CZV3ObjectsList objects;
    CObjectCondition& shop = *objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(kShop);
    s_ProgramSettings settings;
    CZorvanNMessServiceSocket service{objects, settings};
    LinkPeer companion;
};

TEST_F(MessageServiceChannel, OptionsAndModeLiveAsLongAsTheCompanion)
{
    QStringList window;
    QObject::connect(&service, &CZorvanNMessServiceSocket::HideWindowRequested, [&] { window << "hide"; });
    QObject::connect(&service, &CZorvanNMessServiceSocket::RestoreWindowRequested, [&] { window << "restore"; });

    Say(Frame(6001) + Frame(6001, Hex("ffffffff ff")) + Frame(6003, "x") + Frame(1006) + Frame(6099));
    EXPECT_EQ(service.Options(), 0U);
    companion.Send(Frame(6001, Hex("ffffffff")) + Frame(6009, Hex("02")) + Frame(6003));
    ExpectNext(Frame(1004, Hex("fe00ffff")));
    EXPECT_TRUE(service.WantsTrayOnMinimise());
    Say(Frame(6002, Hex("2000ffff")) + Frame(6002, Hex("40000000")));
    EXPECT_EQ(service.Options(), 0x9EU);
    EXPECT_FALSE(service.WantsTrayOnMinimise());
    EXPECT_EQ(window, QStringList({"hide", "restore"}));
    Say((Frame(6002, Hex("40000000")) + Frame(6001, Hex("40000000"))).repeated(20));
    EXPECT_EQ(window, QStringList({"hide", "restore", "hide"}));

    LinkPeer second;
    ASSERT_TRUE(second.TryConnect(port));
    EXPECT_TRUE(second.WaitUntilDropped());
    clock.Advance(48h);
    Say({});
    EXPECT_EQ(service.ForwardingMode(), MessageService::kAlarms);

    companion.close();
    ASSERT_TRUE(WaitFor([&] { return !service.IsConnected(); }));
    Join();
    EXPECT_EQ(service.Options(), 0U);
    EXPECT_EQ(service.ForwardingMode(), MessageService::kNothing);
}

TEST_F(MessageServiceChannel, TellsTheTimeAndObjectStatesAndAsksForCoordinates)
{
    clock.SetWallTime(QDateTime({2021, 3, 7}, {14, 5, 9, 251}));
    companion.Send(Frame(6008));
    ExpectNext(Frame(1009, Hex("e507 0300 0000 0700 0e00 0500 0900 fb00")));

    DecodedMessage message;
    message.packetKind = 6;
    message.link = {.channelPri = 1, .channelPer = 2, .repeaterLevel = 7, .panelLevel = 8, .gsmLevel = 9, .sender = {}};
    message.address = kShop;
    message.user = 5;
    message.code = 0x0A0B;
    message.data = 0x0C0D;
    service.SendObjectState(message);
    ExpectNext(Frame(1007, Hex("06 01 02 09 0201 04 08 07 0000 05 0b0a 0d0c")));

    service.AskCoordinates({});
    service.AskCoordinates(kShop);
    ExpectNext(Frame(1011, Hex("00000000 00000000 0201 04")));
}

TEST_F(MessageServiceChannel, SendsAlarmsOnlyOfObjectsThatAreOnTheMap)
{
    shop.NAME = "Магазин";
    shop.ADDRESS = QString(150, u'Я');
    Say(Frame(6012, Hex("0000c07f 00001642 0201 04")) + Frame(6012, Hex("00001642 0000807f 0201 04")) +
        Frame(6012, Hex("00001642 00001642 0201 11")));
    service.SendAlarm(kShop, 1);
    service.SendAlarm({7, 1}, 1);

    Say(Frame(6012, Hex("00000000 00001642 0201 04")));
    EXPECT_EQ(shop.CRD_LON, 37.5F);
    service.SendAlarm(kShop, MessageService::kAcknowledgedCode);
    ExpectNext(Frame(1010, Hex("ffff 0201 04 00000000 00001642") + QByteArray(100, '\xDF') + '\0' +
                               ToCp1251(shop.NAME).leftJustified(101, '\0')));

    shop.CRD_LON = -0.0F;
    EXPECT_FALSE(shop.HasNoCoordinates());
}

TEST_F(MessageServiceChannel, DropsACompanionThatNeverReads)
{
    shop.CRD_LAT = 1;
    companion.StopReading();
    EXPECT_TRUE(WaitFor([&] {
        for (int i = 0; i < 1000; ++i)
            service.SendAlarm(kShop, 1);
        return !service.IsConnected();
    }));
}

TEST_F(MessageServiceChannel, ListensOnOneLocalAddressAndStaysOffWhenItIsTaken)
{
    EXPECT_FALSE(LinkPeer().TryConnect(port, "127.0.0.2"));

    CZorvanNMessServiceSocket rival(objects, settings);
    EXPECT_FALSE(rival.Open(port));
    service.Close();
    clock.Advance(1s);
    EXPECT_FALSE(LinkPeer().TryConnect(port));
}

} // namespace
