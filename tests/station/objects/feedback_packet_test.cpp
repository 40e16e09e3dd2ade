#include "common/bytes/crc16.h"
#include "station/core/settings/program_settings.h"
#include "station/objects/feedback_packet.h"
#include "station/objects/record/object_condition.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

namespace {

class FeedbackPacket : public testing::Test {
protected:
    bool Send(const FeedbackCommand& command)
    {
        sent.clear();
        const auto port = [this](const QByteArray& packet) {
            sent = packet;
            return portTakesIt;
        };
        return FbckCmd_BuildAndSend(port, command.setClock ? nullptr : &object, settings, command);
    }

    /// The bytes as a panel reads them, without the random byte and the CRC.
    static QByteArray Read(QByteArray packet, bool scrambled = true)
    {
        if (!EndsWithCrc16(packet) || packet.size() < 21)
            return "no packet";
        const int random = quint8(packet[13]);
        for (int i = 0; scrambled && i < 9; ++i)
            packet[4 + i] = char(packet[4 + i] ^ random ^ (167 * (random + i) + 13));
        return packet.chopped(2).remove(13, 1).toHex(' ');
    }

    CObjectCondition object;
    s_ObjFeedbackProps& props = object.m_FeedBackProps;
    s_ProgramSettings settings;
    QByteArray sent;
    bool portTakesIt = true;
};

TEST_F(FeedbackPacket, SwitchesAnOutletOverTheBus)
{
    props.throughObx = props.passObxNumber = true;
    props.obxSystemNumber = 0x33;
    props.FBCK_FLAGS32 = kFbckOutletCommands | kFbckOutletsOnObx;
    props.FBCK_OBX_OUTLETS = 0x44;
    EXPECT_TRUE(Send({.address = {16000, 1}, .command = 5, .value = 3}));
    EXPECT_EQ(Read(sent), "16 80 d7 33 48 1e 09 80 23 85 44 01 00 00 00 00 00 00 00 00");
}

TEST_F(FeedbackPacket, ReachesThePanelByCellNumberThenByTheLearnedThenByTheFixedAddress)
{
    settings.m_bServer1_forFB14 = true;
    settings.m_byModemPodkluchenK_comp0_PKP1 = 1;
    props.throughInternet = props.allowCalling = true;
    props.cellNumber = "(912) 555-01-2399";
    const FeedbackCommand command{.address = {5, 1}, .command = 19, .extra = 0x1234};
    Send(command);
    EXPECT_EQ(Read(sent), "16 3c d6 00 48 00 08 05 06 12 34 01 00 91 25 55 01 23 00 00");

    props.ipAddress = 0x0A000001;
    ObjCond_LearnAddress(object, {0xC0A80001, 0x0FA1});
    Send(command);
    EXPECT_EQ(Read(sent), "16 24 d6 00 48 00 08 05 06 12 34 01 00 00 c0 a8 00 01 0f a1");

    props.fixedIpAddress = true;
    Send(command);
    EXPECT_EQ(Read(sent), "16 24 d6 00 48 00 08 05 06 12 34 01 00 00 0a 00 00 01 00 00");
}

TEST_F(FeedbackPacket, SetsTheClock)
{
    TestClock clock;
    clock.SetWallTime(QDateTime({2025, 12, 31}, {23, 47, 58}));
    EXPECT_TRUE(Send({.setClock = true}));
    EXPECT_EQ(Read(sent), "14 08 d6 00 48 00 08 00 01 00 00 01 00 3a 47 e3 c1 19");
}

TEST_F(FeedbackPacket, ARefusedCommandIsAFailureButAnotherRoutesCommandIsNot)
{
    const FeedbackCommand arm{.address = {5, 1}, .command = 3};
    EXPECT_FALSE(FbckCmd_BuildDriverPacket(object, settings, arm));
    props.throughDriver = true;
    EXPECT_TRUE(Send(arm));
    EXPECT_EQ(sent, "");
    EXPECT_EQ(Read(FbckCmd_BuildDriverPacket(object, settings, arm).value(), false),
              "16 00 d6 00 48 00 08 05 01 03 00 01 00 00 00 00 00 00 00 00");

    props.throughCan = true;
    for (const FeedbackCommand& refused : {FeedbackCommand{{5, 2}, 3}, {{5, 1}, 5}, {{5, 1}, 9}}) {
        EXPECT_FALSE(Send(refused));
        EXPECT_EQ(sent, "");
        EXPECT_FALSE(FbckCmd_BuildDriverPacket(object, settings, refused));
    }
    portTakesIt = false;
    EXPECT_FALSE(Send(arm));
}

} // namespace
