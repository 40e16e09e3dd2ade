#include "station/console/loader/levels_diagram.h"
#include "station/console/loader/levels_dialog.h"
#include "station/console/loader/loader_dialog.h"
#include "station/events/journal/journal_arrays.h"
#include "station/widgets/grids/item_view.h"
#include "tests/support/test_clock.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QTest>

namespace {

constexpr int kMessageColumn = 3;

class LoaderTest : public testing::Test {
protected:
    LoaderTest() { ShowWindow(loader); }

    /// Objects 1 and 2 take turns, and every fourth line is a repeat.
    void AddLines(int count)
    {
        for (int index = 0; index < count; ++index, ++m_added) {
            s_LoaderRowTexts line;
            line.address = {quint16(m_added % 2 + 1), 1};
            line.repeat = m_added % 4 == 3;
            line.panelLevel = quint8(8 + qint64{m_added} * m_added % 7);
            line.repeaterLevel = quint8(m_added % 5);
            line.arrivalTime = QTime(9, 0).addSecs(m_added).toString() + " (26.12.2026)";
            line.object = QString("%1/1").arg(line.address.NOMER);
            line.message = QString("тест %1").arg(m_added);
            loader.AddMessage(line);
        }
        clock.Advance(400ms);
    }

    QString MessageAt(int row) { return RowTexts(grid, row)[kMessageColumn]; }
    int Rows() const { return grid.model()->rowCount(); }

    TestClock clock;
    CLoaderDialog loader;
    QtLikeQAbstractItemView& grid = Find<QtLikeQAbstractItemView>(loader, "grid");

private:
    int m_added = 0;
};

TEST_F(LoaderTest, KeepsTheLatestLinesWithTheNewestOnTop)
{
    AddLines(100'005);
    EXPECT_EQ(Rows(), 100'000);
    EXPECT_EQ(MessageAt(0), "[000000] тест 100004");
    EXPECT_EQ(MessageAt(99'999), "[099999] тест 5");
    EXPECT_EQ(grid.currentIndex().row(), 0);
    SaveScreenshot(loader, "lamps-loader");
}

TEST_F(LoaderTest, FiltersByObjectAndByRepeats)
{
    AddLines(200);
    grid.setTopRow(150);
    Type(loader, "number", "2");
    PressKey(Find(loader, "number"), Qt::Key_Return);
    EXPECT_EQ(TextOf(loader, "objectFilter"), "ФИЛЬТР № ОБ 2/1");
    AddLines(1);
    EXPECT_EQ(Rows(), 100);

    PressKey(loader, Qt::Key_Escape);
    EXPECT_TRUE(loader.isVisible());
    EXPECT_EQ(Rows(), 201);
    EXPECT_EQ(grid.topRow(), 150);

    clock.Advance(1s);
    DoubleClickCell(grid, 151, 1);
    clock.Advance(1s);
    DoubleClickCell(grid, 0, 0);
    EXPECT_EQ(Rows(), 50);
    EXPECT_EQ(MessageAt(0), "[000000] тест 197");

    grid.setTopRow(20);
    loader.ShowObject({1, 1});
    EXPECT_EQ(grid.topRow(), 0) << "the other object's newest lines are hidden";
}

TEST_F(LoaderTest, ADoubleClickMeansTheLineThatIsOnTheScreen)
{
    AddLines(3);
    clock.Advance(1s);
    s_LoaderRowTexts unseen;
    unseen.address = {9, 1};
    loader.AddMessage(unseen);
    DoubleClickCell(grid, 0, 1);
    EXPECT_EQ(TextOf(loader, "objectFilter"), "ФИЛЬТР № ОБ 1/1");
}

TEST_F(LoaderTest, TheTopButtonBlinksOnlyAwayFromTheNewestLine)
{
    const auto colorsInASecond = [this] {
        std::set<QRgb> colors;
        for (int phase = 0; phase < 2; ++phase) {
            clock.Advance(500ms);
            colors.insert(Find(loader, "top").palette().color(QPalette::Button).rgb());
        }
        return colors.size();
    };
    AddLines(50);
    EXPECT_EQ(colorsInASecond(), 1u);
    TurnWheel(loader, 3);
    EXPECT_EQ(colorsInASecond(), 2u);
    Click(loader, "top");
    EXPECT_EQ(colorsInASecond(), 1u);
}

TEST_F(LoaderTest, TheDiagramZoomsBackAndForth)
{
    AddLines(82);
    ModalScript script;
    script.Dialog([](QWidget& dialog) {
        auto& diagram = Find<CLevelsDiagramm>(dialog, "diagram");
        const auto range = [&] { return TextOf(dialog, "firstId") + ".." + TextOf(dialog, "lastId"); };
        EXPECT_EQ(range(), "1..81");
        EXPECT_EQ(diagram.Points()[1].direct, 10);
        EXPECT_EQ(diagram.Points()[1].repeater, 3);
        SaveScreenshot(dialog, "lamps-levels");

        QTest::mousePress(&diagram, Qt::LeftButton, {}, {diagram.width() / 2 + 8, 100});
        QTest::mouseRelease(&diagram, Qt::LeftButton, {}, {2, 100});
        EXPECT_EQ(range(), "1..41");
        Click(dialog, "previous");
        EXPECT_EQ(range(), "1..81");
        Click(dialog, "next");
        EXPECT_EQ(range(), "1..41");

        Type(dialog, "firstId", "30");
        Type(dialog, "lastId", "10");
        PressKey(dialog, Qt::Key_Return);
        EXPECT_EQ(range(), "11..29");
        for (const auto& [number, shown] :
             {std::pair("0", "11..29"), {"1", "0..80"}, {"9", "0..9223372036854775807"}}) {
            Type(dialog, "number", number);
            Click(dialog, "build");
            EXPECT_EQ(range(), shown);
        }
        EXPECT_FALSE(Find(dialog, "previous").isEnabled());
    });
    Click(loader, "levels");
}

TEST(LevelPoints, AJournalRowGivesTheLevelOfItsLetter)
{
    JournalRowArray rows(10);
    qint64 id = 0;
    for (const QString level : {"ПA", "G5", "р3", "П?"})
        rows.AddItem({.id = ++id, .address = {5, 1}, .levelLetter = level[0], .levelDigit = level[1]});
    rows.AddItem({.id = ++id, .address = {6, 1}, .levelLetter = u'П', .levelDigit = '1'});

    std::vector<std::array<qint64, 3>> points;
    for (const s_LevelPoint& point : LevelsOfJournal(rows).points({5, 1}, {}))
        points.push_back({point.id, point.direct, point.repeater});
    EXPECT_EQ(points, (std::vector<std::array<qint64, 3>>{{1, 10, 0}, {3, 0, 3}}));
}

TEST(LevelsDiagram, SmoothingHalvesAPeakWithEachPassAndKeepsTheEnds)
{
    CLevelsDiagramm diagram;
    diagram.resize(631, 361);
    diagram.Reset({{.direct = 0}, {.direct = 0}, {.direct = 8}, {.direct = 0}, {.direct = 0}});
    const std::pair<int, std::vector<int>> cases[] = {
        {0, {0, 0, 160, 0, 0}}, {1, {0, 40, 80, 40, 0}}, {2, {0, 40, 60, 40, 0}}};
    for (const auto& [passes, expected] : cases) {
        diagram.SetSmoothing(passes);
        std::vector<int> heights;
        for (const QPoint& point : diagram.MapPoints(&s_LevelPoint::direct))
            heights.push_back(350 - point.y());
        EXPECT_EQ(heights, expected) << passes;
    }
}

} // namespace
