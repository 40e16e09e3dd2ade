#include "station/devices/programming/parameters.h"

#include <gtest/gtest.h>

namespace {

using Info = s_SDT_ParamInfo;
using Type = Info::Type;

Info Number(Type type, int bits, quint16 flags = 0, quint64 minimum = 0, quint64 maximum = 0)
{
    return {1, "field", type, 1, bits, 0, minimum, maximum, flags};
}

Info Masked(int bits, quint8 mask, Type type = Type::Decimal)
{
    return {1, "field", type, 1, bits, mask};
}

Info Elements(Type type, quint16 count, quint16 size, quint16 flags = 0)
{
    return {1, "field", type, 1, 8, 0, 0, 0, flags, {}, count, size};
}

template <typename Field>
Info With(Info info, Field Info::*field, std::type_identity_t<Field> value)
{
    info.*field = value;
    return info;
}

TEST(DeviceParameters, ADescriptorMustBeSoundAndFitTheMap)
{
    const auto* const unsound = "ошибка в описании параметра (SDTerr_ParamInfoSelfCheckError)";
    const Info byte = Number(Type::Decimal, 8);
    const Info chooser = Number(Type::ComboIndex, Info::kChoosesStep);
    const ParameterSubTable noRows{1, {}};
    const ParameterSubTable noStep{0, {byte}};
    const std::pair<Info, const char*> cases[] = {
        {Masked(3, 0x0E), ""},
        {Masked(7, 0xFE), ""},
        {Number(Type::Decimal, 60), ""},
        {Number(Type::Signed, 8, 0, quint64(-20), 20), ""},
        {Elements(Type::Text, 3, 8), ""},
        {Elements(Type::OwnGrid20, 4, 2), ""},
        {With(byte, &Info::number, 0), unsound},
        {Number(Type(11), 8), unsound},
        {Elements(Type::Text, 0, 4), unsound},
        {Elements(Type::Decimal, 1, 1), unsound},
        {Elements(Type::OwnGridOfOne, 2, 1), unsound},
        {Number(Type::CellMaskOf15, 8), unsound},
        {Number(Type::Decimal, 0), "количество бит в параметре ==0"},
        {Masked(3, 0), "SDTerr_BitPoleHasZeroMask"},
        {Masked(3, 0x0D), "SDTerr_BitPoleMaskDoNotLikeToBitsNum"},
        {Masked(8, 0xFF), "SDTerr_BitPoleMaskDoNotLikeToBitsNum"},
        {Number(Type::Decimal, 12), "SDTerr_UnKnownBitsNum"},
        {Number(Type::Signed, 16), "SDTerr_UnKnownBitsNum"},
        {Number(Type::CellMask, 40), "SDTerr_UnKnownBitsNum"},
        {Number(Type::Decimal, 8, 0, 5, 4), "SDTerr_MinValueMoreThanMaxOne"},
        {Number(Type::Bcd, 8, 0, 100), "SDTerr_MinValueMoreThanMaxOne"},
        {Number(Type::Decimal, Info::kChoosesStep), "SDTerr_UnknownFantomTypeFound"},
        {chooser, "указатель на параметр == 0"},
        {With(chooser, &Info::subTable, &noRows), "длина таблицы"},
        {With(chooser, &Info::subTable, &noStep), "шаг"},
        {With(byte, &Info::control, ""), "ID контрола ==0"},
        {With(byte, &Info::mirror, "field"), "SDTerr_MIrrorDestError"},
        {Number(Type::ComboIndex, 8, Info::PassesSelection), "SDTerr_MIrrorSrcError"},
        {With(byte, &Info::address, 1 << 24), "SDTerr_AddressMoreThenMap24"},
        {With(byte, &Info::address, 9), "выход за край карты"},
        {With(Number(Type::OwnWord, 8), &Info::address, 8), "выход за край карты"},
        {Elements(Type::OwnGrid25, 3, 3), "выход за край карты"},
        {Elements(Type::OwnGrid25, 0xFFFF, 0xFFFF), "выход за край карты"},
    };
    for (std::size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(cases[i].first.Check(9).Reason(), cases[i].second) << "case " << i;
}

TEST(DeviceParameters, WhatIsTypedIsClampedEncodedAndKeptToItsPlace)
{
    struct Case {
        Info info;
        const char* typed;
        const char* stored; ///< From address 1 of a map of F1 bytes.
        const char* shown;
    };
    const Case cases[] = {
        {Masked(3, 0x0E), "5", "FB", "5"},
        {Masked(3, 0x0E), "8", "FF", "7"},
        {Number(Type::Decimal, 8), "1a2", "0C", "12"},
        {Number(Type::Decimal, 8, 0, 21, 180), "", "15", "21"},
        {Number(Type::Decimal, 8, 0, 0, 1000), "300", "FF", "255"},
        {Number(Type::Decimal, 24, 0, 100000, 999999), "18446744073709551616", "3F 42 0F", "999999"},
        {Number(Type::Decimal, 24, Info::BigEndian), "100000", "01 86 A0", "100000"},
        {Number(Type::Decimal, 64), "18446744073709551614", "FE FF FF FF FF FF FF FF", "18446744073709551614"},
        {Number(Type::Decimal, 60), "1000000007", "07 CA 9A 3B 00 00 00 00", "1000000007"},
        {Number(Type::Decimal, 8, Info::ReadOnly), "1", "F1", "241"},
        {Number(Type::Bcd, 24), "1-23 45", "01 23 45", "12345"},
        {Number(Type::Bcd, 16, Info::SwappedDigits), "1234", "21 43", "1234"},
        {Number(Type::Bcd, 16), "12345", "99 99", "9999"},
        {Number(Type::Hexadecimal, 24), "aB1", "B1 0A 00", "000ab1"},
        {Number(Type::Signed, 8), "- 5x", "FB", "-5"},
        {Number(Type::Signed, 8), "200", "7F", "127"},
        {Number(Type::Signed, 8, 0, quint64(-20), 20), "-200", "EC", "-20"},
        {Elements(Type::Text, 1, 4), "Да", "C4 E0 00 00", "Да"},
        {Elements(Type::Text, 1, 4), "Склад", "D1 EA EB 00", "Скл"},
        {Elements(Type::Text, 1, 4, Info::Unterminated), "Склад", "D1 EA EB E0", "Скла"},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.typed);
        QByteArray map(10, '\xF1');
        ASSERT_TRUE(test.info.Check(map.size()));
        test.info.Store(map, test.info.FromText(test.typed));
        EXPECT_EQ(map, ('\xF1' + QByteArray::fromHex(test.stored)).leftJustified(10, '\xF1'));
        EXPECT_EQ(test.info.ToText(test.info.Load(map)), test.shown);
    }
}

TEST(DeviceParameters, AnUnchangedValueKeepsTheDevicesOwnBytes)
{
    const QByteArray read = QByteArray::fromHex("00 4C 00 FF FF");
    for (const Info& info : {Masked(2, 0x0C, Type::CheckBox), Number(Type::Bcd, 8), Elements(Type::Text, 1, 4)}) {
        QByteArray map = read;
        EXPECT_FALSE(info.Store(map, info.Load(map)));
        EXPECT_EQ(map, read);
    }
}

} // namespace
