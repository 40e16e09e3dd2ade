#include "station/runtime/hub.h"

#include "station/database/connection.h"

StationPart::StationPart(const StationContext& station) : m_station(station)
{
    station.hub.Join(*this);
}

Hub::Hub(const Database& db) : m_db(db)
{
    Every(1s, [this] { ApplySettings(); });
}

void Hub::Every(std::chrono::milliseconds period, std::function<void()> step)
{
    m_steps.emplace_back(period, [this, step = std::move(step)] {
        if (!m_db.InTransaction())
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
    for (Step& step : m_steps)
        step.timer.StartOnBeat(step.period);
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
