#include "station/core/text/delim_reader.h"
#include "station/core/text/hex_text.h"
#include "station/core/text/number_lists.h"
#include "station/core/text/text_helpers.h"

#include <gtest/gtest.h>

#include <set>

namespace {

using TextCases = std::initializer_list<std::pair<const char*, const char*>>;

TEST(NumberLists, FilterGrammar)
{
    for (const auto& [typed, meant] : TextCases{{"1,3-5", "1,3-5"},
                                                {"1.3б4", "1,3-4"},
                                                {"abc", ""},
                                                {"x12y,3", "12"},
                                                {"5-3", "3"},
                                                {"3--5", "3-5"},
                                                {"3-", "3"},
                                                {"3 5", "3"},
                                                {"0,17", ""},
                                                {"-2, ,15-99999999999999999999", "2,15-16"}}) {
        std::set<int> members;
        ParseNumberList(typed, 16, 1, [&members](int slot) { members.insert(slot); });
        EXPECT_EQ(IndexSetToRangesText(16, 1, [&members](int slot) { return members.contains(slot); }), meant) << typed;
    }
}

TEST(NumberLists, FlagGrammarTouchesOnlyItsMask)
{
    for (const auto& [typed, meant] : TextCases{{"1,3, 5-7", "1, 3, 5-7"},
                                                {"7-5", "5-7"},
                                                {"2ю3", "2, 3"},
                                                {"0,17", "нет"},
                                                {"2-5-9", "2-9"},
                                                {"3x5", "3"},
                                                {"0-4", "нет"},
                                                {"5-", "5"},
                                                {"-,1 2", "12"},
                                                {"14-4000000000", "14-16"}}) {
        std::vector<quint8> flags(16, 0x03);
        ParseNumberListToFlags(false, flags, 0x02, typed);
        EXPECT_EQ(NumberListText(false, flags, 0x02, "нет"), meant) << typed;
        EXPECT_EQ(NumberListText(true, flags, 0x01, ""), "0-15");
    }
}

TEST(NumberLists, ArraysAndRanges)
{
    using Numbers = std::vector<quint32>;
    EXPECT_EQ(ParseNumberListToArray("3. 2,,0,1-5", 8, false), (Numbers{3, 2, 1}));
    EXPECT_EQ(ParseNumberListToArray("3,0,1", 2, true), (Numbers{3, 0}));
    EXPECT_EQ(FormatArrayAsNumberList(Numbers{3, 0, 1}, false), "3");
    EXPECT_EQ(FormatArrayAsNumberList(Numbers{3, 0, 1}, true), "3,0,1");

    const NumberRanges ranges = ParseNumberRangesText("3-1,33-32,0,999");
    EXPECT_EQ(ranges.Mask(), 0x80000007);
    EXPECT_EQ(ranges.Text(), "1-3,32-33,256");
}

TEST(HexText, ReadsWithinBounds)
{
    EXPECT_EQ(BytesToHexText(HexTextToVector("00ab0F", 1, 8).value()), "00AB0F");
    EXPECT_EQ(HexTextToVector("001122zz", 1, 2), QByteArray::fromHex("0011"));
    for (const char* bad : {"0G", "123", ""})
        EXPECT_FALSE(HexTextToVector(bad, 1, 8)) << bad;
    EXPECT_EQ(HexTextToInt("1aF-12"), 0x1AFU);
    EXPECT_EQ(HexTextToInt("f0000000000000001"), 1U);

    for (const auto& [count, expected] : {std::pair{9, "4321"}, {3, "1432"}, {2, "2134"}, {0, "1234"}})
        EXPECT_EQ(ReverseNibbles("\x12\x34", count).toHex(), expected);
}

TEST(Bits, NibblesAndSingleBits)
{
    EXPECT_EQ(HexDigitOfHighNibble(0xA7), 'A');
    EXPECT_EQ(HexDigitOfLowNibble(0xA7), '7');
    for (const auto& [value, index] : {std::pair{0U, -1}, {1U, 0}, {3U, -1}, {1U << 22, 22}, {1U << 31, 31}}) {
        EXPECT_EQ(SingleBitIndex(value), index);
        EXPECT_EQ(SingleBitOrZero(value), index < 0 ? 0 : value);
    }
}

TEST(DelimReader, WantsWholeRows)
{
    s_DelimReader reader("2|first||c|d|");
    ASSERT_TRUE(reader.ReadInt(256));
    EXPECT_EQ(reader.Rows(), 2);
    QStringList cells;
    do
        cells << reader.ReadText(3);
    while (reader.NextField());
    EXPECT_EQ(cells, (QStringList{"fir", "", "c", "d"}));

    for (const char* bad : {"3|a|b|", "0|a|", "-1|a|", "1|", "1", ""})
        EXPECT_FALSE(s_DelimReader(bad).ReadInt(256)) << bad;
}

TEST(TextHelpers, TypedAddressesAreMended)
{
    constexpr auto kNoAddress = "255.255.255.255";
    for (const auto& [typed, meant] : TextCases{{" 192,168б1ю10 ", "192.168.1.10"},
                                                {"10.1", "10.0.0.1"},
                                                {"", ""},
                                                {"abc", kNoAddress},
                                                {"1.2.3.256", kNoAddress},
                                                {"1..2", kNoAddress},
                                                {"1.2.3.4.5", kNoAddress}})
        EXPECT_EQ(IpTextNormalize(typed, false), meant) << typed;
    EXPECT_EQ(IpTextNormalize("10 ,1", true), "10.1");
}

TEST(TextHelpers, StatusWordIsOutputsOrTemperature)
{
    EXPECT_EQ(OutputsStateText(0x7F, 0xFD), "Состояние выходов 1-345 67890 1234");
    EXPECT_EQ(OutputsStateText(0x00, 51), "Температура +25.5 °C, датчик 1");
    EXPECT_EQ(OutputsStateText(0x0F, 0xCE), "Температура -25.0 °C, датчик 2");
}

} // namespace
