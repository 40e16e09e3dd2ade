#include "station/devices/programming/device_models.h"
#include "station/devices/programming/parameter_errors.h"
#include "station/editors/programming/parameter_page.h"
#include "station/widgets/controls/check_cells.h"
#include "station/widgets/form_kit.h"
#include "tests/support/widgets/widget_driver.h"

#include <QtTest/qtestmouse.h>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

using Info = s_SDT_ParamInfo;
using Kind = Info::Type;

/// A page's own control: a grid of check marks, or whatever number it is given.
class OwnControl : public QWidget, public CVirtualParentForControls {
public:
    explicit OwnControl(const QString& name) { setObjectName(name); }

    Status Configure(const Info& info) override
    {
        return !info.HoldsBytes() || info.bits == 1 ? Status() : ParameterFailure(ParameterError::CheckGridNeedsOneBit);
    }
    void SetValue(const ParameterValue& shown) override { value = shown; }
    ParameterValue GetValue() const override { return value; }

    ParameterValue value;
};

Info Byte(quint16 number, const QString& control, Kind type, int address, quint16 flags = 0, const QString& mirror = {})
{
    return {number, control, type, address, 8, 0, 0, 0, flags, mirror};
}

Info Chooser(const QString& control, int address, quint64 last, const ParameterSubTable& rows)
{
    return {.number = 9,
            .control = control,
            .type = Kind::ComboIndex,
            .address = address,
            .bits = Info::kChoosesStep,
            .minimum = 1,
            .maximum = last,
            .subTable = &rows};
}

class ParameterTable : public testing::Test {
protected:
    ParameterTable()
    {
        const std::vector<ComboEntry> entries = {{"0"}, {"1"}, {"2"}, {"3"}};
        page.setLayout(InColumn({MakeEdit("a"), MakeEdit("b"), MakeEdit("c"), MakeEdit("d"), MakeCheck("check", {}),
                                 MakeCombo("list", entries), MakeCombo("twin", entries), MakeFramedCells("cells"),
                                 MakeCombo("shared", {{"@@7"}}), grid, word}));
    }

    /// Binds to a map of FF bytes, and then shows a map as it was read from a device.
    void Bind(const std::vector<Info>& rows, const char* read)
    {
        map.fill('\xFF', QByteArray::fromHex(read).size());
        table.emplace(rows, s_SDT_table::Pages{{1, &page}}, map);
        initial = map.toHex(' ');
        map = QByteArray::fromHex(read);
        table->Load();
    }

    QByteArray Stored()
    {
        table->Store();
        return map.toHex(' ');
    }

    QWidget page;
    OwnControl* grid = new OwnControl("grid");
    OwnControl* word = new OwnControl("word");
    QByteArray map;
    QByteArray initial;
    std::optional<s_SDT_table> table;
};

TEST_F(ParameterTable, FlagsDecideWhatIsShownAndWhatIsWritten)
{
    Find(page, "d").hide();
    Find(page, "d").setEnabled(false);
    Bind({Byte(1, "a", Kind::Decimal, 0, Info::ShownPlusOne), Byte(2, "b", Kind::Decimal, 1, Info::NotExchanged),
          Byte(3, "c", Kind::Decimal, 2, Info::ReadOnly), Byte(4, "list", Kind::ComboIndex, 3, Info::ShownPlusOne),
          Byte(5, "check", Kind::CheckBox, 4, Info::Disabled), Byte(6, "d", Kind::Decimal, 5)},
         "04 04 04 01 01 04");
    EXPECT_EQ(initial, "00 ff ff 00 00 00");
    EXPECT_EQ(TextOf(page, "a") + TextOf(page, "b") + TextOf(page, "c") + TextOf(page, "list"), "542");
    EXPECT_FALSE(Find(page, "check").isEnabled());
    EXPECT_EQ(table->Bound(1, "d")->flags, Info::Hidden | Info::Disabled);

    for (const char* edit : {"a", "b", "c"})
        Type(page, edit, "09");
    Select(page, "list", "3");
    EXPECT_EQ(Stored(), "08 04 04 02 01 04");
    EXPECT_EQ(TextOf(page, "a") + TextOf(page, "b") + TextOf(page, "c"), "9094");
    Select(page, "list", "0");
    EXPECT_EQ(Stored(), "08 04 04 00 01 04");
}

