#pragma once

#include <chrono>

namespace platform {

/// What lies between the programs and the operator's ear.
enum class SoundPath {
    Works,
    Stuck,    ///< The sound server does not answer. Whoever plays something waits with it.
    NoDevice, ///< Nor would anybody notice: sounds are then played into nothing.
    Muted,    ///< Or turned down until nobody hears it. For all programs, or for this one.
};

/// Asks the sound server, or looks for a sound card where there is none. Waits for an answer for up to `patience`.
SoundPath FindSoundPath(std::chrono::milliseconds patience);

} // namespace platform
