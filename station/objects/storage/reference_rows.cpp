/*
 * Turns edits of reference records into delete and insert statements, then repeats them in the
 * maps and sets held in memory. A save or delete builds key and column fields and hands two
 * callbacks to Change, which runs the first with a TableWriter inside a transaction and the second
 * once that has succeeded. Rows are not updated in place: what a key had before is removed first,
 * so adding a record and changing one take the same path.
 */
#include "station/objects/storage/reference_rows.h"

#include "station/database/schema/accounts.h"
#include "station/database/schema/tables.h"

namespace {

// Serves both as a condition of a delete and as a column of an insert. The column name becomes
// part of the SQL text, while the value is bound as a parameter.
struct Field {
    const char* column;
    SqlValue value;
};
using Fields = std::vector<Field>;

/// One table during one transaction. All its rows get the same change time.
class TableWriter {
public:
    // The enumerator's value is the index into kChangeTrackedTables, so the two must keep the same
    // order. The change time is drawn from the database here, which is why a writer is built
    // inside the transaction that uses it.
    TableWriter(Database& db, WatchedTable table)
        : m_db(db), m_table(kChangeTrackedTables[int(table)]), m_changeTime(NextChangeTimeInBase(db, table))
    {
    }

    /// Takes the place of the key's row or deletion marker.
    void Put(Fields key, const Fields& columns = {})
    {
        // Must come before the columns are appended to the key, or the delete would also compare
        // the new values and miss the old row.
        Remove(key);
        key.insert(key.end(), columns.begin(), columns.end());
        Insert(key);
    }

    // The marker is a fresh row with just the key fields, the mark and the change time. It is
    // written even when the key had no row.
    void MarkDeleted(const Fields& key)
    {
        Remove(key);
        Insert(key, true);
    }

    void Insert(const Fields& fields, bool deleted = false)
    {
        // Names and values grow in step, as they are matched by position. A holiday's two key
        // fields make four columns and four placeholders.
        QStringList columns{"DELETED_MARK", "LASTCHANGETIME_UTC"};
        SqlParams values{deleted, m_changeTime};
        for (const Field& field : fields) {
            columns << field.column;
            values.push_back(field.value);
        }
        m_db.Execute(
            QString("insert into %1 (%2) values (%3)").arg(m_table, columns.join(','), SqlPlaceholders(values.size())),
            values);
    }

    // Needs at least one field, because the statement would otherwise end after "where". Matching
    // no row is not an error, which lets Put add new keys.
    void Remove(const Fields& key)
    {
        QStringList conditions;
        SqlParams values;
        for (const Field& field : key) {
            conditions << field.column + QString("=?");
            values.push_back(field.value);
        }
        m_db.Execute(QString("delete from %1 where %2").arg(m_table, conditions.join(" and ")), values);
    }

