#pragma once

#include "station/database/station_state.h"

/// Takes a station without a runtime through the phases of a start.
inline void EnterWork(StationState& state)
{
    for (const Phase phase : {Phase::Starting, Phase::ShiftBegins, Phase::Working})
        state.m_phase.Enter(phase);
}