TEST_F(ParameterTable, ASubTableShowsTheChosenStepAndKeepsTheEditsOfTheOthers)
{
    const ParameterSubTable zone{2, {{1, "a", Kind::Decimal, 0, 8, 0, 10, 50}, {2, "check", Kind::CheckBox, 1, 1, 1}}};
    Bind({Chooser("list", 1, 3, zone)}, "77 0b00 0c01 0d00 77");
    EXPECT_EQ(initial, "ff 0a fe 0a fe 0a fe ff");
    EXPECT_EQ(TextOf(page, "a"), "11");

    Type(page, "a", "99");
    Select(page, "list", "2");
    EXPECT_EQ(TextOf(page, "a"), "13");
    Click(page, "check");
    Select(page, "list", "3");
    EXPECT_EQ(TextOf(page, "list"), "2") << "there is no fourth step";
    Type(page, "a", "32");
    EXPECT_EQ(Stored(), "77 32 00 0c 01 20 01 77");
}

TEST_F(ParameterTable, MirrorsFollowAChangeFromEitherSideAndNoFurtherThanTwo)
{
    Bind({Byte(1, "a", Kind::Decimal, 0, 0, "b"), Byte(2, "b", Kind::Hexadecimal, 0, 0, "a")}, "01");
    Type(page, "a", "16");
    EXPECT_EQ(Stored(), "10");
    EXPECT_EQ(TextOf(page, "b"), "10");
    Type(page, "b", "20");
    EXPECT_EQ(Stored(), "20");
    EXPECT_EQ(TextOf(page, "a"), "32");

    Bind({Byte(4, "d", Kind::Decimal, 3), Byte(3, "c", Kind::Decimal, 2, 0, "d"),
          Byte(2, "b", Kind::Decimal, 1, 0, "c"), Byte(1, "a", Kind::Decimal, 0, 0, "b")},
         "01 01 01 01");
    Type(page, "a", "7");
    EXPECT_EQ(Stored(), "07 07 07 01");
}

TEST_F(ParameterTable, AListPassesItsSelectionOnAndLendsItsEntries)
{
    const ParameterSubTable step{1, {Byte(1, "a", Kind::Decimal, 0)}};
    Info twin = Chooser("twin", 2, 4, step);
    twin.flags = Info::PassesSelection;
    twin.mirror = "list";
    Bind({Byte(8, "shared", Kind::ComboIndex, 1), Byte(7, "list", Kind::ComboIndex, 0, Info::PassesSelection, "twin"),
          twin},
         "00 02 0a 0b 0c 0d");
    EXPECT_THAT(table->Errors(), ElementsAre());
    EXPECT_EQ(TextOf(page, "shared"), "2");

    Select(page, "list", "3");
    EXPECT_EQ(TextOf(page, "twin") + TextOf(page, "a"), "313");
    Select(page, "twin", "1");
    EXPECT_EQ(Stored(), "01 02 0a 0b 0c 0d");
}

TEST_F(ParameterTable, CellsAndOwnControlsGetTheirValuesAndGiveThemBack)
{
    auto& cells = Find<CChecksStaticVyx>(page, "cells");
    const auto click = [&](int cell) { QTest::mouseClick(&cells, Qt::LeftButton, {}, cells.CellRect(cell).center()); };
    for (const auto& [flags, stored] : {std::pair(0, "82"), std::pair(int(Info::NaturalCellOrder), "03")}) {
        Bind({Byte(1, "cells", Kind::CellMask, 0, flags)}, "02");
        click(0);
        EXPECT_EQ(Stored(), stored);
    }

    Bind({{1, "cells", Kind::ChoiceInRow, 0, 2, 0x03},
          {2, "word", Kind::OwnWord, 1, 16, 0, 0, 300},
          {3, "grid", Kind::OwnGrid20, 3, 1, 0x01, 0, 0, 0, {}, 2, 1}},
         "03 0201 0a0b ff");
    EXPECT_EQ(word->value, ParameterValue(quint64(0x0102)));
    EXPECT_EQ(grid->value, ParameterValue(QByteArray("\x0a\x0b")));
    word->value = quint64(1000);
    grid->value = QByteArray("xyz");
    EXPECT_EQ(Stored(), "03 2c 01 78 79 ff") << "three cells cannot show the 3, but must not change it";
    EXPECT_EQ(word->value, ParameterValue(quint64(300)));
    click(1);
    EXPECT_TRUE(Stored().startsWith("01"));
    click(2);
    EXPECT_TRUE(Stored().startsWith("02"));
}

