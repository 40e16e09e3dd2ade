#pragma once

#include "station/database/sql_value.h"

#include <map>

class Database;

/// An object's values by the upper-case column names of DB_ObjColumnsCatalogue.
using ObjectColumnValues = std::map<QString, SqlValue>;

/// The 127 arguments of pr_UPDATE_OBJECT_TABLEZ; a column without a value is NULL. Throws DatabaseError for an
/// empty text in place of a number.
SqlParams DB_ObjTablesValueList(const ObjectColumnValues& values);

/// Writes the object's row in each of its five tables, all or nothing. Throws DatabaseError.
void DB_WriteObjectRecord(Database& db, const ObjectColumnValues& values);
