#pragma once

#include "common/threads/tick_timer.h"
#include "common/tri_state.h"

#include <QByteArray>

#include <mutex>

/// Whether the receiver program is there, judged by its status objects and its alarms. Thread-safe.
class ReceiverPresence {
public:
    /// Takes the payload of a status frame. Anything but the receiver's periodic status object is ignored.
    void HandleStatus(const QByteArray& json);
    void NoteAlive();
    /// Calls a receiver that has been silent for 10 s lost. One that was never heard stays unknown.
    void Supervise();

    /// To be polled for what the operator must be told.
    s_MutexedTriState& LinkState() { return m_linkState; }
    /// Runs from the last sign of life; expired until the first.
    const s_MutexedTickTimer& AliveTimer() const { return m_aliveTimer; }

private:
    std::mutex m_mutex; ///< Keeps a verdict of silence from overwriting a sign of life that came meanwhile.
    s_MutexedTriState m_linkState;
    s_MutexedTickTimer m_aliveTimer{std::chrono::seconds(10)};
};
