#pragma once

// Works a window as an operator would. Controls are found by their object names; a control that is missing, or
// that an operator could not use because it is disabled, fails the test.

#include <QWidget>

#include <stdexcept>

class QTableView;

template <class Control = QWidget>
Control& Find(const QWidget& window, const QString& name)
{
    auto* control = window.findChild<Control*>(name);
    if (!control)
        throw std::runtime_error(QString("no control '%1' in '%2'").arg(name, window.objectName()).toStdString());
    return *control;
}

/// A visible top-level window of that name, or null.
QWidget* FindOpenWindow(const QString& name);
/// Shows a window and waits until it is laid out and active.
void ShowWindow(QWidget& window);

/// Presses a button, a check box or a radio button, or triggers a menu command.
void Click(const QWidget& window, const QString& name);
void SetChecked(const QWidget& window, const QString& name, bool checked);
/// Replaces the text of a one-line or multi-line edit key by key, so that its limits apply.
void Type(const QWidget& window, const QString& name, const QString& text);
/// Picks the entry with this text in a drop-down list.
void Select(const QWidget& window, const QString& name, const QString& entry);
/// What an edit, a label, a button or a drop-down list shows.
QString TextOf(const QWidget& window, const QString& name);

void PressKey(QWidget& target, Qt::Key key);
/// Turns the wheel; positive notches scroll down.
void TurnWheel(QWidget& target, int notches, Qt::KeyboardModifiers modifiers = {});
void ClickCell(QTableView& grid, int row, int column, Qt::MouseButton button = Qt::LeftButton);
void DoubleClickCell(QTableView& grid, int row, int column);
QStringList RowTexts(const QTableView& grid, int row);
