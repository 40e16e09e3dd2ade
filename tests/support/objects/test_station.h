#pragma once

#include "station/core/pictures/picture_store.h"
#include "station/database/station_state.h"
#include "station/objects/object_edit_request.h"
#include "station/objects/reference_data.h"
#include "tests/support/station/scripted_operator.h"

/// Puts an object into the database, so that every workstation's next poll finds it.
void StoreTestObject(Database& db, s_ObjAddr address, const ObjectConfig& object = {},
                     const ObjectIntervals& intervals = {});

/// A workstation with its database open and its reference data loaded. Nothing else is started.
struct TestStation {
    /// The server, on a new database.
    TestStation();
    /// A client on the server's database, at whose configurator sits an operator with every right.
    TestStation(const TestStation& server, quint8 workstation);

    /// Polls and reloads; a failure fails the test.
    void Reload();
    /// Stores the object and reloads.
    CObjectCondition& AddObject(s_ObjAddr address, const ObjectConfig& object = {},
                                const ObjectIntervals& intervals = {});
    /// Null when the list has none.
    CObjectCondition* Object(s_ObjAddr address) { return data.m_Objects.m_a_ConditionsNP_GetRawPtr(address); }

    StationState state;
    Database& db = state.m_db;
    ReferenceData data;
    ScriptedOperator ui;
    ObjectPictureStore pictures{state.m_settings, ui};
};
