#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/console/frame/indicator_panes.h"
#include "station/console/view/object_pane.h"
#include "station/network/companion/message_service.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/widgets/controls/splitter_bar.h"
#include "tests/station/console/view/console_test.h"
#include "tests/support/test_clock.h"

#include <QAbstractButton>
#include <QContextMenuEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTest>
#include <QTextEdit>

using testing::ElementsAre;

namespace {

constexpr s_ObjAddr kShop{12, 1};
constexpr auto kExitQuestion = "Вы действительно хотите выйти из программы?";

ObjectConfig Shop(const QString& description = "*1!Сейф в кабинете\r\nДиректор: 8-900-000-00-00")
{
    ObjectConfig shop;
    shop.NAME = "Магазин \"Ромашка\"";
    shop.ADDRESS = "Невинномысск,Красногвардейская,дом146,квартира162";
    shop.DESCRIBE_ = description;
    return shop;
}

int ColumnOf(const QtLikeQAbstractItemView& grid, const QString& caption)
{
    for (int column = 0; column < grid.model()->columnCount(); ++column) {
        if (grid.headerCaption(column).trimmed() == caption)
            return column;
    }
    throw std::runtime_error("no such column");
}

void PressHotKey(QWidget& window, Qt::Key key, Qt::KeyboardModifiers modifiers = {})
{
    QTest::keyClick(window.windowHandle(), key, modifiers);
}

TEST(MainWindow, AnAlarmIsShownSoundsAndIsAcknowledgedByAClickOnItsObject)
{
    TestClock clock(TestClock::Mode::Running);
    OpenConsole console;
    RunningStation& station = console.station;
    EXPECT_EQ(console.frame.windowTitle(), "Zorvan3+ - Watcher - отключено");
    EXPECT_FALSE(console.Button("changeOperator").isEnabled());
    console.Start();
    EXPECT_EQ(console.frame.windowTitle(), "Zorvan3+ - Watcher - Сервер");
    EXPECT_TRUE(console.view.Lamps().isVisible());

    station.AddObject(kShop, Shop());
    FakeReceiver receiver(station.state.m_settings.m_25server_TCP_port);
    receiver.Send(TestAlarm(kShop));
    ASSERT_TRUE(WaitFor([&] { return station.journal.Rows().UnquitedCount() == 1; }));
    EXPECT_EQ(console.view.Loader().Lines().Count(), 1);
    EXPECT_TRUE(WaitFor([&] { return station.sounds.Commands().contains("play alarm.wav"); }));

    clock.Advance(1s); // The operator sees that the rows have moved.
    const int objectColumn = ColumnOf(console.grid, "Объект");
    ClickCell(console.grid, 0, objectColumn + 1);
    EXPECT_EQ(station.journal.Rows().UnquitedCount(), 1);
    EXPECT_EQ(console.view.SelectedObject(), kShop);
    EXPECT_EQ(console.view.Lamps().SelectedObject(), kShop);
    EXPECT_EQ(TextOf(console.frame, "objectName"), Shop().NAME);
    EXPECT_EQ(TextOf(console.frame, "objectAddress"), "Невинномысск, Красногвардейская, дом146, квартира162");
    const auto heightOf = [&](const char* heading) { return Find<QLabel>(console.frame, heading).height(); };
    EXPECT_TRUE(WaitFor([&] { return heightOf("objectAddress") > heightOf("objectName"); })) << "its end is cut off";
    SaveScreenshot(console.frame, "console-main");

    ClickCell(console.grid, 0, objectColumn);
    EXPECT_EQ(station.journal.Rows().UnquitedCount(), 0);
    EXPECT_EQ(station.db.QueryInt("select QUIT_REASON from MESS_LOG where NOMER=?", {kShop.NOMER}), 1);

    int repaints = 0;
    const QAbstractItemModel* lowerTable = console.view.Panes().BottomGrid().model();
    QObject::connect(lowerTable, &QAbstractItemModel::dataChanged, &console.frame, [&] { ++repaints; });
    ASSERT_TRUE(station.runtime.Refresh().ReloadNow());
    EXPECT_EQ(repaints, 1) << "its cells were empty while the data were read";

    ObjectConfig corrected = Shop();
    corrected.ADDRESS = "Мира, 5";
    station.AddObject(kShop, corrected);
    EXPECT_EQ(TextOf(console.frame, "objectAddress"), "Мира, 5") << "the team would go to the old address";

    console.view.SelectObject({13, 1});
    EXPECT_TRUE(console.view.SelectedObject().IsNull());
    EXPECT_EQ(TextOf(console.frame, "objectName"), "");
    EXPECT_EQ(Find<QTextEdit>(console.frame, "objectDescription").toPlainText(), "Объект не зарегистрирован в базе");
}

TEST(MainWindow, ClosingAsksOnceAndNoLeavesEverythingRunning)
{
    OpenConsole console;
    console.Start();
    ModalScript script;
    script.Dialog([&](QWidget& question) {
        EXPECT_FALSE(console.view.Lamps().isVisible());
        console.frame.close();
        static_cast<QMessageBox&>(question).button(QMessageBox::No)->click();
    });
    console.frame.close();
    EXPECT_EQ(console.exits, 0);
    EXPECT_TRUE(console.frame.isVisible() && console.view.Lamps().isVisible());
    EXPECT_TRUE(console.station.processor.AcceptsDeviceMessages());

    // A busy Loader is shown in place of the question.
    console.view.Loader().setEnabled(false);
    console.frame.close();
    EXPECT_TRUE(console.view.Loader().isVisible());
    console.view.Loader().setEnabled(true);

    script.Message(kExitQuestion, QMessageBox::Yes);
    console.frame.close();
    EXPECT_EQ(console.exits, 1);
}

TEST(MainWindow, APendingRestartClosesWithoutTheQuestion)
{
    OpenConsole console;
    console.Start();
    const ModalScript noDialogs;
    console.station.runtime.StopForRestart();
    console.frame.close();
    EXPECT_EQ(console.exits, 1);
}

TEST(MainWindow, ACancelledLoginLeavesOnlyTheLoaderWhoseClosingEndsTheProgramOrBringsItBack)
{
    OpenConsole console;
    ModalScript script;
    script.Dialog([](QWidget& login) { Click(login, "cancel"); });
    console.station.Start();
    script.Message(kExitQuestion, QMessageBox::No);
    console.view.Loader().close();
    EXPECT_TRUE(WaitFor([&] { return console.view.Loader().isVisible(); }));
    EXPECT_EQ(console.exits, 0);

    script.Message(kExitQuestion, QMessageBox::Yes);
    EXPECT_TRUE(console.view.Loader().isVisible());
    EXPECT_FALSE(console.view.Lamps().isVisible());
    EXPECT_FALSE(console.Button("feedback").isEnabled());

    console.view.Loader().close();
    EXPECT_TRUE(WaitFor([&] { return console.exits == 1; }));
}

TEST(MainWindow, ButtonsFollowTheirWindowsAndTheStation)
{
    OpenConsole console;
    console.Start();
    for (const char* name : {"clock", "feedback"}) {
        Click(console.frame, name);
        EXPECT_TRUE(console.Button(name).isChecked()) << name;
        Click(console.frame, name);
        EXPECT_FALSE(console.Button(name).isChecked()) << name;
    }

    Click(console.frame, "loader");
    Click(console.frame, "loader");
    EXPECT_TRUE(console.Button("loader").isChecked());
    EXPECT_EQ(console.view.Loader().windowType(), Qt::Dialog); // Or it would sink behind the main window.
    console.view.Loader().close();
    EXPECT_TRUE(WaitFor([&] { return !console.Button("loader").isChecked(); }));

    EXPECT_TRUE(console.Button("groupFilter").isChecked());
    Click(console.frame, "groupFilter");
    EXPECT_FALSE(console.station.journal.IsGroupFilterOn());

    Click(console.frame, "feedback");
    console.station.runtime.StopWork();
    EXPECT_FALSE(console.Button("feedback").isChecked() || console.Button("feedback").isEnabled());
    EXPECT_FALSE(console.view.Lamps().isVisible());
}

TEST(MainWindow, TheOperatorIsChangedWithTheLampsOutOfTheWay)
{
    OpenConsole console;
    console.Start();
    ModalScript script;
    script.Dialog([&](QWidget& login) {
        EXPECT_FALSE(console.view.Lamps().isVisible());
        EXPECT_EQ(TextOf(login, "cancel"), "Отмена");
        LogIn()(login);
    });
    Click(console.frame, "changeOperator");
    EXPECT_THAT(console.station.LoggedCodes(), ElementsAre(509, 521, 522, 521));
    EXPECT_TRUE(console.view.Lamps().isVisible());

    console.station.state.m_bConfiguratorVisible = true;
    EXPECT_TRUE(WaitFor([&] { return !console.Button("changeOperator").isEnabled(); }));
}

TEST(MainWindow, HotKeysActOnlyWhileTheStationWorks)
{
    OpenConsole console;
    PressHotKey(console.frame, Qt::Key_F10);
    EXPECT_FALSE(console.Button("feedback").isChecked());
    console.Start();
    PressHotKey(console.view.Lamps(), Qt::Key_F10);
    EXPECT_TRUE(console.Button("feedback").isChecked());
}

TEST(MainWindow, F1HelpsInTheLampPanelButNotUnderADialog)
{
    OpenConsole console;
    console.Start();
    ModalScript script;
    script.Dialog([&](QWidget& help) {
        EXPECT_TRUE(TextOf(help, "text").contains("столбце «Объект»"));
        PressKey(help, Qt::Key_F1);
    });
    ShowWindow(console.view.Lamps());
    PressKey(console.view.Lamps(), Qt::Key_F1);
}

TEST(KeyboardHook, ReportsEachHotKeyOnceAndKeepsTheKeypadPlusFromTheFrame)
{
    QWidget frame;
    QLineEdit field(&frame);
    ShowWindow(frame);
    std::vector<HotKey> heard;
    const KeyboardHook hook(frame, [&](HotKey key) { heard.push_back(key); });

    PressHotKey(frame, Qt::Key_Plus);
    PressHotKey(frame, Qt::Key_F);
    PressHotKey(frame, Qt::Key_F11, Qt::AltModifier);
    QKeyEvent repeat(QEvent::KeyPress, Qt::Key_Pause, {}, {}, true);
    QApplication::sendEvent(frame.windowHandle(), &repeat);
    EXPECT_THAT(heard, ElementsAre());

    field.clear();
    PressHotKey(frame, Qt::Key_Plus, Qt::KeypadModifier);
    PressHotKey(frame, Qt::Key_Minus, Qt::KeypadModifier);
    EXPECT_EQ(field.text(), "-");
    QTest::keyPress(frame.windowHandle(), Qt::Key_F, Qt::AltModifier);
    QTest::keyRelease(frame.windowHandle(), Qt::Key_F); // Alt was let go of first.
    PressHotKey(frame, Qt::Key_Pause);
    EXPECT_THAT(heard, ElementsAre(HotKey::KeypadPlus, HotKey::KeypadMinus, HotKey::AltF, HotKey::Pause));
}

TEST(MainWindow, AClickIntoTheDescriptionMovesTheLampsAsideUntilTheNextJournalClick)
{
    TestClock clock(TestClock::Mode::Running);
    OpenConsole console;
    console.Start();
    QTest::mouseClick(Find<QTextEdit>(console.frame, "objectDescription").viewport(), Qt::LeftButton);
    EXPECT_FALSE(console.view.Lamps().isVisible());
    clock.Advance(1s);
    const int belowRows = console.grid.rowHeight() * (console.grid.model()->rowCount() + 1);
    QTest::mouseClick(console.grid.viewport(), Qt::LeftButton, {}, {50, belowRows});
    EXPECT_FALSE(console.view.Lamps().isVisible());
    ClickCell(console.grid, 0, 0);
    EXPECT_TRUE(console.view.Lamps().isVisible());

    console.station.journal.Rows().SetFilterObject(kShop, true);
    ASSERT_EQ(console.grid.model()->rowCount(), 0);
    console.view.Lamps().close();
    clock.Advance(1s);
    for (const auto& [button, isBack] : {std::pair{Qt::RightButton, false}, {Qt::LeftButton, true}}) {
        QTest::mouseClick(console.grid.viewport(), button, {}, {50, 50});
        EXPECT_EQ(console.view.Lamps().isVisible(), isBack);
    }
}

TEST(MainWindow, TheSelectionFollowsARenumberingAndEndsWithADeletion)
{
    constexpr s_ObjAddr kOld{12, 1};
    constexpr s_ObjAddr kNew{15, 3};
    OpenConsole console;
    console.Start();
    console.station.AddObject(kOld);
    console.station.AddObject(kNew);
    console.view.SelectObject(kOld);

    CZV3ObjectsList& objects = console.station.data.m_Objects;
    ASSERT_TRUE(objects.Renumber(kOld, kNew));
    EXPECT_EQ(console.view.SelectedObject(), kNew);
    objects.m_a_ConditionsNP_deleteObjectAndLamp(kNew, true);
    EXPECT_TRUE(console.view.SelectedObject().IsNull());
}

TEST(MainWindow, ARightClickOpensOnlyTheLinkUnderThePointer)
{
    ObjectPane pane(nullptr);
    QStringList opened;
    QObject::connect(&pane, &ObjectPane::LinkRequested, [&](const QString& url) { opened << url; });
    pane.resize(400, 200);
    ShowWindow(pane);
    pane.ShowObject(Shop("file:///etc/passwd\r\n*!Камера: www.example.org/cam?n=1."));
    auto& text = Find<QTextEdit>(pane, "objectDescription");
    for (const char* word : {"etc", "Камера", "example"}) {
        QTextCursor cursor = text.textCursor();
        cursor.setPosition(text.toPlainText().indexOf(word) + 1);
        const QPoint point = text.cursorRect(cursor).center();
        QContextMenuEvent click(QContextMenuEvent::Mouse, point, text.viewport()->mapToGlobal(point));
        QApplication::sendEvent(text.viewport(), &click);
    }
    EXPECT_EQ(opened, QStringList("http://www.example.org/cam?n=1"));
}

TEST(MainWindow, BarsColumnsAndFontsComeBackAsTheyWereLeft)
{
    QRect journal;
    {
        OpenConsole console;
        console.Start();
        for (const char* name : {"rowsBar", "columnBar"}) {
            auto& bar = Find<CSplitterVyx>(console.frame, name);
            bar.MoveTo(400);
            emit bar.Moved();
        }
        console.grid.setColumnWidth(2, 222);
        console.view.Description().SetDescriptionFont(QFont("Serif", 21));
        journal = console.grid.geometry();
    }
    const OpenConsole console;
    EXPECT_EQ(journal, QRect(0, 0, 400, 400));
    EXPECT_EQ(console.grid.geometry(), journal);
    EXPECT_EQ(console.view.Panes().BottomGrid().columnWidth(2), 222);
    EXPECT_EQ(console.view.Description().DescriptionFont().pointSize(), 21);
}

TEST(MainWindow, TheCompanionCannotHideItForGoodWhereThereIsNoTray)
{
    OpenConsole console;
    console.Start();
    console.view.Loader().showMinimized();
    emit console.station.runtime.Companion().HideWindowRequested();
    EXPECT_TRUE(console.frame.isVisible() && console.frame.isMinimized());
    emit console.station.runtime.Companion().RestoreWindowRequested();
    EXPECT_FALSE(console.frame.isMinimized() || console.view.Loader().isMinimized());
}

TEST(Indicators, PanesShowTheLinksInTheirColoursAndTheEditionsName)
{
    const auto colorOf = [](const QWidget& bar, const char* name) {
        return Find<QLabel>(bar, name).palette().windowText().color();
    };
    const Indicators links{.receiver = IndicatorState::Fault, .modem = IndicatorState::Busy, .serverPort = "4444"};
    IndicatorPanes plus({}, nullptr);
    plus.PaintIndicators(links);
    EXPECT_EQ(colorOf(plus, "receiverPane"), QColor(Qt::red));
    EXPECT_EQ(colorOf(plus, "modemPane"), QColor(200, 200, 0));
    EXPECT_EQ(colorOf(plus, "serverPane"), QColor(0, 128, 0));
    EXPECT_EQ(TextOf(plus, "serverPane"), "ZV3+ сервер: 4444");
    EXPECT_EQ(TextOf(plus, "clientPane") + TextOf(plus, "cabinetPane") + TextOf(plus, "fireMonitoringPane"), "");

    IndicatorPanes basic({.edition = Edition::Basic}, nullptr);
    basic.PaintIndicators(links);
    EXPECT_EQ(TextOf(basic, "serverPane"), "ZV3 сервер: 4444");
    EXPECT_TRUE(Find(basic, "receiverPane").isHidden());
}

TEST(Indicators, TheClockSaysHowFarAClientIsOff)
{
    TestClock time;
    time.SetWallTime(QDateTime({2024, 3, 1}, {14, 5, 9}));
    QLabel clock;
    ShowClock(clock, 0ms);
    EXPECT_EQ(clock.text(), "14:05:09");
    ShowClock(clock, -62500ms);
    EXPECT_EQ(clock.text(), "-0062сек 14:05:09");
    EXPECT_EQ(clock.palette().windowText().color(), QColor(Qt::red));
}

} // namespace
