#include "common/alarm_json.h"

#include <QDateTime>

#include <gtest/gtest.h>

namespace {

const QByteArray kZoneAlarm =
    R"({"CF_Shser":1,"CHAN":{"CanPER":1,"CanPRI":254,"PackID":17,"SigLvlGSM":7},"CONT":{"atr":{"DtBt_":[5,8],)"
    R"("ZoneNum":5,"kyrMesCod":33,"uniqnum":{"IMEIorMAC":77,"n":12}},"pk_counter":3,"pk_rnd":9,)"
    R"("time_dev_utc":"2018.11.12 13:14:15"},"HDR":40,"IsNewMes":1,"bIsCorrect":1,"m_AdminPassw_fromIPReceiver":0})";

const QByteArray kEveryKey =
    R"({"CHAN":{"CanPER":2,"CanPRI":1,"Low4BitsForPID":5,"PackID":1798,"SigLvlGSM":4,"SigLvlRsv":3,)"
    R"("UDP_IP__":4278913288,"UDP_PORT":3340,"levelForRD":0,"srcOrpu_":[16,17],"srcRetr_":[14,15]},)"
    R"("CONT":{"atr":{"CID_":[1,401,2],"CID_user_or_zone":15,"DtBt_":[65537,16],"UserNum":258,"ZoneMask":32769,)"
    R"("ZoneNum":0,"devinfo_":[5,6,7],"kyrMesCod":93,)"
    R"("uniqnum":{"IMEIorMAC":999999999999999,"d":1,"gr":3,"n":2,"p":4}},"pk_counter":0,"pk_rnd":9,)"
    R"("time_dev_utc":"2018.11.12 13:14:15","time_dev_was_null":1,"time_dev_was_old":1},"HDR":38,"MODEM_REG":1,)"
    R"("bIsCorrect":1,"m_AdminPassw_fromIPReceiver":4294967295,"noFeedBack":1})";

s_decoded_six_bytes ReadAsStation(const QByteArray& json)
{
    return FromJsonText(json, OnMistyped::ResetBlock);
}

QByteArray ZoneAlarmWith(const char* before, const char* after)
{
    EXPECT_TRUE(kZoneAlarm.contains(before));
    return QByteArray(kZoneAlarm).replace(before, after);
}

} // namespace

TEST(AlarmRecord, SurvivesJsonAndImageByteForByte)
{
    for (const QByteArray& json : {kZoneAlarm, kEveryKey}) {
        const auto record = s_decoded_six_bytes::FromImage(ReadAsStation(json).ToImage()).value();
        EXPECT_EQ(ToJsonText(record, AlarmJsonForm::Full), json);
        EXPECT_EQ(FromJsonMap(ToJsonMap(record, AlarmJsonForm::Full), OnMistyped::ReadZero), record);
    }
    EXPECT_FALSE(s_decoded_six_bytes::FromImage(QByteArray(91, '\0')));
}

TEST(AlarmRecord, ImageHasEveryFieldInItsPlace)
{
    EXPECT_EQ(ReadAsStation(kEveryKey).ToImage().toHex(),
              QByteArray::fromHex("15 000000 ffffffff 26"
                                  "0100 02000000 03000000 0400 00000000 ff7fc6a47e8d0300"
                                  "5d000000 10 01000100 1f 0000 01800000 01 9101 02 0f 0201 050607"
                                  "0f 09 00 131415111218"
                                  "01 02 03 04 05 00 0607 08090bff 0c0d 07 0e0f 1011 00"
                                  "00 1f 0000")
                  .toHex());
}

TEST(AlarmRecord, ShortFormHidesOnlyThePassword)
{
    s_decoded_six_bytes record = ReadAsStation(kEveryKey);
    const QByteArray relayed = ToJsonText(record, AlarmJsonForm::Short);
    record.m_AdminPassw_fromIPReceiver = 0;
    EXPECT_EQ(ReadAsStation(relayed), record);
    EXPECT_EQ(ToJsonText({}, AlarmJsonForm::Short),
              R"({"CHAN":{"CanPRI":255},"CONT":{"atr":{"kyrMesCod":0,"uniqnum":{}}},"HDR":0})");
}

TEST(AlarmRecord, WhatIsNoMessageGivesTheDefaults)
{
    for (const char* json :
         {"", "{", "{}", "[1]", R"({"bIsCorrect":2})", R"({"bIsCorrect":"1"})", R"({"bIsCorrect":1,"HDR":-1})"})
        EXPECT_EQ(ReadAsStation(json), s_decoded_six_bytes{}) << json;
    EXPECT_TRUE(ReadAsStation(R"({"bIsCorrect":true})").bIsCorrect);
}

