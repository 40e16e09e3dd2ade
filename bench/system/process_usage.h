#pragma once

#include "bench/system/stopwatch.h"

#include <QtGlobal>

/// Resident memory, shared libraries included, in millions of bytes.
double ResidentMegabytes(qint64 process);
/// The most that the process has had since its start.
double PeakMegabytes(qint64 process);

/// How busy all threads of a process have been since this object was made.
class ProcessorMeter {
public:
    explicit ProcessorMeter(qint64 process) : m_process(process), m_before(ProcessorSeconds()) {}

    double PercentOfOneCore() const { return 100 * (ProcessorSeconds() - m_before) / m_watch.Seconds(); }

private:
    double ProcessorSeconds() const;

    const qint64 m_process;
    const double m_before;
    const Stopwatch m_watch;
};
