#pragma once

#include <functional>

/// Calls `apply`, which sets the program's own style, colours and font, now and each time that the desktop changes its
/// own: it sets those in running programs too.
void KeepOwnLook(std::function<void()> apply);
