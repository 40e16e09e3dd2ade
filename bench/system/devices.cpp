/*
 * Plays alarm devices against a running receiver, over UDP and over TCP. Both ways end in
 * ReportAlarm, which derives the object, its IMEI and the zone from the alarm number alone. The
 * UDP threads draw numbers from one shared counter and repeat a packet until it is accepted or
 * they are stopped. The TCP run gives each port a thread and a range of objects of its own, and
 * counts a failure instead of repeating. A barrier lets the paced rounds begin together and keeps
 * connections open until the last port is done.
 */
#include "bench/system/devices.h"

#include "bench/full_station.h"
#include "receiver/settings/settings.h"

#include <QDateTime>

#include <barrier>
#include <future>

namespace {

// Each waits for its answer before it sends again, and one alone is slower than the station.
constexpr int kUdpSenders = 3;
constexpr auto kUdpPatience = 500ms;
constexpr auto kTcpPatience = 5s;
constexpr int kMostTcpFailures = 20;

// Too many failures end either loop early, yet both waits at the barrier are still reached. A
// return before them would leave the other ports waiting for ever.
TcpRounds RunDevicesOfPort(quint16 port, int first, int count, std::chrono::seconds period, int rounds,
                           std::barrier<>& together)
{
    std::deque<DeviceLine> lines;
    TcpRounds result;
    int failures = 0;
    const auto report = [&](int device, int round) {
        const Stopwatch watch;
        // Round 1, first 2000 and device 5 give 18005, which is object 2006 with zone 2.
        const int number = round * kObjectCount + first + device;
        ++(ReportAlarm(lines[std::size_t(device)], number, kTcpPatience) ? result.acknowledged : failures);
        result.slowestAnswer = std::max(result.slowestAnswer, watch.Seconds());
    };

    for (int device = 0; device < count && failures < kMostTcpFailures; ++device) {
        lines.emplace_back(DeviceLine::Kind::Tcp, port);
        report(device, 0);
    }
    together.arrive_and_wait();

    const Stopwatch watch;
    const auto spacing = std::chrono::microseconds(period) / count;
    // `lines` is shorter than `count` only if the failures reached their limit above, and then
    // this loop does not run, so the index stays in range.
    for (int turn = 0; turn < rounds * count && failures < kMostTcpFailures; ++turn) {
        // Deadlines count from the common start, so one slow answer does not push back all later
        // ones. A period of 30 s for 2000 devices gives one report every 15 ms.
        std::this_thread::sleep_until(watch.Start() + (turn + 1) * spacing);
        report(turn % count, 1 + turn / count);
    }
    result.seconds = watch.Seconds();
    // Nobody hangs up while others still report.
    together.arrive_and_wait();
    return result;
}

} // namespace

bool ReportAlarm(DeviceLine& line, int number, std::chrono::milliseconds patience)
{
    const int object = number % kObjectCount + 1;
    const FakeDevice device{.adminpass = kDefaultAdminPassword, .id = ImeiOfObject(object)};
    DeviceMessage alarm = ZoneEvent(quint16(object), kZoneViolated, number / kObjectCount + 1);
    alarm.time = QDateTime::currentDateTimeUtc();
    const auto answer = line.Report(device, PacketFormat::Clocked, {alarm}, patience);
    // False both when no answer came in time and when the receiver answered with another status.
    return answer && answer->status == 0;
}

UdpDevices::UdpDevices(quint16 port, const Plan& plan) : m_port(port), m_plan(plan), m_times(std::size_t(plan.count))
{
    for (int i = 0; i < kUdpSenders; ++i)
        m_threads.emplace_back([this](const std::stop_token& stop) { Run(stop); });
}

const std::vector<std::optional<RealClock::time_point>>& UdpDevices::Finish()
{
    // Destroying a jthread asks it to stop and joins it, so afterwards nobody writes to m_times.
    // Alarms not acknowledged by then keep an empty time.
    m_threads.clear();
    return m_times;
}

void UdpDevices::Run(const std::stop_token& stop)
{
    std::optional<DeviceLine> line(std::in_place, DeviceLine::Kind::Udp, m_port);
    // The atomic counter hands each index to one thread, so the threads write to different
    // elements of m_times and need no lock.
    for (int index = m_next++; index < m_plan.count && !stop.stop_requested(); index = m_next++) {
        // With no spacing this moment has already passed, and the packet goes out at once.
        std::this_thread::sleep_until(m_watch.Start() + index * m_plan.spacing);
        while (!ReportAlarm(*line, m_plan.first + index, kUdpPatience)) {
            if (stop.stop_requested())
                return;
            // On the old line a late answer would be taken for that of the next packet.
            line.emplace(DeviceLine::Kind::Udp, m_port);
        }
        m_times[std::size_t(index)] = RealClock::now();
        ++m_acknowledged;
    }
}

TcpRounds RunTcpDevices(const std::vector<quint16>& ports, int perPort, std::chrono::seconds period, int rounds)
{
    std::barrier together(std::ssize(ports));
    std::vector<std::future<TcpRounds>> running;
    for (const quint16 port : ports) {
        const int first = int(running.size()) * perPort;
        running.push_back(
            std::async(std::launch::async, RunDevicesOfPort, port, first, perPort, period, rounds, std::ref(together)));
    }
    TcpRounds all;
    for (auto& port : running) {
        const TcpRounds result = port.get();
        all.acknowledged += result.acknowledged;
        // The ports run side by side, so the longest time counts and not the sum.
        all.seconds = std::max(all.seconds, result.seconds);
        all.slowestAnswer = std::max(all.slowestAnswer, result.slowestAnswer);
    }
    return all;
}
