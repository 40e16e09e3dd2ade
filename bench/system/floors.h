#pragma once

#include <vector>

class Database;

// What the database alone needs, with no station running.

/// Calls the journal's insert procedure and returns the seconds that each transaction took.
std::vector<double> TimeBareInserts(Database& db, int transactions, int rowsPerTransaction);

/// The seconds for fetching all objects and all journal rows, which are then thrown away.
double TimeBareLoad(Database& db);
