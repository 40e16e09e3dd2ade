#pragma once

#include <QStringList>

class Database;

/// Leaves exactly the default message types, with their default texts, colours and acknowledgement flags.
/// The sounds and colours that operators chose for them stay, and so does an acknowledgement that they have asked for.
/// Returns the types of which an operator's text or flag is lost, as the operator should read it.
QStringList RefreshMessageTypes(Database& db);

/// For every start of the server: the default message types that the table lacks. All others stay as they are.
void AddNewMessageTypes(Database& db);

/// A database without groups gets group 1 and those of its objects, all shown on the server. A group without a row is
/// disabled: the journal and the lamp panel then hide its objects.
void WriteFirstGroups(Database& db);

/// Resets the bus actions, the built-in device types and the colours, and adds the default event texts of those
/// Contact ID device types that have none. A database without groups or object types gets the first ones.
void WriteDefaultRows(Database& db);
