#pragma once

#include <QString>

#include <functional>
#include <memory>

/// The sound system. It is made, used and destroyed on the player's thread, and reports no failure.
class SoundOutput {
public:
    virtual ~SoundOutput() = default;

    /// Plays the file once, beside any others. A file that is being played goes on undisturbed.
    virtual void Play(const QString& path) = 0;
    virtual void Close(const QString& path) = 0;
};

using MakeSoundOutput = std::function<std::unique_ptr<SoundOutput>()>;

/// Plays .wav and .mp3 files; it stays quiet on a computer without a sound device.
std::unique_ptr<SoundOutput> MakeMediaOutput();
