#include "tests/support/widgets/modal_script.h"

#include "tests/support/widgets/widget_driver.h"

#include <QAbstractButton>
#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>

#include <gtest/gtest.h>

namespace {

std::string Describe(const QWidget& window)
{
    return QString("%1 '%2' %3")
        .arg(window.metaObject()->className(), window.windowTitle(), window.property("text").toString())
        .toStdString();
}

template <class Window>
Window& As(QWidget& window)
{
    auto* typed = qobject_cast<Window*>(&window);
    if (!typed)
        throw std::runtime_error(std::string("expected a ") + Window::staticMetaObject.className());
    return *typed;
}

bool ChooseItem(QMenu& menu, const QString& text)
{
    for (QAction* action : menu.actions()) {
        if (!action->isEnabled())
            continue;
        if (action->text() == text && !action->menu()) {
            menu.setActiveAction(action);
            PressKey(menu, Qt::Key_Return);
            return true;
        }
    }
    for (QAction* action : menu.actions()) {
        if (!action->isEnabled() || !action->menu())
            continue;
        menu.setActiveAction(action); // opens the sub-menu
        if (ChooseItem(*action->menu(), text))
            return true;
        action->menu()->hide();
    }
    return false;
}

bool WaitsForAnswer(const QObject* object)
{
    if (const auto* dialog = qobject_cast<const QDialog*>(object))
        return dialog->isModal();
    return qobject_cast<const QMenu*>(object) != nullptr;
}

} // namespace

ModalScript::ModalScript()
{
    qApp->installEventFilter(this);
}

ModalScript::~ModalScript()
{
    EXPECT_EQ(m_steps.size(), 0u) << "scripted windows never opened";
}

ModalScript& ModalScript::Dialog(std::function<void(QWidget&)> step)
{
    m_steps.push_back(std::move(step));
    return *this;
}

ModalScript& ModalScript::Message(const QString& text, QMessageBox::StandardButton answer)
{
    return Dialog([text, answer](QWidget& window) {
        const auto& box = As<QMessageBox>(window);
        if (!box.text().contains(text))
            throw std::runtime_error("expected the message " + text.toStdString());
        if (!box.button(answer))
            throw std::runtime_error("the box lacks the scripted button");
        box.button(answer)->click();
    });
}

ModalScript& ModalScript::File(const QString& path)
{
    return Dialog([path](QWidget& window) {
        QDialog& dialog = As<QFileDialog>(window);
        if (path.isEmpty())
            return;
        Find<QLineEdit>(dialog, "fileNameEdit").setText(path);
        dialog.accept();
    });
}

ModalScript& ModalScript::Menu(const QString& item)
{
    return Dialog([item](QWidget& window) {
        if (!ChooseItem(As<QMenu>(window), item))
            throw std::runtime_error("no enabled item " + item.toStdString());
    });
}

bool ModalScript::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Show && !event->spontaneous() && WaitsForAnswer(watched)) {
        const QPointer window = static_cast<QWidget*>(watched);
        QMetaObject::invokeMethod(
            this, [this, window] { Answer(window); }, Qt::QueuedConnection);
    }
    return false;
}

void ModalScript::Answer(const QPointer<QWidget>& window)
{
    if (!window || !window->isVisible())
        return;
    const std::string description = Describe(*window);
    try {
        if (m_steps.empty())
            throw std::runtime_error("unexpected window");
        const auto step = std::move(m_steps.front());
        m_steps.pop_front();
        step(*window);
    } catch (const std::exception& problem) {
        ADD_FAILURE() << problem.what() << ": " << description;
    }
    if (!window || !window->isVisible())
        return;
    if (auto* dialog = qobject_cast<QDialog*>(window))
        dialog->QDialog::done(QDialog::Rejected);
    else
        window->close();
}
