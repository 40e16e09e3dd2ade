#include "station/database/station_phase.h"

#include <QDebug>

#include <algorithm>
#include <utility>

namespace {

constexpr std::pair<Phase, Phase> kSteps[] = {
    {Phase::Off, Phase::Starting},   {Phase::Starting, Phase::ShiftBegins}, {Phase::Starting, Phase::LoaderOnly},
    {Phase::Starting, Phase::Off},   {Phase::ShiftBegins, Phase::Working},  {Phase::Working, Phase::Stopping},
    {Phase::LoaderOnly, Phase::Off}, {Phase::Stopping, Phase::Off},
};

} // namespace

void StationPhase::Enter(Phase next)
{
    const Phase before = std::exchange(m_now, next);
    if (std::ranges::count(kSteps, std::pair(before, next)) == 0)
        qCritical("The station went from phase %d to phase %d.", int(before), int(next));
}
