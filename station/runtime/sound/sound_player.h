#pragma once

#include "station/runtime/sound/sound_output.h"

/// Plays sound files on a thread of its own, so that nobody waits for the sound system, not even at the exit. The
/// requests are carried out every 300 ms in the order of their paths, and of several for one file only the last. What
/// could not be heard is played once more when the sound is back. Any thread may ask.
class SoundPlayer {
public:
    explicit SoundPlayer(MakeSoundOutput makeOutput);
    ~SoundPlayer();

    /// A file that does not exist is passed over.
    void Play(const QString& path);
    void Close(const QString& path);

    /// As far as is known: it is looked at before every sound, and now and then without one.
    platform::SoundPath Path() const;

    /// Silences everything for good; what has not been played yet is dropped.
    void Stop();

private:
    class Worker;

    std::unique_ptr<Worker> m_worker;
};
