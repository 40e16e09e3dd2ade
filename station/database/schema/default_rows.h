#pragma once

class Database;

/// Leaves exactly the default message types, with their default texts, colours and acknowledgement flags.
/// The sounds and colours that operators chose for them stay.
void RefreshMessageTypes(Database& db);

/// Resets the bus actions, the built-in device types and the colours, and adds the default event texts of those
/// Contact ID device types that have none.
void WriteDefaultRows(Database& db);

/// What only a new database gets: without a group the journal hides every message, and without an object type
/// no object card can be saved.
void WriteFirstGroupAndObjectType(Database& db);
