#pragma once

#include <QStringList>

class Database;

// Conversions of data that earlier versions kept in another shape. Each copies in one transaction and gives up
// the old column or table only after that.

// These fill a column that has just been added (ColumnDefinition::fill).
void DeriveQuitReasons(Database& db);
void CopyObjectDeletionFlags(Database& db);
void CopyEventCodeDeletionFlags(Database& db);

/// Turns the old weekday, Saturday, Sunday and holiday windows into the eight packed day columns. Throws.
void ConvertOldSchedules(Database& db);

/// Runs the conversions that the station can work without. Returns a line for each one that failed; its old data
/// is then still in place.
QStringList ConvertOldData(Database& db);

/// Gives sounds that were stored without them their size, checksum and extension. Throws.
void DescribeStoredSounds(Database& db);
