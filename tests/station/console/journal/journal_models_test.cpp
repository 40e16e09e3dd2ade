#include "station/console/journal/journal_cells.h"
#include "station/console/journal/journal_models.h"
#include "tests/support/events/processing_station.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QLabel>
#include <QMouseEvent>
#include <QTest>

#include <set>

namespace {

constexpr s_ObjAddr kShop{1, 1};
constexpr s_ObjAddr kBank{2, 1};

class JournalGridTest : public EventsTest {
protected:
    JournalGridTest()
    {
        AddObject(kShop);
        AddObject(kBank);
        grid.setModel(&model);
        model.FitColumns();
        grid.resize(1280, 300);
        ShowWindow(grid);
    }

    void AddRows(int count)
    {
        std::vector<CJournalElement> rows;
        for (int index = 0; index < count; ++index, ++m_nextId)
            rows.push_back({.id = m_nextId, .address = m_nextId % 2 ? kShop : kBank, .code = kMessArmed, .kind = 'N'});
        journal.Rows().AddItems(std::move(rows));
    }

    /// Until an operator has seen that the rows have moved.
    void LetRowsSettle() { clock.Advance(1s); }

    void PointAt(const QPoint& point)
    {
        QMouseEvent move(QEvent::MouseMove, point, grid.viewport()->mapToGlobal(point), Qt::NoButton, {}, {});
        QCoreApplication::sendEvent(grid.viewport(), &move);
    }

    void ReceiveAndLoad(s_ObjAddr address)
    {
        Receive(address, kMessZoneAlarm, ++m_lastZone);
        journal.safe_LoadNewWatcherMessagesFromBase();
    }

    qint64 IdAt(int row) const { return model.index(row, kJournalId).data().toLongLong(); }
    QColor Background(int row, int column) const
    {
        return model.index(row, column).data(Qt::BackgroundRole).value<QColor>();
    }

    QtLikeQAbstractItemView grid;
    CWatcherGridModel& model = *new CWatcherGridModel(processor, &grid);

private:
    qint64 m_nextId = 1;
    quint8 m_lastZone = 0;
};

TEST_F(JournalGridTest, OnlyAPressOnTheObjectByAnOperatorWithTheRightAcknowledges)
{
    Receive(kBank, kMessArmed, {}, 2);
    Receive({77, 1}, kMessMainsLost);
    processor.ProMes_MakeOperatorEvent(kOperPatrol, kBank);
    Receive(kBank, kMessFire2, 3);
    ReceiveAndLoad(kShop);
    LetRowsSettle();
    s_ObjAddr selected;
    QObject::connect(&model, &JournalGridModel::ObjectSelected, [&](s_ObjAddr address) { selected = address; });

    ClickCell(grid, 0, kJournalMessage);
    EXPECT_EQ(selected, kShop);
    state.m_curOperator.rights &= ~J_quiting;
    ClickCell(grid, 0, kJournalObject);
    EXPECT_EQ(Background(0, kJournalLevel), Qt::red);
    EXPECT_EQ(ui.NoticeTexts(), QStringList{"У оператора нет прав для этой операции"});

    state.m_curOperator.rights |= J_quiting;
    ClickCell(grid, 0, kJournalObject);
    EXPECT_FALSE(Background(0, kJournalLevel).isValid());
    EXPECT_EQ(RowTexts(grid, 0)[kJournalOperator], "7");
    EXPECT_EQ(StoredRows().back().quitReason, kQuitByOperator);
    SaveScreenshot(grid, "lamps-journal");
}

TEST_F(JournalGridTest, TheOtherButtonsOnAnObjectAskForItsWindowsAndAcknowledgeNothing)
{
    ReceiveAndLoad(kShop);
    LetRowsSettle();
    QStringList asked;
    QObject::connect(&model, &CWatcherGridModel::SchemeRequested, [&] { asked << "scheme"; });
    QObject::connect(&model, &CWatcherGridModel::SearchRequested, [&] { asked << "search"; });
    QObject::connect(&model, &CWatcherGridModel::LoaderRequested, [&] { asked << "loader"; });
    const QPoint point = grid.visualRect(model.index(0, kJournalObject)).center();

    QTest::mouseDClick(grid.viewport(), Qt::RightButton, {}, point);
    ClickCell(grid, 0, kJournalMessage, Qt::MiddleButton);
    ClickCell(grid, 0, kJournalObject, Qt::MiddleButton);
    QMouseEvent both(QEvent::MouseButtonPress, point, grid.viewport()->mapToGlobal(point), Qt::LeftButton,
                     Qt::LeftButton | Qt::RightButton, {});
    QCoreApplication::sendEvent(grid.viewport(), &both);

    EXPECT_EQ(asked, (QStringList{"scheme", "search", "loader"}));
    EXPECT_TRUE(StoredRows().back().QuitReasonIs4());
}

TEST_F(JournalGridTest, RowsStandStillUnderAMovingMouseAndNewOnesAreCountedMeanwhile)
{
    ReceiveAndLoad(kShop);
    LetRowsSettle();
    const QPoint shop = grid.visualRect(model.index(0, kJournalObject)).center();
    const QLabel& waiting = Find<QLabel>(grid, "waitingRows");

    PointAt(shop);
    ReceiveAndLoad(kBank);
    ReceiveAndLoad(kBank);
    EXPECT_EQ(waiting.text(), "Новых сообщений: 2");
    EXPECT_TRUE(waiting.isVisible());
    SaveScreenshot(grid, "journal-held");
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, shop);
    EXPECT_FALSE(journal.Rows().HasUnquitedOfObject(kShop));
    EXPECT_TRUE(journal.Rows().HasUnquitedOfObject(kBank));

