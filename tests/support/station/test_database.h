#pragma once

#include "station/database/station_state.h"

#include <gtest/gtest.h>

/// Puts a private copy of a newly created station database (emergency chief's password "1") at `path`, by default the
/// installation's own database file, and returns the path. The database is created once per build of the schema code.
QString CopyTestDatabase(const QString& path = s_DBLocation::Default().path);

/// Opens `db` on such a copy in the installation's own place. A second connection opens `db.Location()`.
void OpenTestDatabase(Database& db);

/// A server workstation whose database is open. Nothing is loaded or started.
class DatabaseTest : public testing::Test {
protected:
    DatabaseTest() { OpenTestDatabase(db); }

    StationState state;
    Database& db = state.m_db;
};
