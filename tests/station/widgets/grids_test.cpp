#include "platform/storage/settings_store.h"
#include "station/widgets/grids/grid_edit.h"
#include "station/widgets/grids/item_view.h"
#include "station/widgets/look.h"
#include "station/widgets/window_layout.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QHeaderView>
#include <QScreen>
#include <QScrollBar>
#include <QtTest/qtestmouse.h>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class CountingModel : public QtLikeQAbstractItemModel {
public:
    explicit CountingModel(int rows) : m_rows(rows) {}

    int rowCount(const QModelIndex& = {}) const override { return m_rows; }
    int columnCount(const QModelIndex& = {}) const override { return 3; }

    QVariant data(const QModelIndex& index, int role) const override
    {
        askedRows.insert(index.row());
        if (role == Qt::BackgroundRole && index.row() % 4 == 0 && index.column() == 1)
            return QColor(Qt::red);
        return role == Qt::DisplayRole ? QString("Тревога в строке %1").arg(index.row()) : QVariant();
    }

    void setupColumns() override
    {
        for (int column = 0; column < 3; ++column) {
            view()->setColumnWidth(column, 120 + 100 * column);
            view()->setHeaderCaption(column, QString("Колонка %1").arg(column));
        }
    }

    void itemActivated(const QModelIndex& index, ActivationReason reason) override
    {
        activations.emplace_back(int(reason), index.row());
    }

    void Prepend(int rows)
    {
        beginInsertRows({}, 0, rows - 1);
        m_rows += rows;
        endInsertRows();
    }

    mutable std::set<int> askedRows;
    std::vector<std::pair<int, int>> activations;

private:
    int m_rows;
};

class ItemView : public testing::Test {
protected:
    void Open(int rows)
    {
        model = new CountingModel(rows);
        view.setModel(model);
        view.resize(600, 300);
        ShowWindow(view);
    }

    int FirstRowShown() const { return view.rowAt(1); }

    bool CornerIsRed() const
    {
        const QImage corner = Find(view, "topCorner").grab().toImage();
        return corner.pixelColor(corner.width() / 2, corner.height() * 2 / 3) == Qt::red;
    }

    QtLikeQAbstractItemView view;
    CountingModel* model = nullptr;
};