    clock.Advance(3s);
    EXPECT_EQ(grid.topRow(), 0);
    EXPECT_FALSE(waiting.isVisible());

    // A trembling mouse delays new rows, but hides none for good.
    PointAt(shop);
    ReceiveAndLoad(kShop);
    for (int second = 0; second < 10; ++second) {
        EXPECT_EQ(grid.topRow(), 1) << second;
        clock.Advance(1s);
        PointAt(shop);
    }
    EXPECT_EQ(grid.topRow(), 0);
}

TEST_F(JournalGridTest, AFullPageOfWaitingRowsComesInBeforeAnyGoesPastUnseen)
{
    const int page = grid.viewport()->height() / grid.rowHeight();
    AddRows(2 * page);
    PointAt({50, 50});
    AddRows(page - 1);
    EXPECT_EQ(grid.topRow(), page - 1);
    clock.Advance(2s);
    AddRows(1);
    EXPECT_EQ(grid.topRow(), 0);

    // What does not fit the page waits on, above those that came before it.
    AddRows(page - 1);
    AddRows(3);
    EXPECT_EQ(grid.topRow(), 3);
    AddRows(1);
    EXPECT_EQ(grid.topRow(), 4) << "the rows do not stand still again";
    clock.Advance(2s);
    EXPECT_EQ(grid.topRow(), 4) << "nobody has had time to read the page";
    clock.Advance(1s);
    EXPECT_EQ(grid.topRow(), 0);
}

TEST_F(JournalGridTest, APressOnARowThatHasJustSlidUnderTheMouseIsNotTaken)
{
    ReceiveAndLoad(kShop);
    LetRowsSettle();
    ReceiveAndLoad(kBank);
    int menus = 0;
    QObject::connect(&model, &JournalGridModel::ObjectMenuRequested, [&] { ++menus; });

    for (const auto button : {Qt::RightButton, Qt::LeftButton})
        ClickCell(grid, 0, kJournalObject, button);
    EXPECT_EQ(menus, 0);
    EXPECT_TRUE(journal.Rows().HasUnquitedOfObject(kBank));
    const QLabel& mark = Find<QLabel>(grid, "waitingRows");
    EXPECT_TRUE(mark.isVisible());
    EXPECT_EQ(mark.text(), "Строки сдвинулись, щёлкните ещё раз");
    SaveScreenshot(grid, "journal-refused-press");

    // The press has stopped the rows, so the next one goes where it is aimed.
    LetRowsSettle();
    ReceiveAndLoad(kShop);
    ClickCell(grid, grid.topRow(), kJournalObject);
    EXPECT_FALSE(journal.Rows().HasUnquitedOfObject(kBank));
    EXPECT_EQ(mark.text(), "Новых сообщений: 1");
}