    void RemoveAll() { m_db.Execute("delete from " + m_table); }

private:
    Database& m_db;
    const QString m_table;
    const TimeKey m_changeTime;
};

// writeRows must leave memory alone, since a rollback restores only the database. Both callbacks
// have run by the time this returns, so they may capture the caller's locals by reference.
Status Change(Database& db, WatchedTable table, const std::function<void(TableWriter&)>& writeRows,
              const std::function<void()>& changeMemory)
{
    const Status status = TryTransaction(db, [&] {
        TableWriter writer(db, table);
        writeRows(writer);
    });
    if (status)
        changeMemory();
    return status;
}

// The key comes twice, as fields for the table and as the key of the map, and both must name the
// same record. The caller cuts the item to column length beforehand, so that memory holds what the
// row holds.
template <typename Key, typename Item>
Status PutEntry(Database& db, WatchedTable table, const Fields& keyFields, const Fields& columns,
                std::map<Key, Item>& memory, Key key, const Item& item)
{
    return Change(
        db, table, [&](TableWriter& rows) { rows.Put(keyFields, columns); }, [&] { memory[key] = item; });
}

// Works for maps and for the set of holidays, as both have key_type and erase by key. A key that
// memory lacks is no error.
template <typename Memory>
Status DeleteEntry(Database& db, WatchedTable table, const Fields& keyFields, Memory& memory,
                   typename Memory::key_type key)
{
    return Change(
        db, table, [&](TableWriter& rows) { rows.MarkDeleted(keyFields); }, [&] { memory.erase(key); });
}

// Month and day together are the key and also the whole content of the row, so a holiday has no
// further columns.
Fields HolidayKey(Holiday holiday)
{
    return {{"H_MONTH", holiday.month}, {"H_DAY", holiday.day}};
}

/// A group's 16 bits are written without a sign. This also removes a row that has them with one.
Fields ClaimShiftKey(TableWriter& rows, qint16 group)
{
    // For group -1 this deletes the row keyed -1, and the key returned is 65535. From 0 up both
    // forms are the same number, and the caller's Put or MarkDeleted removes that row itself.
    if (group < 0)
        rows.Remove({{"REGGROUPID", group}});
    return {{"REGGROUPID", quint16(group)}};
}

// The password hash is split over two columns and the message filter over MESS_FILTER_N and
// MESS_FILTER_L, while MESS_FILTER itself is set to NULL.
Fields WorkstationRow(quint8 number, const s_WorkstationRecord& record)
{
    const StoredPassword password = StoredFormOfPasswordHash(record.passwordHash);
    const MessFilterTexts filter = MessFilter_BuildTexts(record.filter);
    return {{"WS_CLIENT_NUM", number},
            {"CAN_QUIT", record.rights.canQuit},
            {"CAN_OPEN_PCONF", record.rights.canOpenConfigurator},
            {"CAN_EDIT_BASE", record.rights.canEditBase},
            {"CAN_REPORT", record.rights.canReport},
            {"ISENABLETOCONNECT", record.enabledToConnect},
            {"LOGIN_FOR", record.login},
            {"PASSW_FOR", password.filler},
            {"PASSWORD_HASH", password.hash},
            {"WS_NAME", record.name},
            {"MESS_FILTER", std::nullopt},
            {"MESS_FILTER_N", filter.classes},
            {"MESS_FILTER_L", filter.kinds}};
}

} // namespace

// The record is taken by value, so that the shortened name and normalized rights reach the row,
// the map and the operators in the state alike.
Status SaveOperator(Database& db, ReferenceData& data, StationState& state, s_OperatorRecord record)
{
    record.name.truncate(kOperatorNameLength);
    record.rights = NormalizeOperatorRights(record.rights);
    const StoredPassword password = StoredFormOfPasswordHash(record.passwordHash);
    const Fields columns{{"NAME", record.name},
                         {"OPERPASSWORD", password.filler},
                         {"PASSWORD_HASH", password.hash},
                         {"RIGHTS_32SET", SqlMask(record.rights)}};
    const Status status = PutEntry(db, WatchedTable::Operators, {{"OPERID", record.number}}, columns,
                                   data.m_a_Operators, record.number, record);
    // These are copies apart from the map, so they need their own update. Both are replaced when
    // the same operator holds both, and neither after a failed save.
    for (s_OperatorRecord* slot : {&state.m_curOperator, &state.m_configuratorOperator}) {
        if (status && slot->number == record.number)
            *slot = record;
    }
    return status;
}

Status DeleteOperator(Database& db, ReferenceData& data, quint16 number)
{
    return DeleteEntry(db, WatchedTable::Operators, {{"OPERID", number}}, data.m_a_Operators, number);
}

Status SaveObjectType(Database& db, ReferenceData& data, qint16 type, const QString& name)
{
    const QString stored = SqlCut(name, kObjectTypeNameLength);
    return PutEntry(db, WatchedTable::ObjectTypes, {{"OBJECT_TYPE", type}}, {{"OBJECT_NAME", stored}},
                    data.m_a_ObjectTypes, type, stored);
}

Status DeleteObjectType(Database& db, ReferenceData& data, qint16 type)
{
    // Checked against the objects in memory before a transaction starts, so a refusal changes
    // nothing.
    if (data.m_Objects.ObjectTypesInUse().contains(type))
        return Failure{"Этот тип назначен объекту"};
    return DeleteEntry(db, WatchedTable::ObjectTypes, {{"OBJECT_TYPE", type}}, data.m_a_ObjectTypes, type);
}

Status SaveKeyFob(Database& db, ReferenceData& data, quint16 id, const QString& user)
{
    const QString stored = SqlCut(user, kKeyFobUserLength);
    return PutEntry(db, WatchedTable::KeyFobs, {{"BREL_ID", id}}, {{"USER_NAME", stored}}, data.m_a_KeyFobs, id,
                    stored);
}

