#include "platform/storage/files.h"
#include "station/core/interval.h"
#include "station/widgets/controls/bounded_history.h"
#include "station/widgets/controls/check_cells.h"
#include "station/widgets/controls/color_bar.h"
#include "station/widgets/controls/splitter_bar.h"
#include "station/widgets/controls/text_panes.h"
#include "station/widgets/controls/window_fade.h"
#include "station/widgets/interval_bars.h"
#include "station/widgets/widget_tools.h"
#include "tests/support/test_clock.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"

#include <QBuffer>
#include <QPainter>
#include <QTemporaryDir>
#include <QtEndian>
#include <QtTest/qtestmouse.h>

#include <gmock/gmock.h>

namespace {

int CountInRow(const QImage& image, int y, const QColor& color)
{
    int count = 0;
    for (int x = 0; x < image.width(); ++x)
        count += image.pixelColor(x, y) == color;
    return count;
}

void ClickAt(QWidget& widget, const QPoint& point, Qt::KeyboardModifiers modifiers = {})
{
    QTest::mouseClick(&widget, Qt::LeftButton, modifiers, point);
}

TEST(BoundedHistory, ForgetsTheOldestAndRedoesUntilTheNextPush)
{
    s_BoundedHistory<int> history;
    for (int state = 1; state <= 6; ++state)
        history.Push(state);
    int current = 7;
    while (history.Undo(current)) {
    }
    EXPECT_EQ(current, 2);
    EXPECT_TRUE(history.Redo(current));
    EXPECT_EQ(current, 3);
    history.Push(current);
    EXPECT_FALSE(history.Redo(current));
}

TEST(Splitter, FollowsThePointerWithinItsLimitsAndShowsAGauge)
{
    QWidget parent;
    parent.resize(200, 300);
    CSplitterVyx bar(Qt::Horizontal, &parent);
    bar.setGeometry(0, 100, 103, 8);
    bar.SetLimitsAndLayout({0, 40, 0, 50});
    int moves = 0;
    QObject::connect(&bar, &CSplitterVyx::Moved, [&] { ++moves; });
    for (const auto& [pointer, top] : {std::pair{154, 150}, {5, 40}, {299, 242}}) {
        const QPoint point(9, pointer);
        QMouseEvent drag(QEvent::MouseMove, bar.mapFromParent(point), parent.mapToGlobal(point), Qt::NoButton,
                         Qt::LeftButton, {});
        QCoreApplication::sendEvent(&bar, &drag);
        EXPECT_EQ(bar.geometry(), QRect(0, top, 103, 8));
    }
    EXPECT_EQ(moves, 3);

    bar.ResetProgress(true);
    bar.SetMaxPos(200);
    bar.SetPosClamped(50);
    EXPECT_EQ(CountInRow(bar.grab().toImage(), 3, QColor(0, 128, 255)), 25);

    bar.SetMinPos(100);
    bar.SetPosClamped(150);
    bar.SetMarker(180);
    const QImage gauge = bar.grab().toImage();
    EXPECT_EQ(CountInRow(gauge, 3, QColor(0, 128, 255)), 50);
    EXPECT_EQ(gauge.pixelColor(80, 3), QColor(200, 0, 0));
}

TEST(ColorBar, FillsFromItsMinimumWhichNeverPassesTheMaximum)
{
    CColorProBarVyx bar;
    bar.resize(102, 10);
    bar.SetMax(200);
    bar.SetMin(100);
    EXPECT_EQ(bar.SetPos(20), 100u);
    bar.SetPos(125);
    EXPECT_EQ(CountInRow(bar.grab().toImage(), 5, Qt::green), 25);
    bar.SetMin(300);
    bar.SetMax(10);
    EXPECT_EQ(bar.GetPos(), 200u);
    EXPECT_EQ(CountInRow(bar.grab().toImage(), 5, Qt::green), 0);
}

TEST(CheckCells, GreyCellsKeepTheirValueButReportTheClick)
{
    CChecksStaticVyx cells;
    ASSERT_TRUE(cells.Configure(14, 4, 0));
    cells.SetLabels(98, 10);
    cells.SetCellColor(Qt::yellow);
    EXPECT_EQ(cells.size(), QSize(95, 13));
    int clicks = 0;
    QObject::connect(&cells, &CChecksStaticVyx::Clicked, [&] { ++clicks; });

    cells.SetDisabledFromBytes("\x01");
    cells.SetDisabled(0b0010, false, true);
    const QImage picture = cells.grab().toImage();
    EXPECT_EQ(CountInRow(picture, 0, Qt::yellow), 2 * 23);
    for (int cell = 0; cell < 4; ++cell)
        ClickAt(cells, cells.CellRect(cell).center());
    EXPECT_EQ(cells.GetValue(), 0b1100u);
    EXPECT_EQ(clicks, 4);

    const QImage labelled = cells.grab().toImage();
    cells.SetLabels(0, 10);
    EXPECT_NE(cells.grab().toImage(), labelled);
}

TEST(CheckCells, ClicksEditTheValueAsTheParameterTypeSays)
{
    const struct {
        int type, count;
        quint32 flags, before;
        int cell;
        quint32 after;
        int cells;
    } cases[] = {
        {14, 8, 0x08, 0b001, 2, 0b101, 8},
        {14, 8, 0, 0b001, 7, 0, 8},
        {14, 32, 0, 0, 0, 0x8000'0000, 32},
        {15, 4, 0x08, 0, 14, 0x4000, 15},
        {16, 8, 0x08, 0b011, 2, 0b100, 8},
        {16, 8, 0x08, 0b110, 1, 0, 8},
        {17, 3, 0, 9, 1, 1, 4},
        {18, 3, 0, 0, 3, 3, 4},
    };
    for (const auto& c : cases) {
        CChecksStaticVyx cells;
        ASSERT_TRUE(cells.Configure(c.type, c.count, c.flags));
        cells.SetValue(c.before);
        ClickAt(cells, cells.CellRect(c.cell).center());
        EXPECT_EQ(cells.GetValue(), c.after) << c.type << " cell " << c.cell;
        EXPECT_EQ(cells.CellCount(), c.cells) << c.type;
    }
}

TEST(CheckCells, IgnoresEdgesAndModifiedClicks)
{
    CChecksStaticVyx cells;
    EXPECT_FALSE(cells.Configure(13, 8, 0));
    EXPECT_EQ(cells.size(), QSize(111, 13));
    ASSERT_TRUE(cells.Configure(16, 8, 0));
    cells.SetValue(4);
    for (const int x : {14, 26, 27})
        ClickAt(cells, {x, 6});
    ClickAt(cells, {20, 6}, Qt::ShiftModifier);
    EXPECT_EQ(cells.GetValue(), 4u);
    ClickAt(cells, {15, 6});
    EXPECT_EQ(cells.GetValue(), 0x40u);
}

TEST(RichPane, ReadsLinePrefixes)
{
    const struct {
        QString markup, shown;
        bool bold;
        QColor color;
    } cases[] = {
        {"*3!слово", "слово", true, Qt::blue},
        {"*3слово", "*3слово", false, Qt::black},
        {"*12!слово", "*12!слово", false, Qt::black},
        {"*!", "&&&&&&&&&&формат&&&&&&&&&&&", true, Qt::black},
        {"+!один", "+!один", false, Qt::black},
        {"*!один \r\n+1!два", "один два", false, Qt::red},
        {"8-900\r\n+7 901", "8-900\n+7 901", false, Qt::black},
        {"*1!один\r\n<b>два", "один\n<b>два", false, Qt::black},
    };
    CRichEditVyx pane;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.markup.toStdString());
        pane.SetFormattedText(c.markup);
        EXPECT_EQ(pane.toPlainText(), c.shown);
        pane.moveCursor(QTextCursor::End);
        EXPECT_EQ(pane.currentCharFormat().fontWeight() == QFont::Bold, c.bold);
        EXPECT_EQ(pane.currentCharFormat().foreground().color(), c.color);
    }
}

