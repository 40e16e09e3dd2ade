#pragma once

#include <memory>
#include <vector>

namespace platform {

/// Keeps for ever what a thread goes on using that hangs and cannot be waited for.
template <typename T>
void LeaveBehind(std::unique_ptr<T> object)
{
    static auto& kept = *new std::vector<std::unique_ptr<T>>;
    kept.push_back(std::move(object));
}

} // namespace platform
