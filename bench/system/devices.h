#pragma once

#include "bench/system/stopwatch.h"
#include "common/obj_addr.h"
#include "tests/support/receiver/device_line.h"

#include <atomic>
#include <thread>

// Alarms are numbered from 0 and go round all objects, with the next zone in each round. No two are alike, so none is
// taken for a repeat, and a journal row tells which one it is.
constexpr int kObjectCount = s_ObjAddr::kMaxObjectNumber;
constexpr int kLastAlarmNumber = kObjectCount * 200 - 1;

constexpr int AlarmNumberOf(int object, int zone)
{
    return (zone - 1) * kObjectCount + object - 1;
}

/// Sends the alarm in a packet of its own, from the device of its object. True when the receiver has accepted it.
bool ReportAlarm(DeviceLine& line, int number, std::chrono::milliseconds patience);

/// Devices that report a run of alarms over UDP in threads of their own, and repeat a packet until it is acknowledged.
class UdpDevices {
public:
    struct Plan {
        int first = 0;
        int count = 0;
        std::chrono::microseconds spacing{0}; ///< None is full speed.
    };

    UdpDevices(quint16 port, const Plan& plan);

    bool AreDone() const { return m_acknowledged == m_plan.count; }
    /// Stops the devices and tells, for each alarm of the plan, when its acknowledgement came.
    const std::vector<std::optional<RealClock::time_point>>& Finish();

private:
    void Run(const std::stop_token& stop);

    const quint16 m_port;
    const Plan m_plan;
    const Stopwatch m_watch;
    std::vector<std::optional<RealClock::time_point>> m_times;
    std::atomic<int> m_next = 0;
    std::atomic<int> m_acknowledged = 0;
    std::vector<std::jthread> m_threads;
};

struct TcpRounds {
    int acknowledged = 0;
    double seconds = 0; ///< Of the paced rounds.
    double slowestAnswer = 0;
};

/// Connects `perPort` devices to each port, and they report at once. Then, all staying connected, each reports once per
/// `period` for that many rounds. No packet is repeated.
TcpRounds RunTcpDevices(const std::vector<quint16>& ports, int perPort, std::chrono::seconds period, int rounds);
