/*
 * Runs the real receiver and station on a full database and returns what was measured, with a
 * limit where one applies and often the cost of the bare operation beside it. Each measurement
 * sets up its own Site, so none inherits the rows of another. Floors taken from the database are
 * timed before the programs start, so that they do not compete with them. Then UDP devices,
 * through Flood at full speed or Trickle at a fixed pace, or TCP devices send numbered alarms, and
 * a JournalWatch made before the sending tells which of them reached the journal.
 */
#include "bench/system/figures.h"

#include "bench/full_station.h"
#include "bench/system/devices.h"
#include "bench/system/floors.h"
#include "bench/system/journal_watch.h"
#include "bench/system/process_usage.h"
#include "bench/system/site.h"
#include "common/text/format_text.h"
#include "station/events/journal/journal_element.h"
#include "station/objects/event_codes.h"

#include <QCoreApplication>
#include <QTimer>

#include <future>
#include <numeric>

namespace {

constexpr int kRowsPerCommit = 100;
constexpr auto kSpacingAt200PerSecond = 5ms;
// Also limits the polling for the TCP rounds. A flood that reaches it is not an error here: it
// returns the time spent, and the count of journaled alarms shows what is missing.
constexpr auto kFloodLimit = 300s;

/// A figure that must stay below a limit.
Figure Below(const QString& what, double value, double limit, const char* format, const QString& floor)
{
    // The exact value is compared and not the printed one, so 0.6004 against a limit of 0.6 prints
    // as 0.600 and still fails.
    return {what, FormatText(format, value), "under " + FormatText(format, limit), floor, value < limit};
}

/// A count that must be complete.
Figure AllOf(const QString& what, int count, int sent)
{
    return {what, FormatText("%d of %d", count, sent), "all", {}, count == sent};
}

Figure JournaledOnce(const JournalWatch& journal, int sent)
{
    // The callers have the journal read after the last alarm, by themselves or through Trickle, so
    // that the counts are final.
    return AllOf("  journaled, and only once", journal.AlarmCount() - journal.DoubledCount(), sent);
}

/// Sends the alarms at full speed. Returns the seconds from the first packet to the last row.
double Flood(Site& site, int first, int count)
{
    // A watch for this flood alone, because its rows are compared with the count of this flood.
    const JournalWatch journal(site);
    const Stopwatch watch;
    const UdpDevices devices(site.UdpPort(), {.first = first, .count = count});
    PollUntil([&] { return journal.RowCount() >= count; }, 100ms, kFloodLimit);
    // Taken before the pause, which only lets the last alarms arrive and must not lower the rate.
    const double seconds = watch.Seconds();
    // A few of those rows were the station's own events.
    Pause(2s);
    return seconds;
}

/// Sends 200 alarms a second. Returns, for each that was journaled, the seconds from its acknowledgement to its row.
std::vector<double> Trickle(Site& site, JournalWatch& journal, int count)
{
    UdpDevices devices(site.UdpPort(), {.count = count, .spacing = kSpacingAt200PerSecond});
    const auto allAreIn = [&] {
        // The journal is read at each poll, so a row can be noticed some 5 ms late, and the delays
        // are no finer than that.
        journal.Read();
        return devices.AreDone() && journal.AlarmCount() >= count;
    };
    // The time the sending itself needs and a minute more: 6000 alarms take 30 s, so the limit is
    // 90 s.
    PollUntil(allAreIn, 5ms, std::chrono::ceil<std::chrono::seconds>(count * kSpacingAt200PerSecond) + 60s);

    std::vector<double> delays;
    int number = 0;
    for (const auto& acknowledged : devices.Finish()) {
        // The number moves on even when an alarm is left out, which keeps it in step with the
        // times. The plan starts at 0, so an index is also the alarm number. Alarms without a row
        // or an acknowledgement have no delay, and a missing row shows up in JournaledOnce
        // instead.
        if (const auto seen = journal.SeenAt(number++); seen && acknowledged)
            delays.push_back(SecondsBetween(*acknowledged, *seen));
    }
    Require(!delays.empty(), "no alarm was journaled");
    return delays;
}

double BareRate(const FullDatabase& database, int rows)
{
    Site site(database);
    // `rows` has to be a multiple of kRowsPerCommit, or the division would drop the remainder and
    // the rate would count rows that were not written. For 100,000 rows it makes 1000 commits.
    const std::vector<double> seconds = TimeBareInserts(site.Db(), rows / kRowsPerCommit, kRowsPerCommit);
    return rows / std::reduce(seconds.begin(), seconds.end());
}

double MegabytesOfEmptyStation()
{
    Site site;
    site.LaunchStation();
    // The file appears before the station has finished starting, hence the pause before its peak
    // is read.
    Require(PollUntil([] { return QFile::exists(s_DBLocation::Default().path); }, 100ms, 60s), "no database was made");
    Pause(3s);
    return PeakMegabytes(site.StationId());
}

} // namespace

