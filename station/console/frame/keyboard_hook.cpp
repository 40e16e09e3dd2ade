#include "station/console/frame/keyboard_hook.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>
#include <QWindow>

#include <optional>

namespace {

constexpr int kKeyFInRussianLayout = u'А';

struct Binding {
    QEvent::Type moment;
    int key;
    Qt::KeyboardModifier modifier;
    HotKey hotKey;
};

constexpr Binding kBindings[] = {
    {QEvent::KeyPress, Qt::Key_Pause, Qt::NoModifier, HotKey::Pause},
    {QEvent::KeyPress, Qt::Key_Asterisk, Qt::KeypadModifier, HotKey::KeypadStar},
    {QEvent::KeyPress, Qt::Key_Plus, Qt::KeypadModifier, HotKey::KeypadPlus},
    {QEvent::KeyPress, Qt::Key_Minus, Qt::KeypadModifier, HotKey::KeypadMinus},
    {QEvent::KeyPress, Qt::Key_F, Qt::AltModifier, HotKey::AltF},
    {QEvent::KeyPress, kKeyFInRussianLayout, Qt::AltModifier, HotKey::AltF},
    {QEvent::KeyRelease, Qt::Key_F10, Qt::NoModifier, HotKey::F10},
    {QEvent::KeyRelease, Qt::Key_F11, Qt::NoModifier, HotKey::F11},
};

std::optional<HotKey> HotKeyOf(const QKeyEvent& event)
{
    const Qt::KeyboardModifiers modifiers = event.modifiers() & (Qt::AltModifier | Qt::KeypadModifier);
    for (const Binding& binding : kBindings) {
        if (event.type() == binding.moment && event.key() == binding.key && modifiers == binding.modifier)
            return binding.hotKey;
    }
    return std::nullopt;
}

} // namespace

KeyboardHook::KeyboardHook(QWidget& frame, std::function<void(HotKey)> onHotKey)
    : m_frame(frame), m_onHotKey(std::move(onHotKey))
{
    qApp->installEventFilter(this);
}

bool KeyboardHook::eventFilter(QObject* watched, QEvent* event)
{
    // A key comes to its window once, and then to each control up the chain that does not want it.
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (!isKey || !watched->isWindowType())
        return false;
    const auto& key = *static_cast<QKeyEvent*>(event);
    const std::optional<HotKey> hotKey = HotKeyOf(key);
    if (hotKey != HotKey::F11 && QApplication::activeModalWidget())
        return false;
    if (hotKey && !key.isAutoRepeat())
        m_onHotKey(*hotKey);
    return hotKey == HotKey::KeypadPlus && watched == m_frame.windowHandle();
}
