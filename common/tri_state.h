#pragma once

#include <mutex>

class s_TickTimer;

/// Whether a peer is there. Any thread sets it; one polls it for what the operator must be told.
class s_MutexedTriState {
public:
    enum class State { Unknown = 0, Lost = 1, Present = 2 };
    enum class Report { Nothing = 0, Lost = 1, Restored = 2 };

    /// With `quiet` the change itself is not reported.
    void SetLost(bool quiet = false);
    void SetPresent(bool quiet = false);
    State Get() const;

    /// A return is reported once. A loss is reported at once and again every period of `repeat` while it lasts;
    /// a peer that has not shown itself within the first period counts as lost.
    Report Poll(s_TickTimer& repeat);

private:
    mutable std::mutex m_mutex;
    State m_state = State::Unknown;
    Report m_pending = Report::Nothing;
};