TEST_F(ParameterTable, AControlIsMadeInThePlaceOfItsPlaceholder)
{
    const int firstRow = page.layout()->count();
    for (const auto& [name, text] :
         {std::pair("secret", "<es_p>"), {"armed", "Под <ws_d>охраной"}, {"made", "@@7"}, {"zones", "<ss_s><ws_h>"}})
        page.layout()->addWidget(MakeLabel(name, text));
    Bind({Byte(1, "secret", Kind::Decimal, 0, Info::MadeAnew), Byte(2, "armed", Kind::CheckBox, 1, Info::MadeAnew),
          Byte(3, "made", Kind::ComboIndex, 2, Info::MadeAnew), Byte(4, "zones", Kind::CellMask, 3, Info::MadeAnew),
          Byte(7, "list", Kind::ComboIndex, 4)},
         "01 01 03 05 00");
    EXPECT_THAT(table->Errors(), ElementsAre());
    EXPECT_EQ(page.layout()->indexOf(&Find(page, "secret")), firstRow);
    EXPECT_EQ(Find<QLineEdit>(page, "secret").echoMode(), QLineEdit::Password);
    Type(page, "secret", "4x2");
    EXPECT_EQ(TextOf(page, "secret") + TextOf(page, "armed") + TextOf(page, "made"), "42Под охраной3");
    EXPECT_TRUE(table->Bound(1, "armed")->Has(Info::Disabled));
    EXPECT_TRUE(table->Bound(1, "zones")->Has(Info::Hidden));
    EXPECT_EQ(Stored(), "2a 01 03 05 00");
}

TEST_F(ParameterTable, ARowThatCannotBeBoundIsReportedAndWritesNothing)
{
    const ParameterSubTable fits{1, {Byte(1, "a", Kind::Decimal, 0)}};
    const ParameterSubTable lacksControl{1, {fits.rows[0], Byte(2, "missing", Kind::Decimal, 0)}};
    const ParameterSubTable nested{1, {Chooser("twin", 0, 1, fits)}};
    const ParameterSubTable namesOwner{1, {Byte(1, "list", Kind::ComboIndex, 0)}};
    const auto* const noControl = "SDTerr_DialogHasNoCtrlWithThisID";
    const auto* const badSub = "SDTerr_CantInitAParamOfFantomParam";
    const std::pair<Info, QStringList> cases[] = {
        {{.number = 1, .control = "a", .type = Kind::Decimal, .address = 0, .bits = 8, .page = 2},
         {"Нет запрошенной вкладки"}},
        {Byte(1, "missing", Kind::Decimal, 0), {noControl}},
        {Byte(1, "check", Kind::Decimal, 0), {noControl}},
        {Byte(1, "a", Kind::OwnNumber24, 0), {noControl}},
        {Byte(1, "shared", Kind::ComboIndex, 0), {"Нет запрошенного контрола"}},
        {Byte(1, "a", Kind::Decimal, 0, Info::ReadOnly, "missing"), {"SDTerr_MIrrorDestError"}},
        {{1, "grid", Kind::OwnGrid20, 0, 8, 0, 0, 0, 0, {}, 1, 1}, {"SDTerr_ChecksGrid_BitsNumNot1"}},
        {Chooser("list", 0, 3, fits), {"выход за край карты", badSub}},
        {Chooser("list", 0, ~quint64(0), fits), {"SDTerr_AddressMoreThenMap24"}},
        {Chooser("list", 0, 2, lacksControl), {noControl, badSub}},
        {Chooser("list", 0, 1, nested), {"рекурсия > 1"}},
        {Chooser("list", 0, 1, namesOwner), {"рекурсия для фантомного параметра"}},
    };
    for (const auto& [row, errors] : cases) {
        Bind({row}, "11 22");
        EXPECT_EQ(table->Errors(), errors);
        EXPECT_EQ(initial + ' ' + Stored(), "ff ff 11 22");
    }
}

TEST(ParameterPage, BeforeAReadOnlyUncoveredBytesKeepTheirDefaults)
{
    const auto initialMap = [](quint16 deviceType, int size) {
        QByteArray map = FindDeviceModel(deviceType)->defaultMap.left(size);
        const FX2::CUBPage page(*FindDeviceModel(deviceType), map);
        return map;
    };
    EXPECT_EQ(initialMap(224, 24), QByteArray::fromHex("00 15 0000 A08601 00 01").leftJustified(24, 0));
    EXPECT_EQ(initialMap(232, 8), QByteArray::fromHex("00 00 05 00 00 00 E7C3"));
}

} // namespace