Status DeleteKeyFob(Database& db, ReferenceData& data, quint16 id)
{
    return DeleteEntry(db, WatchedTable::KeyFobs, {{"BREL_ID", id}}, data.m_a_KeyFobs, id);
}

Status SaveResponseTeam(Database& db, ReferenceData& data, s_GbrItem team)
{
    team.GBR_NAME.truncate(s_GbrItem::kNameLength);
    team.GBR_CELL.truncate(s_GbrItem::kCellLength);
    return PutEntry(db, WatchedTable::ResponseTeams, {{"GBR_NUM", team.GBR_NUM}},
                    {{"GBR_NAME", team.GBR_NAME}, {"GBR_CELL", team.GBR_CELL}}, data.m_a_Gbrs, team.GBR_NUM, team);
}

Status DeleteResponseTeam(Database& db, ReferenceData& data, quint16 number)
{
    return DeleteEntry(db, WatchedTable::ResponseTeams, {{"GBR_NUM", number}}, data.m_a_Gbrs, number);
}

Status SaveHoliday(Database& db, ReferenceData& data, Holiday holiday)
{
    // Saving a holiday that is already there renews its row and change time, while the set stays
    // as it was.
    return Change(
        db, WatchedTable::Holidays, [&](TableWriter& rows) { rows.Put(HolidayKey(holiday)); },
        [&] { data.m_a_Holidays.insert(holiday); });
}

Status DeleteHoliday(Database& db, ReferenceData& data, Holiday holiday)
{
    return DeleteEntry(db, WatchedTable::Holidays, HolidayKey(holiday), data.m_a_Holidays, holiday);
}

Status SaveNumberShift(Database& db, ReferenceData& data, const NumberShift& shift, std::optional<qint16> formerGroup)
{
    // Moving group 5 to 7 leaves a marker at 5 and puts the row at 7, replacing what 7 had.
    // Without a former group, or with the same one, only the Put remains.
    const bool moves = formerGroup && *formerGroup != shift.REGGROUPID;
    const auto writeRows = [&](TableWriter& rows) {
        if (moves)
            rows.MarkDeleted(ClaimShiftKey(rows, *formerGroup));
        rows.Put(ClaimShiftKey(rows, shift.REGGROUPID),
                 {{"NUMBERSHIFT", shift.NUMBERSHIFT}, {"REGIONNAME", SqlMask(shift.REGIONNAME)}});
    };
    return Change(db, WatchedTable::NumberShifts, writeRows, [&] {
        if (moves)
            data.m_a_NumberShifts.erase(*formerGroup);
        // Memory keeps the signed group: -1 here is the row keyed 65535.
        data.m_a_NumberShifts[shift.REGGROUPID] = shift;
    });
}

Status DeleteNumberShift(Database& db, ReferenceData& data, qint16 group)
{
    return Change(
        db, WatchedTable::NumberShifts, [&](TableWriter& rows) { rows.MarkDeleted(ClaimShiftKey(rows, group)); },
        [&] { data.m_a_NumberShifts.erase(group); });
}

Status SaveObjectGroups(Database& db, ReferenceData& data, const s_ObjGroupsTable& groups)
{
    const auto writeRows = [&](TableWriter& rows) {
        rows.RemoveAll();
        // Numbers run from 1 to kGroupCount inclusive, and each gets a row again after the table
        // was emptied.
        for (int group = 1; group <= s_ObjGroupsTable::kGroupCount; ++group)
            rows.Insert({{"GROUP1_255", group}, {"DEST_WS", groups.ObjGroups_GroupText(group)}});
    };
    return Change(db, WatchedTable::ObjectGroups, writeRows, [&] { data.m_a_ObjGroups = groups; });
}

Status SaveWorkstations(Database& db, StationState& state, const WorkstationTable& workstations)
{
    const auto writeRows = [&](TableWriter& rows) {
        // The delete and the inserts share one transaction, so a failure halfway brings the former
        // rows back.
        rows.RemoveAll();
        for (const auto& [number, record] : workstations.All())
            rows.Insert(WorkstationRow(number, record));
    };
    return Change(db, WatchedTable::WorkstationRights, writeRows, [&] { state.m_workstations = workstations; });
}
