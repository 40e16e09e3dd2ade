#include "common/alarm_record.h"
#include "receiver/codetables/cid_line.h"
#include "receiver/codetables/cid_sources.h"
#include "receiver/settings/cid_assembly.h"
#include "receiver/settings/security_rule.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

s_decoded_six_bytes Message(quint32 code)
{
    s_decoded_six_bytes record;
    record.CONT.atr = {.uniqnum = {{.n = 1234, .gr = 3, .p = 9}}, .kyrMesCod = code, .ZoneNum = 7, .UserNum = 21};
    record.CHAN.SigLvlGSM = 27;
    return record;
}

/// What follows the object number in each line, without terminators.
QByteArray Events(const s_decoded_six_bytes& record, const s_cid_user_converter& converter = {})
{
    QByteArrayList events;
    for (const auto& line : MessageToCidString(record, {}, converter))
        events.append(line.chopped(1).mid(11));
    return events.join(' ');
}

TEST(CidLine, DefaultLayout)
{
    auto record = Message(80);
    EXPECT_THAT(MessageToCidString(record, {}, {}), ElementsAre("5270 181234E13203007\x14"));

    record = Message(93);
    record.CHAN.SigLvlGSM = 7;
    record.CONT.atr.CID_ = {.qualifier = 0, .code = 130, .group = 1, .userOrZone = 5};
    EXPECT_THAT(MessageToCidString(record, {}, {}), ElementsAre("5070 181234E13001005\x14"));
}

TEST(CidLine, FollowsTheAssemblySettingsAndTakesTheirTextsLiterally)
{
    s_CID_converter_new_stream assembly{.m_cid_assemb_prefix = "Ж%1",
                                        .m_cid_assemb_par1 = s_cid_assemb_par1__constlist::part_old,
                                        .m_cid_assemb_par2 = s_cid_assemb_par2__constlist::SIMcardID,
                                        .m_cid_assemb_const18 = "%3",
                                        .m_cid_assemb_Q = s_cid_assemb_Q__constlist::_1_3,
                                        .m_cid_assemb_postfix = s_cid_assemb_postfix__constlist::x0dx0a};
    auto alarm = Message(80);
    alarm.CHAN.CanPER = 10;
    alarm.CONT.atr.uniqnum.address.n = 12345;
    EXPECT_THAT(MessageToCidString(alarm, assembly, {}), ElementsAre("\xC6%109a %312345313203007\r\n"));

    auto restore = Message(81);
    restore.CHAN.CanPER = 15;
    assembly.m_cid_assemb_par1 = static_cast<s_cid_assemb_par1__constlist>(7);
    assembly.m_cid_assemb_postfix = s_cid_assemb_postfix__constlist::none;
    EXPECT_THAT(MessageToCidString(restore, assembly, {}), ElementsAre("\xC6%1000 %31234113203007"));
}

TEST(CidLine, CodesByMessageAddressAndLateness)
{
    constexpr int kNoData = -1;
    const struct {
        quint32 code;
        int data;
        const char* inTime;
        const char* late;
    } cases[] = {
        {80, kNoData, "E13203007", "E12603007"},
        {6, kNoData, "R40103021", "R42803021"},
        {84, kNoData, "E12103021", ""},
        {96, kNoData, "E61703000", ""},
        {1, kNoData, "", ""},
        {132, kNoData, "", ""},
        {93, kNoData, "", ""},
        {54, kNoData, "R13703000", "R12803000"},
        {54, 0, "R13703000", "R12803000"},
        {54, 8, "", ""},
        {54, 9, "R14603000", ""},
        {54, 16, "R15303000", ""},
        {54, 17, "", ""},
        {60, 71, "E19003000", ""},
        {72, 50, "E42103000", ""},
        {72, 51, "E42303000", ""},
        {73, 55, "R42703000", ""},
        {74, kNoData, "", ""},
        {75, 64, "R51803000", ""},
        {112, 114, "E31603000", ""},
        {113, 0, "R30103000", "R30403000"},
        {114, 0x140, "E43603000", ""},
        {115, 16, "R41803000", ""},
        {125, 16, "", ""},
        {125, 127, "R82403000", ""},
        {125, 245, "R31903000", ""},
        {125, 246, "E47403000", ""},
        {126, 16, "E80903000", ""},
        {126, 242, "E34703000", ""},
        {126, 255, "", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.code << '/' << c.data);
        auto record = Message(c.code);
        if (c.data != kNoData) {
            record.CONT.atr.dataBits = 16;
            record.CONT.atr.dataWord = c.data;
        }
        EXPECT_EQ(Events(record), c.inTime);
        record.CONT.time_dev_was_old = true;
        EXPECT_EQ(Events(record), c.late);
    }
}

TEST(CidLine, RepeatedAlarmGivesOneLineForEachZone)
{
    auto record = Message(100);
    EXPECT_EQ(Events(record), "E13903000");
    record.CONT.atr.ZoneMask = 0x18005;
    EXPECT_EQ(Events(record), "E13903001 E13903003 E13903016");
}

TEST(CidLine, ConverterReplacesOrSuppressesTheCode)
{
    s_cid_user_converter converter{.m_code_from_to = {{132, 1234}, {401, 0}, {0, 500}}, .m_ison = true};
    EXPECT_EQ(Events(Message(81), converter), "R123403007");
    EXPECT_EQ(Events(Message(6), converter), "");
    EXPECT_EQ(Events(Message(1), converter), "");
    converter.m_ison = false;
    EXPECT_EQ(Events(Message(81), converter), "R13203007");
}

TEST(CidCodeTable, LinkedResourceTellsZoneCodesFromUserCodes)
{
    std::map<CidDataType, std::vector<int>> codes;
    for (int code = 0; code < 256; ++code)
        codes[KyrelCidCodeTable(code).DataType()].push_back(code);
    EXPECT_THAT(codes[CidDataType::Zone],
                ElementsAre(13, 16, 32, 33, 34, 35, 36, 37, 56, 57, 58, 80, 81, 82, 83, 85, 90, 91, 94, 95, 108));
    EXPECT_THAT(codes[CidDataType::User], ElementsAre(5, 6, 7, 12, 38, 39, 46, 47, 55, 64, 84));
    EXPECT_THAT(codes[CidDataType::Reserved], IsEmpty());
}

TEST(CidCodeTable, ControlBytesComeFromWellFormedLinesOnly)
{
    const auto bytes =
        ParseControlBytes("; 0b11111111\r\n.byte 0b00000001 ;6 - a\r\n.byte 0b101 ;7\r\n"
                          ".byte 0b10100010 ;8a (6) - b\r\n.byte 0b11100010 ;6 - c\r\n.ascii \"0CU0\" ;5");
    EXPECT_EQ(bytes, (QHash<int, quint8>{{6, 0xE2}, {0x8A, 0xA2}}));
}

} // namespace
