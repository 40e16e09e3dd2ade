#pragma once

#include <memory>
#include <vector>

namespace platform {

/// From now on the process ends as soon as main has returned, and takes no library down.
void LeaveLibrariesUpAtExit();

/// Keeps for ever what a thread goes on using that hangs and cannot be waited for. It may wake up at any moment, also
/// after main, and then needs the libraries too.
template <typename T>
void LeaveBehind(std::unique_ptr<T> object)
{
    static std::vector<std::unique_ptr<T>> kept;
    kept.push_back(std::move(object));
    LeaveLibrariesUpAtExit();
}

} // namespace platform
