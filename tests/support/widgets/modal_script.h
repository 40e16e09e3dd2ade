#pragma once

#include <QMessageBox>
#include <QPointer>

#include <deque>
#include <functional>

/// Answers the modal dialogs, message boxes and pop-up menus that open during its life, in the order scripted:
///
///     ModalScript script;
///     script.Dialog([](QWidget& entry) { Type(entry, "month", "13"); Click(entry, "ok"); })
///           .Message("месяц должен быть");
///     Click(page, "new");
///
/// A window that nobody expected fails the test and is cancelled, as is a dialog that its step left open (without
/// failing). Steps that were never reached fail the test at the end.
class ModalScript : public QObject {
public:
    ModalScript();
    ~ModalScript() override;

    /// The next window is worked by `step`. Windows that open inside it take the steps that follow.
    ModalScript& Dialog(std::function<void(QWidget&)> step);
    /// The next window is a message box that contains `text`.
    ModalScript& Message(const QString& text, QMessageBox::StandardButton answer = QMessageBox::Ok);
    /// The next window is a file or folder dialog; an empty path cancels it.
    ModalScript& File(const QString& path);
    /// The next window is a pop-up menu with an enabled item of this text, perhaps in a sub-menu.
    ModalScript& Menu(const QString& item);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void Answer(const QPointer<QWidget>& window);

    std::deque<std::function<void(QWidget&)>> m_steps;
};
