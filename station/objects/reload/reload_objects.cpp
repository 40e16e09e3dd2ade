#include "station/database/maintenance.h"
#include "station/objects/lamps/lamp_positions.h"
#include "station/objects/reload/reload_pass.h"
#include "station/objects/storage/object_rows.h"

#include <QScopeGuard>

namespace {

constexpr int kLastLampPosition = 0xFFFF;

/// Only the configuration changes, so what the object's messages have left on it survives any edit.
void CZorvanNView_Read_t_OBJECT(ReloadPass& pass, const Row& row, s_ObjAddr key)
{
    CZV3ObjectsList& objects = pass.data.m_Objects;
    CObjectCondition& object = *objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(key);
    const std::pair coordinates(object.CRD_LAT, object.CRD_LON);
    ReadObjectRow(row, pass.data.m_a_SendWays, object);
    if (object.Has(ObjectLiveFlag::HasReceivedCoordinates))
        std::tie(object.CRD_LAT, object.CRD_LON) = coordinates;
    objects.m_a_ObjTimers_GetRawPtr(key)->SetIntervals(ReadObjectIntervals(row), !pass.IsFull());

    if (pass.IsFull()) {
        object.Set(ObjectLiveFlag::DisarmDelay, false);
        object.m_bIsArmed = false;
        m_a_SnapShot_Recompile_lampStates(objects, pass.state.Workstation(), key);
    }
}

/// The rows that share one change time.
struct ObjectEdit {
    std::vector<s_ObjAddr> deleted;
    std::vector<s_ObjAddr> written;

    /// Nothing else leaves deletion markers with the time of a single live row: they are its earlier numbers.
    bool IsRenumbering() const { return !deleted.empty() && written.size() == 1; }
};

/// An object that another workstation has renumbered must stay armed, and in alarm if it was.
bool FollowRenumbering(ReloadPass& pass, s_ObjAddr from, s_ObjAddr to)
{
    if (pass.IsFull() || !pass.data.m_Objects.Renumber(from, to))
        return false;
    pass.renumberedObjects.insert(to);
    // The server has gone on journaling under the old number since the other workstation moved the rows.
    if (pass.state.IsServer()) {
        if (const Status moved = TryDatabase([&] { MoveOpenJournalRows(pass.state.m_db, from, to); }); !moved)
            qWarning("The last alarms of a renumbered object keep its old number: %s", qUtf8Printable(moved.Reason()));
    }
    return true;
}

void RemoveDeletedObjects(ReloadPass& pass, const ObjectEdit& edit)
{
    for (const s_ObjAddr key : edit.deleted) {
        if (!edit.IsRenumbering() || !FollowRenumbering(pass, key, edit.written.front()))
            pass.data.m_Objects.m_a_ConditionsNP_deleteObjectAndLamp(key, true);
        pass.anyObjectDeleted = true;
    }
}

/// A failure is not the end: lamps that are left without a position get the first free ones.
void SeedLampPositions(ReloadPass& pass)
{
    Database& db = pass.state.m_db;
    const quint8 workstation = pass.state.Workstation();
    std::ignore = LampPos_CopyServerPositionsToWs(db, workstation, [&](const std::map<s_ObjAddr, int>& inObjects) {
        LampPositions positions = m_a_LampPoses_FrFileOld(GetObjectNumberingLimits(db));
        for (const auto& [address, position] : inObjects) {
            if (position <= kLastLampPosition)
                positions.try_emplace(address, position);
        }
        return SaveLampPositionsInTransaction(db, workstation, positions);
    });
}

} // namespace

void Reload_Objects(ReloadPass& pass)
{
    Database& db = pass.state.m_db;
    CZV3ObjectsList& objects = pass.data.m_Objects;
    ChangeCounter& counter = pass.changes[WatchedTable::Objects];
    const qint64 total = db.QueryInt("select count(*) from OBJECTS where LASTCHANGETIME_UTC > ?", {counter.value});

    // A child may come after its parent, so the links wait for the last row.
    const auto link = qScopeGuard([&] { objects.ResolveJoinedObjects(); });
    std::set<s_ObjAddr> reloaded;
    std::map<TimeKey, ObjectEdit> edits;
    qint64 done = 0;
    db.ForEach("select * from pr_GET_LASTCHA_OBJECTZ (?)", {counter.value}, [&](const Row& row) {
        pass.anyObjectRead = true;
        pass.data.m_ObjectsChangedByReload = true;
        const TimeKey changeTime = row.Int64("LASTCHANGETIME_UTC");
        counter.Raise(changeTime);
        const s_ObjAddr key = ValidAddressOfRow(row);
        if (key.IsNull())
            return;

        if (row.Bool("DELETED_MARK", true)) {
            edits[changeTime].deleted.push_back(key);
        } else {
            CZorvanNView_Read_t_OBJECT(pass, row, key);
            reloaded.insert(key);
            edits[changeTime].written.push_back(key);
        }
        pass.SetPercent(int(done++ * 100 / std::max<qint64>(total, 1)));
    });

    for (const auto& [changeTime, edit] : edits)
        RemoveDeletedObjects(pass, edit);
    LoadItemLists(db, objects, reloaded);
    counter.changed = false;
    pass.SetPercent(100);
}

void Reload_LampPositions(ReloadPass& pass)
{
    if (pass.IsFull())
        SeedLampPositions(pass);

    // The poll looks at the rows of all workstations, so the counter must pass those of the others too.
    const qint64 newest = pass.state.m_db.QueryInt("select max(LASTCHANGETIME_UTC) from WS_LAM_POS");

    ReloadedLamps loaded;
    loaded.anyObjectDeleted = pass.anyObjectDeleted;
    loaded.renumberedObjects = pass.renumberedObjects;
    const QString ownRows = QString("and WS = %1").arg(int{pass.state.Workstation()});
    pass.ForEachChangedRow(WatchedTable::LampPositions, "NOMER, RAZDEL, LAMPOS", ownRows,
                           [&](const Row& row, bool deleted) {
                               const s_ObjAddr key = ValidAddressOfRow(row);
                               const auto position = KeyInRange(row, "LAMPOS", 0, kLastLampPosition);
                               if (deleted || !position)
                                   loaded.deletedPositions.insert(key);
                               else
                                   loaded.positions[key] = quint16(*position);
                           });
    pass.changes[WatchedTable::LampPositions].Raise(newest);

    if (const Status stored = m_a_LampPoses_SetNewDataLoadedFromDB_correctPoses(pass.data, pass.state, loaded); !stored)
        qWarning("New lamp positions were not stored: %s", qUtf8Printable(stored.Reason()));
    pass.data.m_LampsChangedByReload = true;
}
