#pragma once

class Database;

/// Lets Contact ID messages (type 93) through the mail filter of every notification list that is switched on,
/// and marks the objects concerned as changed. All or nothing; throws DatabaseError.
void DB_FeedbackMailFilters_AddType93(Database& db);