TEST(AlarmRecord, AMistypedValueCostsTheStationItsBlockAndTheReceiverOnlyItself)
{
    using Damage = void (*)(s_decoded_six_bytes&);
    const Damage loseChannel = [](auto& r) { r.CHAN = {}; };
    const Damage loseAttributes = [](auto& r) { r.CONT.atr = {}; };
    const Damage loseData = [](auto& r) { r.CONT.atr.dataWord = r.CONT.atr.dataBits = 0; };
    const struct {
        const char* before;
        const char* after;
        Damage atStation;
        Damage atReceiver;
    } cases[] = {
        {R"("PackID":17)", R"("PackID":"x")", loseChannel, [](auto& r) { r.CHAN.PackID = 0; }},
        {R"("PackID":17)", R"("PackID":4294967297)", loseChannel, [](auto& r) { r.CHAN.PackID = 1; }},
        {R"("ZoneNum":5)", R"("ZoneNum":-5)", loseAttributes, [](auto& r) { r.CONT.atr.ZoneNum = 0; }},
        {"[5,8]", R"({"a":5,"b":8})", loseAttributes, loseData},
        {"[5,8]", R"("58")", loseData, loseData},
        {R"({"IMEIorMAC":77,"n":12})", "7", loseAttributes, [](auto& r) { r.CONT.atr.uniqnum = {}; }},
        {":77", ":1e30", loseAttributes, [](auto& r) { r.CONT.atr.uniqnum.IMEIorMAC = 0; }},
        {R"("n":12)", R"("n":12,"p":[])", [](auto& r) { r.CONT.atr.uniqnum.address = {}; }, [](auto&) {}},
        {R"("2018.11.12 13:14:15")", "[1]", [](auto& r) { r.CONT = {}; }, [](auto& r) { r.CONT.time_dev_utc = {}; }},
    };
    for (const auto& c : cases) {
        for (const auto& [rule, damage] :
             {std::pair{OnMistyped::ResetBlock, c.atStation}, {OnMistyped::ReadZero, c.atReceiver}}) {
            s_decoded_six_bytes expected = ReadAsStation(kZoneAlarm);
            damage(expected);
            EXPECT_EQ(FromJsonText(ZoneAlarmWith(c.before, c.after), rule).ToImage().toHex(),
                      expected.ToImage().toHex())
                << c.after;
        }
    }
}

TEST(AlarmRecord, CutsNumbersAndIgnoresNullsAndArraysOfTheWrongLength)
{
    const auto record = ReadAsStation(R"({"HDR":300.7,"CHAN":{"CanPRI":null,"levelForRD":null},
        "CONT":{"time_dev_was_old":256,"atr":{"devinfo_":[5],"DtBt_":[1,2,3],"CID_user_or_zone":3}}})");
    s_decoded_six_bytes expected;
    expected.HDR = 44;
    expected.CONT.time_dev_was_old = true;
    expected.CONT.atr.devinfo_.emplace();
    EXPECT_EQ(record, expected);
}

TEST(DeviceIdentity, ZeroKeysAreWrittenOnRequestAndLongIdsReadFromText)
{
    const s_MessSourceId identity{.address = {.n = 12}};
    EXPECT_EQ(identity.ToVariantMap(ZeroKeys::Write), (QVariantMap{{"d", 0}, {"n", 12}, {"gr", 0}, {"p", 0}}));
    EXPECT_EQ(s_MessSourceId::FromVariantMap({{"IMEIorMAC", "18446744073709551615"}}).IMEIorMAC, UINT64_MAX);
}

TEST(DeviceTime, ImpossibleAndIncompleteTimesAreNoTimes)
{
    const QDateTime moment({2018, 11, 12}, {13, 14, 15}, Qt::UTC);
    s_bcd_datetime time = DevTimeFromText("2018.11.12 13:14");
    EXPECT_FALSE(BcdDateTimeToUtc(time).isValid());
    time.SetIfEmpty(moment);
    time.SetIfEmpty(moment.addDays(1));
    EXPECT_EQ(BcdDateTimeToUtc(time), moment);

    time.bytes[0] = 0xFF;
    EXPECT_FALSE(BcdDateTimeToUtc(time).isValid());
    EXPECT_EQ(DevTimeToText(time), "2018.11.12 165:14:15");
}

TEST(DeviceIdentity, HashMixesTheAddressWithBothHalvesOfTheNumber)
{
    s_MessSourceId identity;
    identity.address = {.d = 1, .n = 0x20, .gr = 0x300, .p = 0x4000};
    identity.IMEIorMAC = 0x8'0005'0000;
    EXPECT_EQ(qHash(identity), 0x54331U);
}