TEST(RichPane, OffersToCallOnlyASelection)
{
    CRichEditVyx pane;
    QStringList calls;
    QObject::connect(&pane, &CRichEditVyx::CallRequested, [&](const QString& text) { calls << text; });
    ModalScript script;
    script.Menu("отмена").Menu("callto: \"555-01\"");
    for (int click = 0; click < 3; ++click) {
        pane.SetFormattedText(" 555-01 "); // It is shown anew whenever somebody saves an object.
        QContextMenuEvent menu(QContextMenuEvent::Mouse, {5, 5}, pane.viewport()->mapToGlobal(QPoint(5, 5)));
        QCoreApplication::sendEvent(pane.viewport(), &menu);
        pane.selectAll();
    }
    EXPECT_EQ(calls, QStringList{"555-01"});
}

TEST(ReadOnlyEdit, CanBeSelectedButNotChanged)
{
    CEditRO pane;
    pane.setPlainText("AT+CSQ");
    pane.selectAll();
    PressKey(pane, Qt::Key_Delete);
    EXPECT_EQ(pane.textCursor().selectedText(), "AT+CSQ");
}

TEST(Fade, PassesThroughTheMiddleAndEndsExactlyEvenOffTheFirstScreen)
{
    TestClock clock;
    QWidget window;
    const s_WindowLook end{{3800, -100, 200, 100}, 0, false};
    CLayeredFade fade;
    fade.Start(250ms, &window, {{3000, 100, 100, 100}, 255, true}, end);
    clock.Advance(125ms);
    fade.Step();
    EXPECT_EQ(s_WindowLook::Capture(window).rect, QRect(3400, 0, 150, 100));
    EXPECT_TRUE(window.isVisible());
    clock.Advance(900ms);
    fade.Step();
    EXPECT_EQ(s_WindowLook::Capture(window), end);
    EXPECT_FALSE(fade.IsActive());
}

