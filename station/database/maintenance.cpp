#include "station/database/maintenance.h"

#include "station/core/operator_interface.h"
#include "station/core/records/fire_mon_settings.h"
#include "station/core/rights/workstation_number.h"
#include "station/database/schema/tables.h"

#include <QRandomGenerator>

namespace {

/// The tables besides OBJECTS that hold rows of one object.
constexpr const char* kObjectDetailTables[] = {"OBJZ_4P2",         "OBJZ_DATA",          "OBJZ_FEEDBACK", "OBJZ_SMSR5T",
                                               "OBJZ_ADD_EVE_NEW", "RESPONSIBLE_PERSON", "IMEI_OF_OBJECT"};

constexpr int kPanelObjectType = 1;
constexpr int kPanelDeviceType = 10;

void DeleteObjectRows(Database& db, s_ObjAddr address)
{
    const QString sql = "delete from %1 where NOMER=? and RAZDEL=?";
    db.Execute(sql.arg("OBJECTS"), {address.NOMER, address.RAZDEL});
    for (const char* table : kObjectDetailTables)
        db.Execute(sql.arg(table), {address.NOMER, address.RAZDEL});
}

/// FIREMON_ISON for the object's deletion marker. The fire-monitoring service hears only of rows where it is not null,
/// and takes 0 for a deletion.
SqlValue FireMonitoringMark(Database& db, s_ObjAddr address)
{
    const auto known = db.QueryRow("select 1 from OBJECTS where NOMER=? and RAZDEL=? and FIREMON_ISON is not null",
                                   {address.NOMER, address.RAZDEL});
    return known ? SqlValue(0) : SqlValue();
}

void InsertDeletionMarker(Database& db, s_ObjAddr address, TimeKey now, TimeKey fireMonitoringTime,
                          const SqlValue& fireMonitoringMark)
{
    db.Execute("insert into OBJECTS (DELETED_MARK, LASTCHANGETIME_UTC, NOMER, RAZDEL, FIREMON_LASTSENT_SERV_UTC, "
               "FIREMON_ISON) values (1,?,?,?,?,?)",
               {now, address.NOMER, address.RAZDEL, fireMonitoringTime, fireMonitoringMark});
}

void MoveObjectRows(Database& db, s_ObjAddr from, s_ObjAddr to, TimeKey now, TimeKey fireMonitoringTime)
{
    const int moved = db.Execute("update OBJECTS set NOMER=?, RAZDEL=?, LASTCHANGETIME_UTC=?, DELETED_MARK=0, "
                                 "FIREMON_LASTSENT_SERV_UTC=iif(FIREMON_ISON is null, FIREMON_LASTSENT_SERV_UTC, ?) "
                                 "where NOMER=? and RAZDEL=?",
                                 {to.NOMER, to.RAZDEL, now, fireMonitoringTime, from.NOMER, from.RAZDEL});
    if (moved == 0)
        throw DatabaseError("В базе нет объекта " + ObjAddrFormat(from, false));
    for (const char* table : kObjectDetailTables)
        db.Execute(QString("update %1 set NOMER=?, RAZDEL=? where NOMER=? and RAZDEL=?").arg(table),
                   {to.NOMER, to.RAZDEL, from.NOMER, from.RAZDEL});
    // A workstation that is closed meanwhile would take it for a new object, and show its lamp somewhere else.
    db.Execute("delete from WS_LAM_POS where NOMER=? and RAZDEL=?", {to.NOMER, to.RAZDEL});
    db.Execute("update WS_LAM_POS set NOMER=?, RAZDEL=? where NOMER=? and RAZDEL=?",
               {to.NOMER, to.RAZDEL, from.NOMER, from.RAZDEL});
}

std::map<s_ObjAddr, int> OldLampPositions(Database& db)
{
    std::map<s_ObjAddr, int> positions;
    for (const Row& row : db.Query("select NOMER, RAZDEL, LAMP_POS from OBJECTS "
                                   "where LAMP_POS > 0 and NOMER between 1 and ? and RAZDEL between 1 and ?",
                                   {s_ObjAddr::kMaxObjectNumber, s_ObjAddr::kMaxPartition}))
        positions[{static_cast<quint16>(row.Int("NOMER")), static_cast<quint8>(row.Int("RAZDEL"))}] =
            row.Int("LAMP_POS");
    return positions;
}

} // namespace

TimeKey NextChangeTimeOfTable(Database& db, const QString& table)
{
    const TimeKey now = GetUtcNowTimeKey();
    const TimeKey newest = db.QueryInt("select max(LASTCHANGETIME_UTC) from " + table);
    if (newest < now)
        return now;
    // Someone's clock has run ahead. Two people who save at once must not get the same time: rows that share one are
    // taken for one edit.
    return ShiftTimeKey(newest, std::chrono::milliseconds(QRandomGenerator::global()->bounded(1, 1000)));
}

void MoveOpenJournalRows(Database& db, s_ObjAddr from, s_ObjAddr to)
{
    // "+0" leaves the search to the index of numbers: nearly all rows share one partition.
    db.Execute("update MESS_LOG set NOMER=?, RAZDEL=? where NOMER=? and RAZDEL+0=? "
               "and (QUIT_REASON+0=4 or (FIREMON_IS_FOR+0=1 and FIREMON_IS_SENT+0<>1))",
               {to.NOMER, to.RAZDEL, from.NOMER, from.RAZDEL});
}

