#include "station/widgets/dialogs/client_failure_dialog.h"
#include "station/widgets/dialogs/clock_window.h"
#include "station/widgets/dialogs/entry_dialogs.h"
#include "station/widgets/dialogs/progress_window.h"
#include "station/widgets/look.h"
#include "station/widgets/prompts.h"
#include "station/widgets/widget_tools.h"
#include "tests/support/wait_for.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QListView>
#include <QMenu>
#include <QMouseEvent>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTimeEdit>
#include <QTreeView>
#include <QWindow>
#include <QtTest/qtestspontaneevent.h>

#include <gmock/gmock.h>

namespace {

TEST(Forms, TheWheelScrollsPastListsAndSpinFieldsWithoutChangingThem)
{
    QComboBox* list = MakeCombo("list", {{"первый"}, {"второй"}});
    auto* time = new QTimeEdit(QTime(12, 0));
    auto* delay = new QScrollBar(Qt::Horizontal);
    delay->setFocusPolicy(Qt::StrongFocus);
    auto* filler = new QWidget;
    filler->setMinimumHeight(2000);
    FormDialog dialog(nullptr, "form", {});
    dialog.Add(MakeEdit("name"));
    dialog.Add(MakeScrolled(InColumn({list, time, delay, filler})));
    dialog.resize(dialog.sizeHint());
    ShowWindow(dialog);
    EXPECT_LT(dialog.height(), dialog.screen()->size().height());

    const QScrollBar& bar = *dialog.findChild<QScrollArea*>()->verticalScrollBar();
    for (QWidget* field : std::initializer_list<QWidget*>{list, time, delay}) {
        QWheelEvent notch({1, 1}, field->mapToGlobal(QPointF(1, 1)), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QSpontaneKeyEvent::setSpontaneous(&notch);
        const int before = bar.value();
        qApp->notify(field, &notch);
        EXPECT_GT(bar.value(), before);
    }
    EXPECT_EQ(list->currentIndex(), 0);
    EXPECT_EQ(time->time(), QTime(12, 0));
    EXPECT_EQ(delay->value(), 0);
    EXPECT_TRUE(Find(dialog, "name").hasFocus());
}

TEST(Forms, APastedLineEndIsNoPartOfAServersName)
{
    const std::unique_ptr<QLineEdit> edit(MakeEdit("server"));
    QGuiApplication::clipboard()->setText("mail.example\r\n");
    edit->paste();
    EXPECT_EQ(edit->text(), "mail.example");
}

TEST(Forms, ANumberIsPastedWithTheLineEndOfItsCell)
{
    NumberField field("number", 1, 9999);
    field.SetValue(44);
    field.selectAll();
    QGuiApplication::clipboard()->setText("57\r\n");
    field.paste();
    EXPECT_EQ(field.Value(), 57);
    field.selectAll();
    field.insert(" ");
    EXPECT_EQ(field.Value(), 57);
    field.setMaxLength(3);
    field.selectAll();
    field.insert(" 130");
    EXPECT_EQ(field.Value(), 57);
}

TEST(StationLook, StaysWhenTheDesktopChangesItsOwn)
{
    const QPalette colours = QApplication::palette();
    const QFont font = QApplication::font();
    QApplication::setPalette(Qt::black);
    QApplication::setFont(SerifFont(30));
    QApplication::processEvents();
    EXPECT_EQ(QApplication::palette(), colours);
    EXPECT_EQ(QApplication::font(), font);
}

TEST(StationLook, TheSecondPressOfADoubleClickDoesNotFallThroughAWindowThatTheFirstHasClosed)
{
    struct : QWidget {
        int doubleClicks = 0;
        void mouseDoubleClickEvent(QMouseEvent* /*event*/) override { ++doubleClicks; }
    } below;
    QWidget notice;
    ShowWindow(below);
    ShowWindow(notice);
    const auto press = [](const QWidget& window, QEvent::Type type) {
        QMouseEvent event(type, {5, 5}, window.mapToGlobal(QPointF(5, 5)), Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(window.windowHandle(), &event);
    };
    press(notice, QEvent::MouseButtonPress);
    notice.hide();
    press(below, QEvent::MouseButtonDblClick);
    EXPECT_EQ(below.doubleClicks, 0);
    press(below, QEvent::MouseButtonPress);
    press(below, QEvent::MouseButtonDblClick);
    EXPECT_EQ(below.doubleClicks, 1);
}

TEST(ProgressWindow, CanReleaseItsParentAndGuardItAgain)
{
    QWidget parent;
    ShowWindow(parent);
    CProgressDialogWidget progress(&parent, {.caption = "Загрузка"});
    progress.RestoreParent();
    EXPECT_TRUE(FindOpenWindow("progress") && !QApplication::activeModalWidget());
    progress.DisableParent();
    EXPECT_TRUE(QApplication::activeModalWidget());
    progress.RestoreParent();
    EXPECT_TRUE(FindOpenWindow("progress") && !QApplication::activeModalWidget());
}

TEST(ProgressWindow, ShowsTheWholeOfACaptionThatGrowsLonger)
{
    QWidget parent;
    ShowWindow(parent);
    CProgressDialogWidget progress(&parent, {.caption = "Загрузка"});
    progress.Show(true);
    progress.SetText(QString("Не удалось подключиться к базе данных. ").repeated(12));
    const QWidget* window = FindOpenWindow("progress");
    ASSERT_TRUE(window);
    EXPECT_GE(window->height(), window->layout()->totalHeightForWidth(window->width()));
}

TEST(HolidayDialog, StaysOpenUntilTheDateExists)
{
    CEnter_HolidayDateDialog dialog(nullptr);
    ShowWindow(dialog);
    SaveScreenshot(dialog, "widgets-holiday");
    const struct {
        QString month, day, problem;
    } refused[] = {{"", "1", "не указан месяц"}, {"13", "1", "от 1 до 12"}, {"2", "", "не указан день"},
                   {"2", "30", "до 29"},         {"4", "31", "до 30"},      {"5", "0", "до 31"}};
    for (const auto& date : refused) {
        ModalScript script;
        script.Message(date.problem);
        Type(dialog, "month", date.month);
        Type(dialog, "day", date.day);
        Click(dialog, "ok");
        EXPECT_TRUE(dialog.isVisible());
    }
    Type(dialog, "month", "2");
    Type(dialog, "day", "x299");
    PressKey(Find(dialog, "day"), Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(std::pair(dialog.Day(), dialog.Month()), std::pair(29, 2));
}

TEST(NumberShiftDialog, NeedsAGroupAndNumbersThatFit)
{
    ModalScript script;
    script.Dialog([](QWidget& window) {
        Click(window, "ok");
        Type(window, "groupId", "5");
        Type(window, "shift", "4294967297");
        Click(window, "ok");
        Type(window, "shift", "1000");
        Type(window, "region", "Север");
        SaveScreenshot(window, "widgets-shift");
        Click(window, "ok");
    });
    script.Message("не указан ID группы").Message("число должно быть");
    CEnter_NumberShiftDialog dialog(nullptr);
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(std::tuple(dialog.GroupId(), dialog.Shift(), dialog.Region()), std::tuple(5, 1000, QString("Сев")));
}

TEST(StringDialog, LimitsMasksAndTakesLines)
{
    using Mode = CGetStringDialog::Mode;
    ModalScript script;
    script.Dialog([](QWidget& window) {
        Type(window, "text", "ab\ncdef");
        Click(window, "ok");
    });
    EXPECT_EQ(AskString(nullptr, "old", "Текст", 5, Mode::MultiLine), "ab\r\ncd");
    script.Dialog([](QWidget& window) {
        Type(window, "text", "secret");
        EXPECT_FALSE(Find<QLineEdit>(window, "text").displayText().contains("sec"));
        PressKey(Find(window, "text"), Qt::Key_Return);
    });
    EXPECT_EQ(AskString(nullptr, {}, "Пароль", 4, Mode::Masked), "secr");
    script.Dialog([](QWidget& window) { PressKey(window, Qt::Key_Escape); });
    EXPECT_FALSE(AskString(nullptr, "old", "Текст"));
}

TEST(InPlaceEdit, CoversTheCellAndAcceptsOnEnter)
{
    const QRect cell(100, 120, 90, 20);
    CEnterEditDialog dialog(nullptr, cell, {}, Qt::yellow);
    ShowWindow(dialog);
    EXPECT_EQ(dialog.geometry(), cell);
    Type(dialog, "text", "08:30\n");
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(dialog.Text(), "08:30");
}

TEST(FormDialog, CanIgnoreEnterAndEscapeButNotTheCloseBox)
{
    FormDialog dialog(nullptr, "list", "Список");
    dialog.Add(InRow({"Имя", MakeEdit("name")}));
    dialog.AddOkCancel();
    dialog.IgnoreEnter();
    dialog.IgnoreEscape();
    ShowWindow(dialog);
    PressKey(Find(dialog, "name"), Qt::Key_Return);
    PressKey(Find(dialog, "name"), Qt::Key_Escape);
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_TRUE(dialog.close());
}

TEST(Combo, SelectsByDataOrClears)
{
    QComboBox combo;
    FillBalanceScheduleCombo(&combo, 9);
    EXPECT_EQ(combo.currentText(), "никогда");
    ComboSelectByItemData(&combo, 8);
    EXPECT_EQ(combo.currentText(), "в воскресенье");
    EXPECT_EQ(ComboGetSelectedItemData(&combo), 8);
    ComboSelectByItemData(&combo, 99);
    EXPECT_EQ(combo.currentIndex(), -1);
}

TEST(FileDialogs, MatchAnyCaseAddTheExtensionAndReturnFolders)
{
    const QTemporaryDir folder;
    qputenv("XDG_CONFIG_HOME", folder.path().toLocal8Bit()); // Qt keeps there how the last dialog looked.
    const QString longName = QString("план").repeated(20) + ".png";
    for (const QString& name : {QString("PLAN.BMP"), QString("notes.txt"), longName})
        ASSERT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly));
    const std::vector<FileFilter> filters{{"файл BMP (*.bmp)", "*.bmp;*.jpg"}, {"все файлы(*.*)", "*.*"}};
    ModalScript script;
    script.Dialog([](QWidget& window) {
        const auto& list = Find<QListView>(window, "listView");
        EXPECT_TRUE(WaitFor([&] { return list.model()->rowCount(list.rootIndex()) == 1; }));
        EXPECT_EQ(list.model()->index(0, 0, list.rootIndex()).data(), "PLAN.BMP");
    });
    EXPECT_FALSE(ChooseFileToOpen(nullptr, "Открыть", folder.path(), filters));
    script.Dialog([&](QWidget& window) {
        const auto& table = Find<QTreeView>(window, "treeView");
        const int width = table.fontMetrics().horizontalAdvance(longName);
        EXPECT_TRUE(WaitFor([&] { return table.columnWidth(0) > width; })) << "the end of a name is cut";
    });
    EXPECT_FALSE(ChooseFileToOpen(nullptr, "Открыть", folder.path(), {{"рисунки", "*.png"}}));
    script.File(folder.filePath("PLAN.BMP")).File(folder.filePath("plan 29.12")).File(folder.path());
    EXPECT_EQ(ChooseFileToOpen(nullptr, "Открыть", {}, filters), folder.filePath("PLAN.BMP"));
    EXPECT_EQ(ChooseFileToSave(nullptr, "Сохранить", {}, filters), folder.filePath("plan 29.12.bmp"));
    EXPECT_EQ(ChooseFolderDialog(nullptr, {}), folder.path() + '/');
}

TEST(ModalScript, ReachesIntoSubMenus)
{
    QMenu menu;
    menu.addMenu("Охрана")->addAction("Снять");
    const QAction* zone = menu.addMenu("Зоны")->addAction("Зона 16");
    ModalScript script;
    script.Menu("Зона 16");
    EXPECT_EQ(menu.exec({10, 10}), zone);
}

TEST(ClientFailureDialog, EnterExitsAndOnlySMakesAServer)
{
    Cask1_DIALOG dialog(nullptr);
    ModalScript script;
    script.Dialog([](QWidget& window) {
        SaveScreenshot(window, "widgets-client-failure");
        PressKey(window, Qt::Key_Return);
    });
    script.Dialog([](QWidget& window) { Click(window, "becomeServer"); });
    EXPECT_EQ(dialog.exec(), QDialog::Accepted);
    EXPECT_EQ(dialog.exec(), Cask1_DIALOG::kBecomeServer);
}

TEST(IpConfigWindow, ListsTheLoopbackAddress)
{
    QWidget owner;
    ShowIpConfigConsole(&owner, true);
    EXPECT_TRUE(TextOf(owner, "interfaces").contains("127.0.0.1"));
}

TEST(ClockWindow, OnlyTheWholeChordOpensTheStatusSheet)
{
    CClockDialog clock(nullptr, [] {
        return StationSwitches{.operatorId = 0x1A, .holdsU = true, .commandRing = {0, 7}, .commandRingFlags = 0x8002};
    });
    ShowWindow(clock);
    clock.UpdateClock(" 12:34:56 ");
    SaveScreenshot(clock, "widgets-clock");
    const QSize compact = clock.size();
    const auto chord = [&](Qt::KeyboardModifiers keys) {
        QMouseEvent event(QEvent::MouseButtonDblClick, {5, 5}, clock.mapToGlobal(QPointF(5, 5)), Qt::MiddleButton,
                          Qt::LeftButton | Qt::RightButton | Qt::MiddleButton, keys);
        QCoreApplication::sendEvent(&clock, &event);
    };
    chord({});
    EXPECT_EQ(clock.ShownText(), "12:34:56");
    chord(Qt::ControlModifier);
    SaveScreenshot(clock, "widgets-status-sheet");
    for (const char* piece : {"оп=001a", "N=1   U=0   A=1", "net=client", "\n. 7 . ", "F: f_____________1_"})
        EXPECT_TRUE(clock.ShownText().contains(piece)) << piece;
    chord(Qt::ControlModifier);
    EXPECT_EQ(clock.size(), compact);

    TurnWheel(clock, 8);
    const QSize smallest = clock.size();
    EXPECT_LT(smallest.width(), compact.width());
    TurnWheel(clock, 5);
    EXPECT_EQ(clock.size(), smallest);
}

} // namespace
