#include "station/database/schema/accounts.h"

#include "station/core/rights/password_hash.h"
#include "station/core/rights/permission.h"
#include "station/core/rights/workstation_record.h"
#include "station/core/time_key.h"
#include "station/database/connection.h"
#include "station/database/schema/schema_operations.h"
#include "station/database/schema/structure_update.h"
#include "station/database/schema/tables.h"

#include <QRandomGenerator>

namespace {

constexpr int kFillerLength = 10;

struct PasswordTable {
    const char* name;
    const char* keyColumn;
    const char* clearColumn;
    QString (*normalize)(const QString&);
};

constexpr PasswordTable kPasswordTables[] = {
    {"OPERS", "OPERID", "OPERPASSWORD", [](const QString& text) { return NormalizeOperatorPassword(text); }},
    {"WS_RIGHTS", "WS_CLIENT_NUM", "PASSW_FOR",
     [](const QString& text) { return NormalizeWorkstationText(text, kWorkstationPasswordLength); }},
};

void HashClearPasswords(Database& db, const PasswordTable& table)
{
    DB_AddField(db, table.name, kPasswordHashColumn);
    const QString find = QString("select %1, %2 from %3 where PASSWORD_HASH is null and %2 is not null")
                             .arg(table.keyColumn, table.clearColumn, table.name);
    const QString replace = QString("update %1 set %2 = ?, PASSWORD_HASH = ?, LASTCHANGETIME_UTC = ? where %3 = ?")
                                .arg(table.name, table.clearColumn, table.keyColumn);
    for (const Row& row : db.Query(find)) {
        const StoredPassword stored = StoredFormOfPasswordHash(HashPassword(table.normalize(row.Text(1))));
        if (stored.hash)
            db.Execute(replace, {stored.filler, stored.hash, GetUtcNowTimeKey(), row.Value(0)});
    }
}

} // namespace

StoredPassword StoredFormOfPasswordHash(const QString& hash)
{
    if (hash.isEmpty())
        return {};
    QString filler;
    while (filler.size() < kFillerLength)
        filler += QChar('a' + QRandomGenerator::system()->bounded(26));
    return {filler, hash};
}

bool EnsureChiefOperator(Database& db, const QString& password)
{
    const QString operators =
        "select RIGHTS_32SET, coalesce(NAME, '?'), OPERID from OPERS where coalesce(DELETED_MARK, 0) = 0";
    for (const Row& row : db.Query(operators)) {
        if (IsChief({.rights = row.Mask(0), .name = row.Text(1), .number = quint16(row.Int(2))}))
            return false;
    }
    const StoredPassword stored = StoredFormOfPasswordHash(HashPassword(NormalizeOperatorPassword(password)));
    Transaction transaction(db);
    db.Execute("delete from OPERS where OPERID = ?", {kEmergencyChiefNumber});
    db.Execute("insert into OPERS (OPERID, NAME, OPERPASSWORD, PASSWORD_HASH, RIGHTS_32SET) values (?, ?, ?, ?, ?)",
               {kEmergencyChiefNumber, "\"аварийный\" начальник", stored.filler, stored.hash, kFullOperatorRights});
    transaction.Commit();
    return true;
}

void DB_HashClearPasswords(Database& db)
{
    for (const PasswordTable& table : kPasswordTables)
        HashClearPasswords(db, table);
}
