#pragma once

#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"
#include "station/database/connection.h"
#include "station/database/schema/structure_update.h"

#include <gtest/gtest.h>

/// Runs a query and writes its rows as "a|b; c|d", with NULL for a null.
inline std::string Table(Database& db, const QString& sql)
{
    QStringList lines;
    for (const Row& row : db.Query(sql)) {
        QStringList fields;
        for (int i = 0; i < row.ColumnCount(); ++i)
            fields << (row.IsNull(i) ? "NULL" : row.Text(i));
        lines << fields.join('|');
    }
    return lines.join("; ").toStdString();
}

/// A database without any table, and the means to upgrade it as the server does.
class BareDatabaseTest : public testing::Test {
protected:
    BareDatabaseTest() { m_db.Create(platform::InstallationPath("schema.fdb")); }

    void Run(std::initializer_list<const char*> statements)
    {
        for (const char* statement : statements)
            m_db.Execute(statement);
    }

    void Upgrade()
    {
        DB_DropOldTriggers(m_db);
        DB_StoredProcedureNames(m_db);
        DB_EnsureGenerators(m_db);
        DB_UpdateStructure(m_db, m_context);
    }

    std::string Select(const QString& sql) { return Table(m_db, sql); }

    Database m_db;
    QStringList m_notices;
    StructureUpdateContext m_context{
        .emergencyChiefPassword = "7",
        .progress = {},
        .notify = [this](const Notice& notice) { m_notices << notice.caption + ": " + notice.text; },
    };
};
