#pragma once

#include "station/database/station_state.h"

/// Keeps messages in their queues while it lives. It leaves in force a hold that began before it.
class MessageHold {
public:
    explicit MessageHold(StationState& state) : m_hold(state.m_msgKindHold), m_wasHeld(IsHeld(state))
    {
        m_hold.SetAllOn();
    }

    ~MessageHold()
    {
        if (!m_wasHeld)
            m_hold.SetAllOff();
    }

    Q_DISABLE_COPY_MOVE(MessageHold)

    static bool IsHeld(const StationState& state) { return state.m_msgKindHold.GetByLetter(kMessKindSystem); }

private:
    s_NetMessKindFlags& m_hold;
    const bool m_wasHeld;
};
