#include "station/database/station_phase.h"
#include "tests/support/reported_lines.h"

#include <gtest/gtest.h>

TEST(StationPhaseTest, AStepOutOfOrderIsReportedAndStillTaken)
{
    const ReportedLines reported;
    const auto errors = [&reported] { return reported.With("went from phase").size(); };
    StationPhase phase;
    phase.Enter(Phase::Starting);
    phase.Enter(Phase::LoaderOnly);
    EXPECT_EQ(errors(), 0);
    phase.Enter(Phase::Stopping);
    EXPECT_EQ(errors(), 1);
    EXPECT_TRUE(phase == Phase::Stopping);
}
