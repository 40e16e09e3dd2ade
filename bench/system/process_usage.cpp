#include "bench/system/process_usage.h"

#include <QFile>
#include <QRegularExpression>

#include <ctime>
#include <stdexcept>

namespace {

[[noreturn]] void ThrowEnded()
{
    throw std::runtime_error("a program has ended while it was being measured");
}

double StatusMegabytes(qint64 process, const QString& field)
{
    QFile status(QString("/proc/%1/status").arg(process));
    const QString text = status.open(QIODevice::ReadOnly) ? status.readAll() : QByteArray();
    const auto kibibytes = QRegularExpression(field + R"(:\s*(\d+) kB)").match(text);
    if (!kibibytes.hasMatch())
        ThrowEnded();
    return kibibytes.captured(1).toDouble() * 1024 / 1e6;
}

} // namespace

double ResidentMegabytes(qint64 process)
{
    return StatusMegabytes(process, "VmRSS");
}

double PeakMegabytes(qint64 process)
{
    return StatusMegabytes(process, "VmHWM");
}

double ProcessorMeter::ProcessorSeconds() const
{
    clockid_t clock{};
    timespec time{};
    // The id of a program that has ended is 0, which would stand for this process.
    if (m_process == 0 || clock_getcpuclockid(pid_t(m_process), &clock) != 0 || clock_gettime(clock, &time) != 0)
        ThrowEnded();
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}