Status DB_InitTables_TouchAll(Database& db, Progress* progress)
{
    // The last tables are tiny, so the bar is full after this many.
    constexpr int kTablesOnBar = 16;
    if (progress) {
        progress->SetText("Инициализация таблиц");
        progress->EnableStop(false);
        progress->SetPercent(0);
    }
    return TryTransaction(db, [&] {
        int done = 0;
        for (const char* table : kChangeTrackedTables) {
            db.Execute(QString("update %1 set LASTCHANGETIME_UTC=?").arg(table), {NextChangeTimeOfTable(db, table)});
            if (progress)
                progress->SetPercent(std::min(100, ++done * 100 / kTablesOnBar));
        }
    });
}

TimeKey FireMonitoringChangeTime(Database& db, TimeKey now)
{
    const TimeKey latest =
        db.QueryInt("select max(FIREMON_LASTSENT_SERV_UTC) from OBJECTS where FIREMON_LASTSENT_SERV_UTC>=?", {now});
    return latest < now ? now : ShiftTimeKey(latest, std::chrono::milliseconds(1));
}

Status Objects_TouchOrDeleteInBase(Database& db, s_ObjAddr address)
{
    return TryTransaction(db, [&] {
        const TimeKey now = GetUtcNowTimeKey();
        const TimeKey fireMonitoringTime = FireMonitoringChangeTime(db, now);
        const SqlValue mark = FireMonitoringMark(db, address);
        DeleteObjectRows(db, address);
        InsertDeletionMarker(db, address, now, fireMonitoringTime, mark);
    });
}

Status Objects_RenumberInBase(Database& db, s_ObjAddr from, s_ObjAddr to,
                              const std::function<void(TimeKey)>& saveLampPosition)
{
    if (from == to)
        return {};
    return TryTransaction(db, [&] {
        const TimeKey now = GetUtcNowTimeKey();
        const TimeKey fireMonitoringTime = FireMonitoringChangeTime(db, now);
        const SqlValue mark = FireMonitoringMark(db, from);
        DeleteObjectRows(db, to);
        MoveObjectRows(db, from, to, now, fireMonitoringTime);
        MoveOpenJournalRows(db, from, to);
        InsertDeletionMarker(db, from, now, fireMonitoringTime, mark);
        if (saveLampPosition)
            saveLampPosition(now);
    });
}

void Objects_EnsureStationPanelObject(Database& db)
{
    const auto [number, partition] = kControlPanelAddr;
    Transaction transaction(db);
    const TimeKey changeTime = NextChangeTimeOfTable(db, "OBJECTS");
    if (!db.QueryRow("select 1 from OBJECTS where NOMER=? and RAZDEL=? and DELETED_MARK=0", {number, partition})) {
        DeleteObjectRows(db, kControlPanelAddr);
        db.Execute("insert into OBJECTS (NOMER, RAZDEL) values (?,?)", {number, partition});
    }
    db.Execute("update OBJECTS set NAME='ПКП', DESCRIBE_='ПКП', OBJECT_TYPE=?, DEVICE_TYPE=?, WORKSTATION=1, "
               "IS_NOT_IGNORED=1, IS_DOLZHNIK=0, DELETED_MARK=0, LASTCHANGETIME_UTC=? where NOMER=? and RAZDEL=?",
               {kPanelObjectType, kPanelDeviceType, changeTime, number, partition});
    transaction.Commit();
}

bool LampPos_WsLacksPositions(Database& db, quint8 workstation)
{
    try {
        return !db.QueryRow("select first 1 WS from WS_LAM_POS where WS=?", {workstation});
    } catch (const DatabaseError&) {
        return false;
    }
}

Status LampPos_CopyServerPositionsToWs(Database& db, quint8 workstation,
                                       const std::function<Status(const std::map<s_ObjAddr, int>&)>& storeOldPositions)
{
    if (!LampPos_WsLacksPositions(db, workstation))
        return {};
    if (!WsNum_IsServer(workstation))
        return TryDatabase([&] { db.Execute("execute procedure pr_COPY_SERVER_WSLAMPPOS(?)", {workstation}); });

    std::map<s_ObjAddr, int> positions;
    const Status read = TryDatabase([&] { positions = OldLampPositions(db); });
    return read ? storeOldPositions(positions) : read;
}

Status SaveToBase(Database& db, const s_FireMonConnSetts& settings)
{
    using Limits = s_FireMonConnSetts;
    return TryDatabase([&] {
        // Newer than the row even by a slow clock, or no workstation would read it again.
        const int rows = db.Execute(
            "update INTER_WS_SETTS set M_FIREMONITORING_ISON=?, M_FIREMONITORING_WS=?, M_FIREMONITORING_PORT=?, "
            "M_FIREMONITORING_HOST=?, M_FIREMONITORING_PAR_USER=?, M_FIREMONITORING_PAR_PASS=?, "
            "M_FIREMONITORING_PAR_HOST=?, M_FIREMONITORING_PAR_PORT=?, DELETED_MARK=0, "
            "LASTCHANGETIME_UTC=maxvalue(cast(? as bigint), coalesce(LASTCHANGETIME_UTC, 0)+1)",
            {settings.on, settings.workstation, settings.port, SqlCut(settings.host, Limits::kHostLength),
             SqlCut(settings.parUser, Limits::kAccountLength), SqlCut(settings.parPassword, Limits::kAccountLength),
             SqlCut(settings.parHost, Limits::kHostLength), SqlCut(settings.parPort, Limits::kPortTextLength),
             GetUtcNowTimeKey()});
        if (rows == 0)
            throw DatabaseError("В таблице INTER_WS_SETTS нет строки настроек");
    });
}
