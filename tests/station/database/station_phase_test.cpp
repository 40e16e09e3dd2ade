#include "station/database/station_phase.h"

#include <QScopeGuard>
#include <QtGlobal>

#include <gtest/gtest.h>

TEST(StationPhaseTest, AStepOutOfOrderIsReportedAndStillTaken)
{
    static int errors = 0;
    const auto usual = qInstallMessageHandler(
        [](QtMsgType type, const QMessageLogContext&, const QString&) { errors += type == QtCriticalMsg; });
    const auto restore = qScopeGuard([usual] { qInstallMessageHandler(usual); });

    StationPhase phase;
    phase.Enter(Phase::Starting);
    phase.Enter(Phase::LoaderOnly);
    EXPECT_EQ(errors, 0);
    phase.Enter(Phase::Stopping);
    EXPECT_EQ(errors, 1);
    EXPECT_TRUE(phase == Phase::Stopping);
}
