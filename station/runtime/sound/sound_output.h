#pragma once

#include "platform/sound_path.h"

#include <QString>

#include <functional>
#include <memory>

/// The sound system. It is made, used and destroyed on the player's thread, and may keep that thread waiting.
class SoundOutput {
public:
    virtual ~SoundOutput() = default;

    /// Plays the file once, beside any others. A file that is being played goes on undisturbed.
    virtual void Play(const QString& path) = 0;
    virtual void Close(const QString& path) = 0;
    /// Whether a sound would be heard now.
    virtual platform::SoundPath Path() { return platform::SoundPath::Works; }
};

using MakeSoundOutput = std::function<std::unique_ptr<SoundOutput>()>;

/// Plays .wav and .mp3 files.
std::unique_ptr<SoundOutput> MakeMediaOutput();
