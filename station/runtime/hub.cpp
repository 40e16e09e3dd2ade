#include "station/runtime/hub.h"

#include "station/database/station_state.h"

StationPart::StationPart(const StationContext& station) : m_station(station)
{
    station.hub.Join(*this);
}

Hub::Hub(const StationState& state) : m_state(state)
{
    Every(1s, During::WorkOrLoader, [this] { ApplySettings(); });
}

void Hub::Every(std::chrono::milliseconds period, During phases, std::function<void()> step)
{
    m_steps.emplace_back(period, phases, [this, step = std::move(step)] {
        if (!m_state.m_db.InTransaction())
            step();
    });
}

void Hub::ApplySettings()
{
    for (StationPart* part : m_parts)
        part->ApplySettings();
}

void Hub::BeginWork()
{
    ApplySettings();
    for (StationPart* part : m_parts)
        part->BeginWork();
    for (Step& step : m_steps) {
        if (step.phases == During::WorkOrLoader || m_state.m_phase == Phase::Working)
            step.timer.StartOnBeat(step.period);
    }
}

void Hub::StopInput()
{
    for (Step& step : m_steps)
        step.timer.Stop();
    for (StationPart* part : m_parts)
        part->StopInput();
}

void Hub::EndWork()
{
    for (StationPart* part : m_parts)
        part->EndWork();
}
