#pragma once

#include <QString>

namespace platform {

/// What the X display's window manager calls itself; empty without one.
QString WindowManagerName();

} // namespace platform
