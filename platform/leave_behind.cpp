#include "platform/leave_behind.h"

#include <cstdio>
#include <cstdlib>

namespace platform {

void LeaveLibrariesUpAtExit()
{
    const auto endNow = [](int exitCode, void*) {
        std::fflush(nullptr);
        std::_Exit(exitCode);
    };
    // The last one registered runs first, before the libraries' own.
    ::on_exit(endNow, nullptr);
}

} // namespace platform
