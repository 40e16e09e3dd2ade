#pragma once

#include "common/threads/event_thread.h"
#include "common/threads/mutexed.h"
#include "platform/time/timer.h"
#include "station/runtime/sound/sound_output.h"

#include <atomic>
#include <map>

/// Plays sound files on a thread of its own, so that nobody waits for the sound system. The requests are carried out
/// every 300 ms in the order of their paths, and of several for one file only the last. Any thread may ask.
class SoundPlayer {
public:
    explicit SoundPlayer(MakeSoundOutput makeOutput);
    ~SoundPlayer() { Stop(); }

    /// A file that does not exist is passed over.
    void Play(const QString& path) { Ask(path, Request::Play); }
    void Close(const QString& path) { Ask(path, Request::Close); }

    /// Silences everything for good; what has not been played yet is dropped.
    void Stop();

private:
    enum class Request { Play, Close };

    void Ask(const QString& path, Request request);
    void CarryOutRequests();

    const MakeSoundOutput m_makeOutput;
    s_MutexedValue<std::map<QString, Request>> m_requests;
    std::atomic<bool> m_quit = false;
    std::unique_ptr<SoundOutput> m_output; ///< For the thread alone; made for the first sound.
    const std::chrono::milliseconds m_firstTurn = platform::MonotonicNow();
    platform::Timer* m_turn = nullptr; ///< The thread's; runs only while a request waits.
    EventThread m_thread{"sounds"};
};
