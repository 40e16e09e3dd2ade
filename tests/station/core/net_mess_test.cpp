#include "station/core/records/net_mess.h"
#include "station/core/records/net_mess_kind_flags.h"

#include <gtest/gtest.h>

TEST(NetMess, AFreshMessageIsZeroButForItsKindSourceAndTheAlarmDefaults)
{
    s_NetMess message{.zone = 9};
    message.Init(kMessKindOperator, 3);
    QByteArray expected(s_NetMess::kImageSize, '\0');
    for (const auto& [offset, value] : {std::pair{1, int('U')}, {6, 3}, {92, 63}, {104, 255}, {125, 31}})
        expected[offset] = char(value);
    EXPECT_EQ(message.ToImage().toHex(), expected.toHex());
}

TEST(NetMess, ImageHasEveryFieldInItsPlace)
{
    const s_NetMess message{
        {0xFF, kMessKindDevice, {0x0102, 3}, 4, 0x0506, 7, 0x0809, 0x0A0B, {.HDR = '('}, "raw"}, 12, 0x0D0E};
    QByteArray image = message.ToImage();
    EXPECT_EQ(image.left(18).toHex(), "ff4e02010300040006050700090800000b0a");
    EXPECT_EQ(image.mid(36, 92), message.body.m_Alarm.ToImage());
    EXPECT_EQ(image.mid(128, 3), "raw");
    EXPECT_EQ(image.mid(188).toHex(), "030000000c000e0d");
    EXPECT_EQ(s_NetMess::FromImage(image), message);

    EXPECT_FALSE(s_NetMess::FromImage(image.chopped(1)));
    image[191] = char(0xFF);
    EXPECT_EQ(s_NetMess::FromImage(image).value().body.m_abyRaw.size(), s_MessBody::kMaxRawSize);
}

TEST(NetMess, BodyRefusesLongPacketsAndForgetsProcessingMarks)
{
    s_MessBody body{.m_byFlags = 0xFF, .m_byValue10 = 1};
    EXPECT_TRUE(body.SetRawBytes(QByteArray(60, 'x')));
    EXPECT_FALSE(body.SetRawBytes(QByteArray(61, 'x')));
    body.ClearProcessingBits();
    EXPECT_EQ(body, s_MessBody{.m_byFlags = 0xC3});
}

TEST(NetMessKindFlags, ServiceKindsAlwaysRunAndUnknownOnesNever)
{
    s_NetMessKindFlags holds;
    const auto heldKinds = [&holds] {
        std::string kinds = "QNUABPSZ0";
        std::erase_if(kinds, [&holds](char kind) { return !holds.GetByLetter(kind); });
        return kinds;
    };
    EXPECT_EQ(heldKinds(), "QNUABZ0");
    holds.SetAllOff();
    EXPECT_EQ(heldKinds(), "Z0");
}
