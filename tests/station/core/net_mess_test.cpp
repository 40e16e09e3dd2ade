#include "common/alarm_json.h"
#include "common/bytes/base64.h"
#include "station/core/codec/lz.h"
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

TEST(NetMess, AnAlarmFromTheReceiverReachesAnotherWorkstationUnchanged)
{
    const QByteArray json =
        R"({"CF_Shser":1,"CHAN":{"CanPER":1,"CanPRI":254,"PackID":17,"SigLvlGSM":7},"CONT":{"atr":{"DtBt_":[5,8],)"
        R"("ZoneNum":5,"kyrMesCod":33,"uniqnum":{"IMEIorMAC":77,"n":12}},"pk_counter":3,"pk_rnd":9,)"
        R"("time_dev_utc":"2018.11.12 13:14:15"},"HDR":40,"IsNewMes":1,"bIsCorrect":1,"m_AdminPassw_fromIPReceiver":0})";
    s_NetMess sent;
    sent.Init(kMessKindDevice, 1);
    sent.body.m_Alarm = FromJsonText(json, OnMistyped::ResetBlock);

    QByteArray expected(s_NetMess::kImageSize, '\0');
    const std::pair<int, const char*> fields[] = {{1, "4e"},         {6, "01"},   {36, "0b"},     {44, "28"},
                                                  {47, "0c"},        {61, "4d"},  {69, "21"},     {73, "0805"},
                                                  {78, "0105"},      {92, "3f"},  {95, "030903"}, {98, "131415111218"},
                                                  {104, "fe010007"}, {110, "11"}, {125, "1f"}};
    for (const auto& [offset, hex] : fields) {
        const QByteArray bytes = QByteArray::fromHex(hex);
        expected.replace(offset, bytes.size(), bytes);
    }
    EXPECT_EQ(sent.ToImage().toHex(), expected.toHex());

    using ARCH::LZ;
    for (const LZ::Mode mode : {LZ::Mode::Raw, LZ::Mode::Packed, LZ::Mode::Alphabet}) {
        const QByteArray text = Base64EncodeStd(LZ::Compress(sent.ToImage(), mode));
        const QByteArray image = LZ::DecompressVector(Base64VectorConvert(text), s_NetMess::kImageSize).value();
        const s_NetMess received = s_NetMess::FromImage(image).value();
        EXPECT_EQ(received, sent);
        EXPECT_EQ(ToJsonText(received.body.m_Alarm, AlarmJsonForm::Full), json);
    }
}

TEST(NetMess, BodyRefusesLongPacketsAndForgetsProcessingMarks)
{
    s_MessBody body{.m_byFlags = 0xFF, .m_byValue10 = 1};
    EXPECT_TRUE(body.SetRawBytes(QByteArray(60, 'x')));
    EXPECT_EQ(body.m_abyRaw.size(), 60);
    EXPECT_FALSE(body.SetRawBytes(QByteArray(61, 'x')));
    body.ClearProcessingBits();
    EXPECT_EQ(body, s_MessBody{.m_byFlags = 0xC3});
}

TEST(NetMessKindFlags, ServiceKindsAlwaysRunAndUnknownOnesNever)
{
    s_NetMessKindFlags holds;
    holds.SetAllOn();
    const auto heldKinds = [&holds] {
        std::string kinds = "QNUABPSZ0";
        std::erase_if(kinds, [&holds](char kind) { return !holds.GetByLetter(kind); });
        return kinds;
    };
    EXPECT_EQ(heldKinds(), "QNUABZ0");
    holds.SetAllOff();
    EXPECT_EQ(heldKinds(), "Z0");
}