Figures MeasureRate(const FullDatabase& database)
{
    constexpr int kAlarms = 100000;
    // Measured in a Site that is gone before the next one is made, so its rows are not in the
    // journal that the station works on.
    const double bareRate = BareRate(database, kAlarms);

    Site site(database);
    site.StartPrograms();
    JournalWatch journal(site);
    // A flood of 50 s gives 2000/s, which passes as long as the bare inserts reach no more than
    // 8000/s.
    const double rate = kAlarms / Flood(site, 0, kAlarms);
    journal.Read();
    return {{"sustained alarms, packet to committed row", FormatText("%.0f/s", rate),
             FormatText("at least %.0f/s", bareRate / 4), FormatText("%.0f/s, bare inserts", bareRate),
             rate >= bareRate / 4},
            JournaledOnce(journal, kAlarms)};
}

Figures MeasureDelay(const FullDatabase& database)
{
    constexpr int kAlarms = 6000;
    Site site(database);
    // 200 commits of a single row each, the least that any alarm written by itself would cost.
    const double bareCommit = Percentile(TimeBareInserts(site.Db(), 200, 1), 99);

    site.StartPrograms();
    JournalWatch journal(site);
    const std::vector<double> delays = Trickle(site, journal, kAlarms);
    return {Below("acknowledgement to row at 200/s, 99 %", Percentile(delays, 99), 0.6, "%.3f s",
                  FormatText("%.3f s, one row and its commit", bareCommit)),
            {"  median and longest", FormatText("%.3f s, %.3f s", Percentile(delays, 50), Percentile(delays, 100))},
            JournaledOnce(journal, kAlarms)};
}

Figures MeasureConnections(const FullDatabase& database)
{
    constexpr int kDevicesPerPort = 2000;
    constexpr int kRounds = 2;
    // Six ports with 2000 devices make 12,000, and each reports once on connecting and once in
    // each of two rounds: 36,000 packets.
    constexpr int kPackets = kTcpServerCount * kDevicesPerPort * (1 + kRounds);
    Site site(database);
    site.StartPrograms();
    JournalWatch journal(site);
    std::vector<quint16> ports;
    for (int index = 0; index < kTcpServerCount; ++index)
        ports.push_back(site.TcpPort(index));

    const qint64 receiver = site.ReceiverId();
    // Taken before the first device connects, as the floor for the peak.
    const double withoutDevices = ResidentMegabytes(receiver);
    const ProcessorMeter meter(receiver);
    auto running = std::async(std::launch::async, [&] { return RunTcpDevices(ports, kDevicesPerPort, 30s, kRounds); });
    PollUntil([&] { return running.wait_for(0s) == std::future_status::ready; }, 100ms, kFloodLimit);
    // If the limit passed first, this still waits until the devices have finished.
    const TcpRounds rounds = running.get();
    const double load = meter.PercentOfOneCore();
    Pause(2s);
    journal.Read();

    // Two rounds paced at 30 s last about 60 s, so a round comes to 30 s, and the limit of 31
    // leaves one second each for answers that hold up the sending.
    return {AllOf("12,000 TCP devices: packets acknowledged", rounds.acknowledged, kPackets),
            JournaledOnce(journal, kPackets),
            Below("  receiver's peak memory", PeakMegabytes(receiver), 300, "%.0f MB",
                  FormatText("%.0f MB, without devices", withoutDevices)),
            Below("  a round of all devices took", rounds.seconds / kRounds, 31, "%.1f s", {}),
            {"  slowest answer", FormatText("%.3f s", rounds.slowestAnswer)},
            {"  receiver's share of one core", FormatText("%.0f %%", load)}};
}

Figures MeasureStart(const FullDatabase& database)
{
    // Has a Site without a database, which the station then makes itself, and is over before the
    // full one is set up.
    const double emptyStation = MegabytesOfEmptyStation();
    Site site(database);
    const double bareLoad = TimeBareLoad(site.Db());

    // Started ahead of the station, so its own start is not part of the measured seconds.
    site.StartReceiver();
    const double seconds = site.StartStation();
    Pause(2s);
    return {Below("start, to the journal and the first alarm", seconds, 10, "%.1f s",
                  FormatText("%.1f s, bare fetch of the rows", bareLoad)),
            Below("  station's peak memory", PeakMegabytes(site.StationId()), 500, "%.0f MB",
                  FormatText("%.0f MB, empty database", emptyStation))};
}