TEST_F(ItemView, AsksOnlyForVisibleRowsAndReturnsToTheTopByItsCorner)
{
    Open(500'000);
    EXPECT_FALSE(CornerIsRed());
    view.setTopRow(250'000);
    view.setCurrentCell(250'002, 2);
    model->askedRows.clear();
    SaveScreenshot(view, "widgets-view");
    EXPECT_EQ(*model->askedRows.begin(), 250'000);
    EXPECT_LE(int(model->askedRows.size()), view.visibleRowCount());
    EXPECT_TRUE(CornerIsRed());

    QTest::mouseClick(&Find(view, "topCorner"), Qt::LeftButton);
    EXPECT_EQ(FirstRowShown(), 0);
    EXPECT_EQ(model->activations.back().first, int(ActivationReason::TopCorner));
}

TEST_F(ItemView, AnyRowCanBeTheTopOneAlsoAfterResizingAndInserting)
{
    Open(3);
    view.verticalScrollBar()->triggerAction(QAbstractSlider::SliderPageStepAdd);
    EXPECT_EQ(FirstRowShown(), 2);
    view.resize(500, 400);
    QCoreApplication::processEvents();
    EXPECT_EQ(FirstRowShown(), 2);

    model->Prepend(100);
    view.setTopRow(view.topRow() + 100);
    QCoreApplication::processEvents();
    EXPECT_EQ(FirstRowShown(), 102);
    EXPECT_EQ(view.verticalScrollBar()->value(), 102);
}

TEST_F(ItemView, ReportsPressesKeysAndWheel)
{
    using std::pair;
    Open(100);
    DoubleClickCell(view, 2, 1);
    ClickCell(view, 2, 1, Qt::RightButton);
    ClickCell(view, 3, 0, Qt::MiddleButton);
    PressKey(view, Qt::Key_Left);
    PressKey(view, Qt::Key_Down);
    EXPECT_THAT(model->activations,
                ElementsAre(pair(9, 2), pair(3, 2), pair(1, 2), pair(6, 2), pair(9, 3), pair(7, 3), pair(9, 4)));
    EXPECT_EQ(FirstRowShown(), 1);

    TurnWheel(view, -3);
    EXPECT_EQ(FirstRowShown(), 0);
    TurnWheel(view, 1, Qt::ControlModifier);
    EXPECT_EQ(FirstRowShown(), view.visibleRowCount());
    for (const int piece : {-90, 30, 30, 30, 30}) {
        QWheelEvent touchpad({1, 1}, {}, {}, {0, piece}, {}, {}, Qt::ScrollUpdate, false);
        QApplication::sendEvent(view.viewport(), &touchpad);
    }
    EXPECT_EQ(FirstRowShown(), view.visibleRowCount() - 1);

    view.setCurrentRow(100);
    EXPECT_FALSE(view.currentIndex().isValid());
}

TEST_F(ItemView, HeaderCollapsesAndFitsColumnsAndTheLinkedViewFollows)
{
    Open(50);
    QtLikeQAbstractItemView follower;
    follower.setModel(new CountingModel(0));
    view.linkView(&follower);
    ShowWindow(follower);

    QTest::mouseDClick(view.horizontalHeader()->viewport(), Qt::LeftButton, {}, {60, 5});
    EXPECT_EQ(follower.columnWidth(0), 12);
    emit view.horizontalHeader()->sectionHandleDoubleClicked(0);
    const int widest = QFontMetrics(view.logFont()).horizontalAdvance("Тревога в строке 10");
    EXPECT_NEAR(follower.columnWidth(0), widest + 6, 2);

    view.horizontalScrollBar()->setValue(70);
    QCoreApplication::processEvents();
    EXPECT_EQ(view.columnViewportPosition(0), -70);
    EXPECT_EQ(follower.columnViewportPosition(0), -70);
}

TEST(GridEdit, RefusesBadShapesAndIgnoresCellsOutside)
{
    CGridEditVyx grid;
    const std::vector<GridColumn> columns{{"Номер", 80}, {"Имя", 3}};
    EXPECT_FALSE(grid.Init(0, columns));
    EXPECT_FALSE(grid.Init(10'000'001, columns));
    EXPECT_FALSE(grid.Init(1, std::vector<GridColumn>(101)));
    EXPECT_FALSE(grid.Init(3, columns, 4));
    ASSERT_TRUE(grid.Init(3, columns, 5));
    EXPECT_FALSE(grid.Init(3, columns));
    EXPECT_EQ(grid.columnWidth(1), 12);

    grid.SetRowTexts(0, {"17 шт", "Иванов", "лишнее"});
    grid.SetCellInt(1, 0, -5);
    grid.SetCellBkColor(1, 0, 0x0000FF);
    grid.SetCellBkColor(3, 0, 0x00FF00);
    EXPECT_EQ(grid.GetCellInt(0, 0), 17);
    EXPECT_EQ(grid.GetCellText(0, 2), "");
    EXPECT_THAT(RowTexts(grid, 0), ElementsAre("17 шт", "Иванов"));
    EXPECT_EQ(grid.GetCellText(1, 0), "-5");
    EXPECT_EQ(grid.model()->index(1, 0).data(Qt::BackgroundRole), QColor(Qt::red));

    grid.ClearRows(1, 99);
    EXPECT_EQ(grid.GetCellText(0, 1) + grid.GetCellText(1, 0), "Иванов");
    grid.Clear();
    EXPECT_TRUE(grid.Init(1, {{"Зона"}}));
}

TEST(GridEdit, ReportsClicksAndKeepsItsPlaceWhenRefilled)
{
    const std::unique_ptr<CGridEditVyx> grid(MakeGrid("teams", {{"Номер", 80}, {"Название", 200}}));
    grid->ResetRows(256);
    ShowWindow(*grid);
    std::vector<GridEvent> events;
    QObject::connect(grid.get(), &CGridEditVyx::Notified, [&](GridEvent event) { events.push_back(event); });
    DoubleClickCell(*grid, 4, 1);
    PressKey(*grid, Qt::Key_Down);
    EXPECT_THAT(events, ElementsAre(GridEvent::LeftPress, GridEvent::CellPressed, GridEvent::LeftDoubleClick,
                                    GridEvent::KeyPressed, GridEvent::KeyReleased));

    TurnWheel(*grid, 2);
    grid->setColumnWidth(0, 55);
    grid->ResetRows(256);
    QCoreApplication::processEvents();
    EXPECT_EQ(grid->rowAt(1), 2);
    EXPECT_EQ(grid->GetCurRow(), 4);
    EXPECT_EQ(grid->columnWidth(0), 55);

    grid->ShowRow(200);
    EXPECT_TRUE(grid->viewport()->rect().contains(grid->visualRect(grid->model()->index(200, 0))));
}

TEST(GridEdit, ReportsScrollingCornersAndTheOtherButtons)
{
    const std::unique_ptr<CGridEditVyx> grid(MakeGrid("teams", {{"Номер", 80}, {"Название", 200}}));
    grid->ResetRows(256);
    grid->SetScrollableRows(7);
    ShowWindow(*grid);
    std::vector<GridEvent> events;
    QObject::connect(grid.get(), &CGridEditVyx::Notified, [&](GridEvent event) { events.push_back(event); });

    const std::tuple<QScrollBar::SliderAction, GridEvent, int> steps[] = {
        {QScrollBar::SliderPageStepAdd, GridEvent::PageDown, 5},
        {QScrollBar::SliderSingleStepAdd, GridEvent::LineDown, 6},
        {QScrollBar::SliderSingleStepAdd, GridEvent::LineDown, 6},
        {QScrollBar::SliderSingleStepSub, GridEvent::LineUp, 5},
        {QScrollBar::SliderPageStepSub, GridEvent::PageUp, 0},
    };
    for (const auto& [action, event, topRow] : steps) {
        grid->verticalScrollBar()->triggerAction(action);
        EXPECT_THAT(std::exchange(events, {}), ElementsAre(event));
        EXPECT_EQ(grid->topRow(), topRow);
    }
    EXPECT_FALSE(grid->ScrollRows(-1));

    ClickCell(*grid, 2, 1, Qt::MiddleButton);
    QTest::mouseClick(&Find(*grid, "topCorner"), Qt::LeftButton);
    grid->setColumnWidth(0, 55);
    grid->horizontalScrollBar()->triggerAction(QScrollBar::SliderPageStepAdd);
    EXPECT_THAT(events, ElementsAre(GridEvent::MiddlePress, GridEvent::CellPressed, GridEvent::CornerClick,
                                    GridEvent::ColumnResized, GridEvent::ScrolledSideways));

    ModalScript script;
    QTest::mouseClick(&Find(*grid, "bottomCorner"), Qt::RightButton);
    grid->SetSettingsMenu(true);
    script.Menu("Настройки");
    QTest::mouseClick(&Find(*grid, "bottomCorner"), Qt::RightButton);
}

TEST(GridEdit, ItsOwnerChoosesMarginsFramesAndMarks)
{
    const std::unique_ptr<CGridEditVyx> grid(MakeGrid("teams", {{"Номер", 80}, {"Название", 200}}));
    grid->ResetRows(20);
    grid->SetCellBkColor(1, 1, RgbValue(255, 255, 0));
    ShowWindow(*grid);
    const int headerHeight = grid->horizontalHeader()->height();
    grid->SetHeaderFont(SansFont(24));
    EXPECT_GT(grid->horizontalHeader()->height(), headerHeight);
    grid->SetMargins(10, 99, 5);
    grid->SetMargins(-1, -1, 25);
    EXPECT_EQ(grid->viewport()->size(), grid->contentsRect().size() - QSize(25, 10 + 30));

    const auto shows = [&](const QColor& color) {
        const QImage picture = grid->grab().toImage().convertToFormat(QImage::Format_RGB32);
        const auto* pixels = reinterpret_cast<const QRgb*>(picture.constBits());
        return std::count(pixels, pixels + picture.width() * picture.height(), color.rgb()) > 10;
    };
    grid->setTopRow(1);
    ClickCell(*grid, 2, 0);
    grid->SetCurRow(5);
    QCoreApplication::processEvents();
    EXPECT_TRUE(shows(Qt::yellow) && shows(Qt::red) && !shows({0, 200, 0}));
    grid->SetCellsHidden(true);
    grid->SetScrolledMark(false);
    grid->SetHoverFrame(true);
    EXPECT_TRUE(!shows(Qt::yellow) && !shows(Qt::red) && shows({0, 200, 0}));
    EXPECT_EQ(grid->GetMarkRow(), 2);
}

TEST(WindowLayout, AWindowFromALargerScreenComesBackWithinThisOne)
{
    QWidget large;
    large.setGeometry(100, 100, 3000, 2000);
    SaveWindowPlacement("Large", large);
    QWidget window;
    ASSERT_TRUE(RestoreWindowPlacement("Large", window));
    EXPECT_TRUE(window.screen()->availableGeometry().contains(window.geometry().adjusted(0, -24, 0, 0)));
}

TEST(WindowLayout, GridWidthsComeBackOnlyForTheSameColumns)
{
    CGridEditVyx saved, same, narrower;
    saved.Init(1, {{"a", 30}, {"b", 40}});
    same.Init(1, {{"a", 90}, {"b", 90}});
    narrower.Init(1, {{"a", 90}});
    saved.setRowHeight(31);
    saved.setLogFont(SerifFont(27));
    EXPECT_FALSE(RestoreGridLayout(R"(Loader\Grid)", same));
    SaveGridLayout(R"(Loader\Grid)", saved);

    EXPECT_TRUE(RestoreGridLayout(R"(Loader\Grid)", same));
    EXPECT_EQ(same.columnWidth(1), 40);
    EXPECT_FALSE(RestoreGridLayout(R"(Loader\Grid)", narrower));
    EXPECT_EQ(narrower.columnWidth(0), 90);
    EXPECT_EQ(narrower.rowHeight(), 31);
    EXPECT_EQ(narrower.logFont().pixelSize(), 27);
}

TEST(WindowLayout, PlacementComesBackInsideTheScreen)
{
    EXPECT_EQ(FitIntoScreen({1500, 100, 400, 300}, {1280, 1024}), QRect(879, 100, 400, 300));
    EXPECT_EQ(FitIntoScreen({-50, 900, 300, 2000}, {1280, 1024}), QRect(0, 0, 300, 2000));

    QWidget saved, restored;
    saved.setGeometry(-50, 60, 300, 200);
    SaveWindowPlacement(R"(Lamps\WPM)", saved);
    EXPECT_TRUE(RestoreWindowPlacement(R"(Lamps\WPM)", restored));
    EXPECT_EQ(restored.geometry(), QRect(0, 60, 300, 200));

    platform::s_RegistryKey(R"(SOFTWARE\_Zorvan2_Settings\Lamps\WPM)").WriteBinary("wpm", QByteArray(40, 1));
    EXPECT_FALSE(RestoreWindowPlacement(R"(Lamps\WPM)", restored));
}

TEST(WindowLayout, NoWindowComesBackWithItsTitleBarAboveTheScreen)
{
    QWidget window;
    SaveWindowPlacement(R"(Loader\WPM)", window);
    EXPECT_FALSE(RestoreWindowPlacement(R"(Loader\WPM)", window)) << "It was never shown, so it has no place";

    window.setGeometry(0, -300, 300, 200);
    SaveWindowPlacement(R"(Loader\WPM)", window);
    EXPECT_TRUE(RestoreWindowPlacement(R"(Loader\WPM)", window));
    EXPECT_GE(window.geometry().top(), 20);
}

} // namespace
