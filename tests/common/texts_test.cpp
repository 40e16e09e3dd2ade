/*
 * Checks two text builders: FormatText, which fills printf-like patterns from typed arguments, and
 * ObjAddrFormat, which writes an address pair in a chosen style. Integer patterns are compared
 * with Qt's own asprintf, the rest with literal texts.
 */
#include "common/obj_addr.h"
#include "common/text/format_text.h"

#include <gtest/gtest.h>

TEST(FormatText, AgreesWithPrintf)
{
    for (const char* pattern : {"%d", "%+d", "%05d", "%-4d|", "%4i", "%.3d", "%u", "%x", "%08X", "%02u%%"}) {
        // A negative number under %u or %x appears as its unsigned bit pattern, so -7 under %x
        // gives fffffff9 on both sides.
        for (const int number : {0, 7, -7, 123456, INT_MIN})
            EXPECT_EQ(FormatText(pattern, number), QString::asprintf(pattern, number)) << pattern;
    }
    EXPECT_EQ(FormatText("%f %+.1f %07.2f %.0f", 0.5, 2.0, -3.14159, 3), "0.500000 +2.0 -003.14 3");
    EXPECT_EQ(FormatText("%5s|%-3s|%.2s|%c%c", "зона", "a", "abc", 'x', QChar(u'я')), " зона|a  |ab|xя");
    EXPECT_EQ(FormatText("%I64u %lld", UINT64_MAX, INT64_MIN), "18446744073709551615 -9223372036854775808");
}

TEST(FormatText, ToleratesWhatOperatorsType)
{
    // The only argument goes to %s, so %d has none left and produces nothing.
    EXPECT_EQ(FormatText("зона %s, %d.", "5"), "зона 5, .");
    EXPECT_EQ(FormatText("Пожар", 1, "x"), "Пожар");
    EXPECT_EQ(FormatText("%s и %d", -12, "дверь"), "-12 и дверь");
    // C's printf would take "% d" as a conversion with a space flag; here it stays text, and the
    // argument goes unused.
    EXPECT_EQ(FormatText("100% done %n %*d %", 1), "100% done %n %*d %");
    // Inserted text is not scanned again for conversions.
    EXPECT_EQ(FormatText("%s%s", "%s", "%d"), "%s%d");
    EXPECT_LT(FormatText("%99999999999999.99999999999d", 1).size(), 1000);
}

TEST(ObjAddr, Texts)
{
    // With numberOnly, partition 1 is left out but partition 2 is still shown.
    const struct {
        s_ObjAddr address;
        bool numberOnly;
        ObjAddrStyle style;
        const char* text;
    } cases[] = {
        {{0, 0}, false, {}, "null"},
        {{0, 0}, false, {.noNullText = true}, ""},
        {{125, 3}, false, {.zeroPadding = true, .numberWidth = 4, .partitionWidth = 2}, "0125/03"},
        {{125, 3}, false, {.numberWidth = 4, .partitionWidth = 2}, " 125/ 3"},
        {{125, 2}, true, {.separator = "-", .blanksAroundSeparator = true, .numberWidth = 1}, "125 - 2"},
        {{125, 1}, true, {}, "125"},
        {{125, 0}, true, {}, "ошибка 125"},
        {{16000, 16}, false, {}, "16000/16"},
        {{16001, 1}, false, {}, "ошибка 16001/1"},
        {{12, 17}, false, {}, "ошибка 12/17"},
        {{0, 5}, false, {}, "ошибка 0/5"},
        {{4000, 16}, false, {.panelText = true}, "ПКП"},
        {{4000, 16}, false, {}, "4000/16"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ObjAddrFormat(c.address, c.numberOnly, c.style), c.text);
}