TEST_F(JournalGridTest, AWaitingRowsLevelIsLegibleAndTheAcknowledgementNeedsNoScrolling)
{
    constexpr int kJournalPaneAt1280 = 970;
    EXPECT_LE(grid.columnViewportPosition(kJournalQuitTime + 1), kJournalPaneAt1280);

    journal.Rows().AddItems(
        {{.id = 1, .kind = 'N', .quitReason = kQuitAwaited, .levelLetter = 'G', .levelDigit = '7'}});
    const QImage cell = grid.viewport()->grab(grid.visualRect(model.index(0, kJournalLevel))).toImage();
    std::set<QRgb> colors;
    for (int x = 0; x < cell.width(); ++x)
        colors.insert(cell.pixel(x, cell.height() / 2));
    EXPECT_THAT(colors, testing::IsSupersetOf({qRgb(255, 0, 0), qRgb(255, 255, 255)}));
}

TEST_F(JournalGridTest, AnotherWorkstationsAcknowledgementShowsAfterTheFiltersWereSwitched)
{
    Receive(kShop, kMessZoneAlarm, 1);
    journal.safe_LoadNewWatcherMessagesFromBase();
    journal.Rows().SetFilterObject(kBank, true);
    journal.SetGroupFilter(false);
    EXPECT_EQ(model.rowCount(), 0);
    journal.Rows().SetFilterObject(kBank, false);

    ProcessingStation client(*this, 2);
    client.journal.safe_LoadNewWatcherMessagesFromBase();
    client.processor.Acknowledge(*client.journal.Rows().ItemAtRow(0));
    journal.safe_LoadNewWatcherMessagesFromBase();
    EXPECT_FALSE(RowTexts(grid, 0)[kJournalQuitTime].isEmpty());
    EXPECT_FALSE(data.LampCodeOf(kShop) & kLampNotAcknowledged);
}

