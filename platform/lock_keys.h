#pragma once

#include <QtGlobal>

#include <functional>
#include <memory>

namespace platform {

struct LockKeys {
    bool caps = false;
    bool num = false;
    bool scroll = false;
};

/// Reports the keyboard's three lamps at once and then whenever one changes. Without an X display it reports nothing.
class LockKeysWatch {
public:
    explicit LockKeysWatch(std::function<void(LockKeys)> report);
    ~LockKeysWatch();
    Q_DISABLE_COPY_MOVE(LockKeysWatch)

private:
    class Keyboard;

    std::unique_ptr<Keyboard> m_keyboard;
};

} // namespace platform