Figures MeasureIdling(const FullDatabase& database)
{
    Site site(database);
    site.StartPrograms();
    // The journal is filled with every thousandth of its 500,000 rows unacknowledged, so 500
    // alarms wait during these 15 seconds.
    const ProcessorMeter ringing(site.StationId());
    Pause(15s);
    const double whileAlarmsWait = ringing.PercentOfOneCore();

    // As an operator at another workstation would.
    site.Db().Execute("update MESS_LOG set QUIT_REASON=?, QUIT_DATE=current_timestamp, MESS_LOG_EDITING_UTC=? "
                      "where QUIT_REASON=?",
                      {kQuitByOperator, GetUtcNowTimeKey(), kQuitAwaited});
    // Gives the station time to take in the acknowledgements, so that this work does not count as
    // idling.
    Pause(5s);

    QTimer tick;
    tick.start(100ms);
    // Meters this process, which does nothing in that minute but wait and serve the timer.
    const ProcessorMeter bareLoop(QCoreApplication::applicationPid());
    const ProcessorMeter station(site.StationId());
    const ProcessorMeter receiver(site.ReceiverId());
    // The snapshot of the lamps comes once a minute.
    Pause(60s);
    const double bareTimer = bareLoop.PercentOfOneCore();
    const QString floor = FormatText("%.2f %%, a bare 100 ms timer", bareTimer);
    // What a wake-up costs differs from machine to machine.
    const double limit = std::max(1.0, 6 * bareTimer);
    return {Below("idle station, of one core", station.PercentOfOneCore(), limit, "%.2f %%", floor),
            {"  while 500 alarms wait and it rings", FormatText("%.2f %%", whileAlarmsWait)},
            Below("idle receiver, of one core", receiver.PercentOfOneCore(), limit, "%.2f %%", floor)};
}

Figures MeasureMemory(const FullDatabase& database)
{
    // As many as an hour brings at 100 a second.
    constexpr int kAlarms = 100 * 3600;
    // By the last run every bounded list is full, and every row of the journal in memory waits for acknowledgement.
    constexpr int kRuns = 4;
    // What the allocator holds back differs from run to run.
    constexpr double kSlack = 10;

    Site site(database);
    site.StartPrograms();
    JournalWatch journal(site);
    std::vector<double> station;
    std::vector<double> receiver;
    for (int run = 0; run < kRuns; ++run) {
        // Each run goes on where the one before ended, so no alarm number comes twice. The last is
        // 1,439,999, with zone 90, well below kLastAlarmNumber.
        Flood(site, run * kAlarms, kAlarms);
        Pause(5s);
        station.push_back(ResidentMegabytes(site.StationId()));
        receiver.push_back(ResidentMegabytes(site.ReceiverId()));
    }
    journal.Read();

    const auto growth = [](const char* what, const std::vector<double>& after) {
        // Only the last run is judged, since the earlier ones may still fill the lists: 400, 480,
        // 500 and 505 MB give +5 and pass.
        return Below(what, after[kRuns - 1] - after[kRuns - 2], kSlack, "%+.0f MB",
                     FormatText("%.0f MB after the first run", after[0]));
    };
    return {growth("fourth run of 360,000: station grew by", station),
            growth("  receiver grew by", receiver),
            {"  peak of station and receiver",
             FormatText("%.0f MB, %.0f MB", PeakMegabytes(site.StationId()), PeakMegabytes(site.ReceiverId()))},
            JournaledOnce(journal, kRuns * kAlarms)};
}

Figures MeasureSave(const FullDatabase& database)
{
    constexpr int kRowsShort = 500;
    constexpr int kAlarms = 8000;
    Site site(database);
    site.StationSettings().m_bLogAutoSave = true;
    // Takes out the rows with the lowest ids, so the journal is 500 short of full and the alarms
    // sent below carry it past that mark early on.
    site.Db().Execute("delete from MESS_LOG order by MESSAGE_ID rows ?", {kRowsShort});

    site.StartPrograms();
    JournalWatch journal(site);
    const std::vector<double> delays = Trickle(site, journal, kAlarms);
    // Without this check the longest wait could come from a run in which no save took place. More
    // than one save fails it too.
    Require(site.Db().QueryInt("select count(*) from MESS_LOG where MESS_TYPE = ?", {kSysJournalAutoSaved}) == 1,
            "the journal was not saved while the alarms came");
    // Shown without a limit. The 100th percentile is the longest delay of all.
    return {{"automatic save: longest wait of an alarm", FormatText("%.1f s", Percentile(delays, 100))},
            JournaledOnce(journal, kAlarms)};
}
