#include "tests/support/widgets/widget_driver.h"

#include "station/widgets/look.h"

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QTableView>
#include <QtTest/qtest_widgets.h>
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>

#include <gtest/gtest.h>

namespace {

constexpr int kWheelNotch = 120;

/// Fails the test that shows a window which cannot be made to fit both 1366x768 and 1280x1024, under a title bar and
/// above a task bar.
class WindowSizeWatch : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        constexpr QSize kRoom(1272, 680);
        const auto* window = qobject_cast<QWidget*>(watched);
        if (window && window->isWindow() && (event->type() == QEvent::Show || event->type() == QEvent::Hide)) {
            const QSize least = window->minimumSize();
            if (least.boundedTo(kRoom) != least)
                ADD_FAILURE() << qPrintable(window->objectName()) << " needs " << least.width() << "x"
                              << least.height();
        }
        return false;
    }
};

/// Windows under test have the fonts and sizes that they have in the station.
class StationLook : public testing::Environment {
    void SetUp() override
    {
        ApplyStationLook();
        qApp->installEventFilter(new WindowSizeWatch(qApp));
    }
};
[[maybe_unused]] const auto* const kStationLook = testing::AddGlobalTestEnvironment(new StationLook);

template <class Control>
Control& FindUsable(const QWidget& window, const QString& name)
{
    auto& control = Find<Control>(window, name);
    if (!control.isEnabled() || control.property("readOnly").toBool())
        throw std::runtime_error(QString("the control '%1' is disabled").arg(name).toStdString());
    return control;
}

QPoint CellCentre(const QTableView& grid, int row, int column)
{
    const QModelIndex cell = grid.model()->index(row, column);
    if (!cell.isValid())
        throw std::runtime_error(QString("the grid has no cell %1, %2").arg(row).arg(column).toStdString());
    return grid.visualRect(cell).center();
}

void SendMouse(QWidget* target, QEvent::Type type, const QPoint& point, Qt::MouseButton button)
{
    const auto held = type == QEvent::MouseButtonRelease ? Qt::NoButton : button;
    QMouseEvent event(type, point, target->mapToGlobal(point), button, held, Qt::NoModifier);
    QApplication::sendEvent(target, &event);
}

} // namespace

QWidget* FindOpenWindow(const QString& name)
{
    for (QWidget* window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && window->objectName() == name)
            return window;
    }
    return nullptr;
}

void ShowWindow(QWidget& window)
{
    window.show();
    EXPECT_TRUE(QTest::qWaitForWindowExposed(&window));
    QApplication::setActiveWindow(&window);
    QApplication::processEvents();
}

void Click(const QWidget& window, const QString& name)
{
    if (window.findChild<QAbstractButton*>(name))
        FindUsable<QAbstractButton>(window, name).click();
    else
        FindUsable<QAction>(window, name).trigger();
}

void SetChecked(const QWidget& window, const QString& name, bool checked)
{
    if (Find<QAbstractButton>(window, name).isChecked() != checked)
        Click(window, name);
}

void Type(const QWidget& window, const QString& name, const QString& text)
{
    auto& edit = FindUsable<QWidget>(window, name);
    QMetaObject::invokeMethod(&edit, "selectAll");
    PressKey(edit, Qt::Key_Delete);
    for (const QChar character : text) {
        QKeyEvent press(QEvent::KeyPress, character == '\n' ? Qt::Key_Return : 0, Qt::NoModifier, character);
        QApplication::sendEvent(&edit, &press);
    }
}

void Select(const QWidget& window, const QString& name, const QString& entry)
{
    auto& combo = FindUsable<QComboBox>(window, name);
    const int index = combo.findText(entry);
    if (index < 0)
        throw std::runtime_error(QString("no entry '%1' in '%2'").arg(entry, name).toStdString());
    combo.setCurrentIndex(index);
    emit combo.activated(index);
}

QString TextOf(const QWidget& window, const QString& name)
{
    const auto& control = Find(window, name);
    for (const char* property : {"plainText", "currentText", "text"}) {
        if (const QVariant text = control.property(property); text.isValid())
            return text.toString();
    }
    throw std::runtime_error(QString("the control '%1' has no text").arg(name).toStdString());
}

void PressKey(QWidget& target, Qt::Key key)
{
    QTest::keyClick(&target, key);
}

void TurnWheel(QWidget& target, int notches, Qt::KeyboardModifiers modifiers)
{
    auto* area = qobject_cast<QAbstractScrollArea*>(&target);
    const QPoint turn(0, notches > 0 ? -kWheelNotch : kWheelNotch);
    for (int notch = 0; notch < std::abs(notches); ++notch) {
        QWheelEvent event({1, 1}, target.mapToGlobal(QPointF(1, 1)), {}, turn, {}, modifiers, Qt::NoScrollPhase, false);
        QApplication::sendEvent(area ? area->viewport() : &target, &event);
    }
}

void ClickCell(QTableView& grid, int row, int column, Qt::MouseButton button)
{
    const QPoint point = CellCentre(grid, row, column);
    SendMouse(grid.viewport(), QEvent::MouseButtonPress, point, button);
    SendMouse(grid.viewport(), QEvent::MouseButtonRelease, point, button);
}

void DoubleClickCell(QTableView& grid, int row, int column)
{
    const QPoint point = CellCentre(grid, row, column);
    ClickCell(grid, row, column);
    SendMouse(grid.viewport(), QEvent::MouseButtonDblClick, point, Qt::LeftButton);
    SendMouse(grid.viewport(), QEvent::MouseButtonRelease, point, Qt::LeftButton);
}

QStringList RowTexts(const QTableView& grid, int row)
{
    QStringList texts;
    for (int column = 0; column < grid.model()->columnCount(); ++column)
        texts << grid.model()->index(row, column).data().toString();
    return texts;
}
