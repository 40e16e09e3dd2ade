#pragma once

#include "station/console/view/view_tool.h"

#include <functional>

/// Picks the hot keys out of the keys of all the program's windows. Under a modal dialog only F11 works.
class KeyboardHook : public QObject {
public:
    KeyboardHook(QWidget& frame, std::function<void(HotKey)> onHotKey);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    QWidget& m_frame;
    const std::function<void(HotKey)> m_onHotKey;
};