TEST(IntervalBars, ShowProgressAndState)
{
    struct Interval : s_IntervalXxxx {
        Interval() : s_IntervalXxxx(100s, false) {}
    };
    TestClock clock;
    Interval running, due, off;
    running.SetEnabled(true);
    running.Start(100s, false);
    due.SetEnabled(true);
    due.ForceDue();
    off.SetEnabled(false);
    clock.Advance(50s);

    QImage image(300, 5, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    DrawIntervalBars(painter, {running, due, running, off, false}, {2, 0}, 10);
    EXPECT_EQ(CountInRow(image, 2, QColor(0, 128, 0)), 32);
    EXPECT_EQ(image.pixelColor(70, 2), Qt::red);
    EXPECT_EQ(CountInRow(image, 2, Qt::white), 300 - 2 * 62);
}

TEST(Flash, BlinksWithoutWaitingAndLeavesTheControlClear)
{
    TestClock clock;
    QWidget control;
    ShowWindow(control);
    const auto red = [&] { return control.grab().toImage().pixelColor(3, 3) == Qt::red; };
    FlashWindowRect(&control, 2, 50ms);
    std::vector<bool> phases{red()};
    for (int step = 0; step < 4; ++step) {
        clock.Advance(200ms);
        phases.push_back(red());
    }
    EXPECT_THAT(phases, testing::ElementsAre(true, false, true, false, false));
}

TEST(Picture, IsReadByContentNotByExtension)
{
    const QTemporaryDir folder;
    QImage picture(7, 5, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    ASSERT_TRUE(picture.save(folder.filePath("plan.jpg"), "BMP"));
    EXPECT_EQ(LoadPictureFromFile(folder.filePath("plan.jpg")), picture);
    EXPECT_FALSE(LoadPictureFromFile(folder.filePath("absent.bmp")));
}

TEST(Picture, ASmallFileThatClaimsAHugeSizeIsRefused)
{
    QImage picture(8, 8, QImage::Format_Grayscale8);
    picture.fill(Qt::gray);
    QBuffer jpeg;
    ASSERT_TRUE(picture.save(&jpeg, "JPEG"));
    // The frame header: its marker, length and precision, and then the height and the width, here 16384 each.
    QByteArray bytes = jpeg.data();
    bytes.replace(bytes.indexOf("\xFF\xC0") + 5, 4, QByteArray::fromHex("40004000"));

    const QTemporaryDir folder;
    ASSERT_TRUE(platform::ReplaceFile(folder.filePath("plan"), bytes));
    EXPECT_FALSE(LoadPictureFromFile(folder.filePath("plan")));
}

TEST(Picture, AHugeSizeIsFoundBehindAnIconAndInABitmapThatBeginsAtTheTop)
{
    constexpr qint32 kSide = 13000;
    QImage picture(kSide, kSide, QImage::Format_Mono);
    picture.fill(0);
    QBuffer png, bitmap;
    ASSERT_TRUE(picture.save(&png, "PNG") && picture.save(&bitmap, "BMP"));

    // A header with one entry of 8 x 8 pixels, and the size and place of its picture.
    QByteArray icon = QByteArray::fromHex("00000100010008080000010020000000000016000000");
    qToLittleEndian(qint32(png.size()), icon.data() + 14);
    constexpr int kBitmapHeight = 22;
    QByteArray topDown = bitmap.data();
    qToLittleEndian(-kSide, topDown.data() + kBitmapHeight);

    const QTemporaryDir folder;
    for (const QByteArray& file : {icon + png.data(), topDown}) {
        ASSERT_TRUE(platform::ReplaceFile(folder.filePath("plan"), file));
        EXPECT_FALSE(LoadPictureFromFile(folder.filePath("plan")));
    }
}

} // namespace
