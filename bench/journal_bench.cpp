// Times the start and the work of a station with 16,000 objects and a full journal of 500,000 rows.

#include "bench/full_station.h"
#include "platform/time/time_zone.h"
#include "station/database/station_state.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"
#include "tests/support/station/alarm_records.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/work_phase.h"
#include "tests/support/temp_installation.h"

#include <QCoreApplication>

#include <sys/resource.h>

#include <cstdio>

namespace {

// Works with a state and a connection of its own, which are gone when it returns, so main then
// times the start of a station that has nothing in memory yet.
void MakeDatabase()
{
    ScriptedOperator ui;
    StationState state;
    ReferenceData data;
    Database& db = state.m_db;
    // The journal is filled by a single statement for all its rows, which a timeout could cut off.
    db.SetStatementTimeout(Database::kNoTimeout);
    Measure("create the database", [&] { return CreateBenchDatabase(db); });
    Measure("store the objects", [&] { return StoreAllObjects(db); });
    // Done here so that the load of the objects timed in main does not include the placing of the
    // lamps.
    Measure("place their lamps", [&] { return LoadAllReferenceData(data, state, ui); });
    Measure("fill the journal", [&] { return FillJournal(db); });
}

void ReceiveAlarmOfEveryObject(MessageProcessor& processor)
{
    // One pass spans the alarms of all objects and ends when the function returns.
    const MessageProcessor::IntakePass pass(processor);
    for (int number = 1; number <= s_ObjAddr::kMaxObjectNumber; ++number)
        processor.ProMes_ProcessAlarmRecord(AlarmRecord(AddressOfObject(number), kMessZoneAlarm, 1));
}

long PeakMegabytes()
{
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes. It is the highest use since the process began, so it
    // includes the making of the database.
    return usage.ru_maxrss / 1024;
}

} // namespace

int main(int argc, char** argv)
{
    platform::FixTimeZone();
    const QCoreApplication application(argc, argv);
    // Made before the database, which both MakeDatabase and the later Open look for at the default
    // location.
    const TempInstallation installation;
    MakeDatabase();

    ScriptedOperator ui;
    StationState state;
    ReferenceData data;
    Journal journal(state, data, ui);
    MessageProcessor processor(state, data, journal, ui);
    // Set before the first load, to the number of rows that FillJournal writes.
    state.m_settings.m_dwdRowsInWatcherGrid = kJournalRows;
    EnterWork(state);
    state.m_db.Open(s_DBLocation::Default());

    const auto measure = [&](const char* what, const std::function<void()>& work) {
        Measure(what, [&] {
            work();
            // A notice to the operator counts as a failure and ends the program. The texts are not
            // cleared in between, so each step also vouches for those before it.
            return ui.NoticeTexts().isEmpty();
        });
    };
    const auto load = [&] { journal.safe_LoadNewWatcherMessagesFromBase(); };
    measure("load the objects", [&] { LoadAllReferenceData(data, state, ui); });
    measure("load the journal", [&] { journal.Reload(); });
    measure("the load a second later", load);
    measure("and the next", load);
    measure("filter anew", [&] { journal.Rows().Refilter(); });
    measure("an alarm of every object", [&] { ReceiveAlarmOfEveryObject(processor); });
    measure("load their rows", load);
    // Nothing was received since the load before, so this shows what a load costs when it finds no
    // new rows.
    measure("and the next", load);
    std::printf("%d rows in memory, %d of them waiting; at most %ld MB in use\n", journal.Rows().TotalCount(),
                journal.Rows().UnquitedCount(), PeakMegabytes());
}
