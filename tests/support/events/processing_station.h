#pragma once

#include "common/alarm_record.h"
#include "station/database/station_state.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "tests/support/events/recorded_outputs.h"
#include "tests/support/station/alarm_records.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

/// A working workstation without windows, timers or workers: a real database with its reference data loaded, the
/// journal and the processor. Operator `kOperatorNumber` is on shift with every right.
struct ProcessingStation {
    static constexpr quint16 kOperatorNumber = 7;

    /// The server, on a new database in the test's installation folder.
    ProcessingStation();
    /// A client with every right on the server's database. It loads the objects that have been added so far.
    ProcessingStation(ProcessingStation& server, quint8 workstation);

    /// Stores an object with 16 zones, as changed by `configure`, and puts it into the list.
    CObjectCondition& AddObject(s_ObjAddr address, const std::function<void(ObjectConfig&)>& configure = {},
                                const ObjectIntervals& intervals = {});
    /// Processes `AlarmRecord(...)`.
    bool Receive(s_ObjAddr address, quint16 code, std::optional<quint8> zone = {}, std::optional<quint8> user = {});
    /// Processes, and forgets, the copies that `sender` has made for this workstation.
    void TakeCopiesFrom(ProcessingStation& sender);

    /// MESS_LOG, oldest first.
    std::vector<CJournalElement> StoredRows();
    std::vector<int> StoredCodes();
    QString TextOf(const CJournalElement& row) const;

    StationState state;
    Database& db = state.m_db;
    ReferenceData data;
    ScriptedOperator ui;
    RecordedOutputs outputs;
    Journal journal{state, data, ui};
    MessageProcessor processor{state, data, journal, ui};

private:
    void Start();
};

/// A base of its own, so that the clock is there before the station's timers.
struct WithTestClock {
    TestClock clock;
};

/// A server under a clock that only the test moves.
class EventsTest : public testing::Test, public WithTestClock, public ProcessingStation {};