TEST_F(JournalGridTest, AScrolledViewKeepsItsRowsWhileAFullJournalTakesNewOnes)
{
    journal.Rows().SetMaxCount(500'000);
    AddRows(500'000);
    AddRows(1);
    EXPECT_EQ(IdAt(grid.topRow()), 500'001);

    grid.setTopRow(250'000);
    grid.setCurrentRow(250'002);
    const qint64 top = IdAt(grid.topRow());
    AddRows(30);
    EXPECT_EQ(model.rowCount(), 500'000);
    EXPECT_EQ(IdAt(grid.topRow()), top);
    EXPECT_EQ(IdAt(grid.currentIndex().row()), top - 2);
}

TEST_F(JournalGridTest, ADoubleClickFiltersByTheObjectAndComesBackToTheOldPlace)
{
    AddRows(100);
    LetRowsSettle();
    grid.setTopRow(70);
    DoubleClickCell(grid, 71, kJournalMessage);
    EXPECT_EQ(model.rowCount(), 100);

    DoubleClickCell(grid, 71, kJournalObject);
    EXPECT_EQ(model.rowCount(), 50);
    EXPECT_EQ(IdAt(grid.topRow()), 99);
    EXPECT_EQ(Background(0, kJournalTime), QColor(250, 220, 123));

    grid.setTopRow(20);
    journal.Rows().SetFilterObject(kBank, true);
    EXPECT_EQ(IdAt(grid.topRow()), 100);

    LetRowsSettle();
    DoubleClickCell(grid, 0, kJournalObject);
    EXPECT_EQ(grid.topRow(), 70);
}

TEST_F(JournalGridTest, TheDescriptionFollowsADoubleClickThatEndsOnTheNextRow)
{
    AddRows(2);
    LetRowsSettle();
    s_ObjAddr selected;
    QObject::connect(&model, &JournalGridModel::ObjectSelected, [&](s_ObjAddr address) { selected = address; });
    ClickCell(grid, 0, kJournalObject);
    ASSERT_EQ(selected, kBank);
    const QPoint nextRow = grid.visualRect(model.index(1, kJournalObject)).center();
    QMouseEvent secondPress(QEvent::MouseButtonDblClick, nextRow, grid.viewport()->mapToGlobal(nextRow), Qt::LeftButton,
                            Qt::LeftButton, {});
    QCoreApplication::sendEvent(grid.viewport(), &secondPress);
    EXPECT_TRUE(journal.Rows().ShowsOnly(kShop));
    EXPECT_EQ(selected, kShop);
}

TEST_F(JournalGridTest, TheCursorGoesToANewAlarmWhenTheSettingAsksForIt)
{
    state.m_settings.m_bAutoSetWatcherCursorOnTop_byNewMess = true;
    for (int count = 0; count < 30; ++count)
        processor.ProMes_MakeOperatorEvent(kOperPatrol, kBank);
    journal.safe_LoadNewWatcherMessagesFromBase();
    grid.setTopRow(20);
    grid.setCurrentRow(20);

    Receive(kShop, kMessZoneAlarm, 1);
    processor.ProMes_MakeOperatorEvent(kOperPatrol, kBank);
    journal.safe_LoadNewWatcherMessagesFromBase();
    EXPECT_EQ(grid.currentIndex(), model.index(1, kJournalMessage));
    EXPECT_EQ(grid.topRow(), 0) << "what followed the alarm is hidden";

    PointAt({50, 50});
    ReceiveAndLoad(kBank);
    EXPECT_EQ(grid.currentIndex(), model.index(2, kJournalMessage));
    clock.Advance(3s);
    EXPECT_EQ(grid.currentIndex(), model.index(0, kJournalMessage));
}

TEST_F(JournalGridTest, TheBottomTableFiltersTheMainJournalAndAsksForTheMenu)
{
    QtLikeQAbstractItemView bottom;
    auto& bottomModel = *new CWatcherBottomModel(processor, &bottom);
    bottom.setModel(&bottomModel);
    ShowWindow(bottom);
    Receive(kShop, kMessZoneAlarm, 1);
    Receive(kBank, kMessZoneAlarm, 1);
    ASSERT_EQ(bottomModel.rowCount(), 2);
    EXPECT_EQ(RowTexts(bottom, 0)[kJournalId], "");
    LetRowsSettle();

    DoubleClickCell(bottom, 0, kJournalTime);
    DoubleClickCell(bottom, 1, kJournalTime);
    EXPECT_EQ(journal.Rows().Filter(), (s_GridObjectFilter{kShop, true, true}));
    DoubleClickCell(bottom, 1, kJournalTime);
    EXPECT_EQ(model.rowCount(), 2);

    s_ObjAddr menuOf;
    QObject::connect(&bottomModel, &JournalGridModel::ObjectMenuRequested,
                     [&](s_ObjAddr address) { menuOf = address; });
    ClickCell(bottom, 0, kJournalTime, Qt::RightButton);
    EXPECT_EQ(menuOf, kBank);
}

TEST_F(JournalGridTest, CellsDependOnTheKindOfRow)
{
    data.m_Objects.m_a_ConditionsNP_GetRawPtr(kBank)->CHANCTRL_ON = kImportantObject;
    const QDateTime noon({2024, 5, 6}, {12, 0, 1});
    const CJournalElement device{
        .kind = 'N', .channelPri = 17, .channelPer = 2, .realNumber = 300, .regionGroup = 70000};
    const std::tuple<CJournalElement, JournalColumn, QString, QColor> cases[] = {
        {device, kJournalRealNumber, "300", {}},
        {device, kJournalRegionGroup, "70000", {}},
        {device, kJournalPrimaryChannel, "S2", {128, 255, 128}},
        {device, kJournalTransmitChannel, "G2", {128, 255, 128}},
        {{.address = {9, 2}, .kind = 'N'}, kJournalObject, "9 / 2", {200, 200, 200}},
        {{.code = kSysTestLost, .kind = 'A', .channelPri = 17}, kJournalPrimaryChannel, "", {}},
        {{.code = kSysLinkRestored, .kind = 'A', .levelLetter = 'g', .levelDigit = 'C'}, kJournalLevel, "G12", {}},
        {{.quitTime = noon, .kind = 'N', .quitReason = kQuitAutomatic}, kJournalQuitTime, "", {}},
        {{.quitTime = noon, .kind = 'N', .quitReason = kQuitForced}, kJournalQuitTime, "12:00:01 (прин)", {}},
        {{.quitTime = noon, .address = kBank, .code = kSysTestLost, .kind = 'A', .quitReason = kQuitByOperator},
         kJournalQuitTime,
         "12:00:01",
         Qt::red},
        {{.kind = 'X'}, kJournalMessage, "Ошибка. Обратитесь к разработчику", Qt::black},
        {{.time = noon, .kind = 'X'}, kJournalDate, "", {}},
    };
    for (const auto& [row, column, text, background] : cases) {
        const JournalCell cell = MakeJournalCell(data, state.m_settings, row, column, false);
        EXPECT_EQ(cell.text, text) << column;
        EXPECT_EQ(cell.background, background) << column;
    }
}

} // namespace
