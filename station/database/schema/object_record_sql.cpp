/*
 * Turns an object's named values into the positional arguments of the save procedure and calls it.
 */
#include "station/database/schema/object_record_sql.h"

#include "station/database/connection.h"
#include "station/database/schema/object_columns.h"

SqlParams DB_ObjTablesValueList(const ObjectColumnValues& values)
{
    SqlParams params;
    params.reserve(DB_ObjColumnsCatalogue().size());
    // The same catalogue declares the parameters, so its order puts each value in place. Names
    // outside it are ignored.
    for (const ColumnDefinition& column : DB_ObjColumnsCatalogue()) {
        const auto found = values.find(column.name);
        params.push_back(found == values.end() ? SqlValue() : found->second);
        // An empty text is kept for VARCHAR(100) but refused for SMALLINT.
        if (params.back() == SqlValue(QString()) && !QLatin1String(column.type).startsWith(QLatin1String("VARCHAR")))
            throw DatabaseError(QString("<empty field %1>").arg(column.name));
    }
    return params;
}

void DB_WriteObjectRecord(Database& db, const ObjectColumnValues& values)
{
    const SqlParams params = DB_ObjTablesValueList(values);
    db.Execute(QString("execute procedure pr_UPDATE_OBJECT_TABLEZ (%1)").arg(SqlPlaceholders(params.size())), params);
}
