// Runs the real receiver and station under load, and prints each figure beside its target and its floor.
// The exit code is 0 when every target was reached, 1 when not, and 2 for a name that is no measurement.

#include "bench/system/figures.h"
#include "bench/system/site.h"
#include "platform/process.h"
#include "platform/time/time_zone.h"
#include "tests/support/temp_installation.h"

#include <QCoreApplication>
#include <QThread>

#include <cstdio>
#include <cstdlib>

namespace {

using Measurement = Figures (*)(const FullDatabase&);

const std::vector<std::pair<QString, Measurement>> kMeasurements = {
    {"rate", MeasureRate},   {"delay", MeasureDelay}, {"connections", MeasureConnections},
    {"start", MeasureStart}, {"idle", MeasureIdling}, {"memory", MeasureMemory},
    {"save", MeasureSave},
};

void PrintLine(const QString& what, const QString& measured, const QString& target, const QString& floor,
               const char* verdict)
{
    std::printf("%-42s %-18s %-17s %-32s %s\n", qPrintable(what), qPrintable(measured), qPrintable(target),
                qPrintable(floor), verdict);
    std::fflush(stdout);
}

void PrintMachineLoad()
{
    double load = 0;
    if (getloadavg(&load, 1) == 1)
        std::printf("%d cores, load average %.1f\n", QThread::idealThreadCount(), load);
}

/// False when a target was missed.
bool PrintFigures(const Figures& figures)
{
    for (const auto& [what, measured, target, floor, reached] : figures)
        PrintLine(what, measured, target, floor, !reached ? "" : *reached ? "ok" : "MISSED");
    return std::ranges::all_of(figures, [](const Figure& figure) { return figure.reached.value_or(true); });
}

bool Run(const QStringList& names)
{
    PrintMachineLoad();
    std::puts("Making a database with 16,000 objects and 500,000 journal rows...");
    std::fflush(stdout);
    const FullDatabase database;

    PrintLine("what", "measured", "target", "floor", "");
    bool allReached = true;
    for (const auto& [name, measure] : kMeasurements) {
        if (names.contains(name))
            allReached = PrintFigures(measure(database)) && allReached;
    }
    return allReached;
}

} // namespace

int main(int argc, char** argv)
{
    platform::FixTimeZone();
    const QCoreApplication application(argc, argv);
    QStringList known;
    for (const auto& [name, measure] : kMeasurements)
        known << name;
    const QStringList asked = QCoreApplication::arguments().mid(1);
    if (!std::ranges::all_of(asked, [&known](const QString& name) { return known.contains(name); })) {
        std::fprintf(stderr, "The measurements are: %s\n", qPrintable(known.join(' ')));
        return 2;
    }

    platform::RaiseOpenFilesLimit();
    const TempInstallation installation;
    try {
        return Run(asked.isEmpty() ? known : asked) ? 0 : 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "The measurement failed: %s\n", error.what());
        return 1;
    }
}
