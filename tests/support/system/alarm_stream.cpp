#include "tests/support/system/alarm_stream.h"

#include "receiver/settings/settings.h"
#include "tests/support/receiver/device_line.h"
#include "tests/support/wait_for.h"

namespace {

constexpr int kAlarmsPerPacket = 20;
constexpr int kAlarmsPerStep = 5;
constexpr int kStepMs = 10;

} // namespace

AlarmStream::AlarmStream(quint16 port) : m_port(port)
{
    start();
}

AlarmStream::~AlarmStream()
{
    requestInterruption();
    wait();
}

bool AlarmStream::Send(int count)
{
    m_wanted = m_acknowledged + count;
    return AwaitAcknowledgements();
}

void AlarmStream::Flow()
{
    m_flowing = true;
}

bool AlarmStream::Pause()
{
    m_flowing = false;
    return AwaitAcknowledgements();
}

bool AlarmStream::AwaitAcknowledgements() const
{
    return WaitFor([this] { return !m_reporting && m_acknowledged >= m_wanted; }, 60s);
}

void AlarmStream::run()
{
    while (!isInterruptionRequested()) {
        m_reporting = true;
        const int first = m_acknowledged;
        const int wanted = m_flowing ? first + kAlarmsPerStep : m_wanted.load();
        const int end = std::min({wanted, first + kAlarmsPerPacket, kMostAlarms});
        if (end > first && Report(first, end))
            m_acknowledged = end;
        m_reporting = false;
        if (m_acknowledged >= m_wanted)
            msleep(kStepMs);
    }
}

bool AlarmStream::Report(int first, int end)
{
    std::vector<DeviceMessage> alarms;
    for (int number = first; number < end; ++number) {
        alarms.push_back(ZoneEvent(1 + number % kObjects, kZoneViolated, 1 + number / kObjects));
        alarms.back().time = QDateTime::currentDateTimeUtc();
    }
    const FakeDevice device{.adminpass = kDefaultAdminPassword};
    while (!isInterruptionRequested()) {
        const auto answer =
            DeviceLine(DeviceLine::Kind::Udp, m_port).Report(device, PacketFormat::Clocked, alarms, m_patience);
        if (answer && answer->status == 0)
            return true;
    }
    return false;
}
