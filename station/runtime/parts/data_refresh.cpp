#include "station/runtime/parts/data_refresh.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/notify/fire_monitoring.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"

#include <QElapsedTimer>

namespace {

constexpr int kReportAfterSeconds = 5;
constexpr int kReportPeriodSeconds = 3600;

bool HasMonitoredObjects(Database& db)
{
    constexpr auto kNotThePanel = "select first 1 1 from OBJECTS where NOMER <> ? or RAZDEL <> ?";
    return db.QueryRow(kNotThePanel, {kControlPanelAddr.NOMER, kControlPanelAddr.RAZDEL}).has_value();
}

/// For a database that came without the file that keeps the lamps, as from an hourly copy on a new computer.
LampSnapshot ArmedByJournal(Database& db)
{
    constexpr auto kArmedAtLastRow =
        "select M.NOMER, M.RAZDEL from (select max(MESSAGE_ID) ID from MESS_LOG where NOMER > 0 and RAZDEL > 0 "
        "group by NOMER, RAZDEL) L join MESS_LOG M on M.MESSAGE_ID = L.ID where M.F_18_ZORVANEDNOW = 1";
    LampSnapshot armed;
    for (const Row& row : db.Query(kArmedAtLastRow))
        armed[{quint16(row.Int(0)), quint8(row.Int(1))}].flags = s_LampSnapshotEntry::Armed;
    return armed;
}

} // namespace

DataRefresh::DataRefresh(const StationContext& station, FireMonitoring& fireMonitoring)
    : StationPart(station), m_fireMonitoring(fireMonitoring)
{
    connect(&station.data.m_Objects, &CZV3ObjectsList::ObjectMoved, this,
            [this] { m_station.data.m_Objects.m_ArmingIsUnsaved = true; });
    station.hub.Every(Hub::kTick, During::WorkOrLoader, [this] { AnnounceChanges(); });
    station.hub.Every(500ms, During::Work, [this] {
        if (MayPoll() && !m_station.processor.HasUnwrittenAlarms())
            m_station.journal.CorrectRedLamps();
    });
    station.hub.Every(1s, During::WorkOrLoader, [this] {
        if (MayPoll())
            m_station.journal.safe_LoadNewWatcherMessagesFromBase();
    });
    station.hub.Every(10s, During::WorkOrLoader, [this] { PollTables(); });
    station.hub.Every(900ms, During::WorkOrLoader, [this] { ReloadIfMarked(); });
    station.hub.Every(1s, During::WorkOrLoader, [this] { WatchFailingReload(); });
    const auto saveSnapshot = [this] {
        if (m_station.state.IsServer())
            SaveSnapshot();
    };
    station.hub.Every(1min, During::Work, saveSnapshot);
    // After a power cut the object would come up disarmed, and let a burglar in unseen.
    station.hub.Every(1s, During::Work, [this, saveSnapshot] {
        if (m_station.data.m_Objects.m_ArmingIsUnsaved && m_snapshotPause.IsExpired())
            saveSnapshot();
    });
}

bool DataRefresh::LoadWorkingData(Progress* progress)
{
    // Everything is read anew, so a reload that failed before a restart is over.
    m_reloadFails = false;
    // A database that does not answer fails the load too, which reports it.
    std::ignore = TryDatabase([this] { LoadSnapshot(); });
    return LoadAllReferenceData(m_station.data, m_station.state, m_station.ui, progress);
}

/// A station that moves in brings the file before its database is restored, and needs it afterwards.
void DataRefresh::LoadSnapshot()
{
    StationState& state = m_station.state;
    if (!HasMonitoredObjects(state.m_db))
        return;
    const ObjectNumbering numbering = GetObjectNumberingLimits(state.m_db);
    CZV3ObjectsList& objects = m_station.data.m_Objects;
    if (const Status read = m_a_SnapShot_FrFile(objects, state.Workstation(), numbering); !read) {
        // Should a large journal take too long, the operator is told all the same.
        std::ignore = TryDatabase([&] { objects.m_a_SnapShot = ArmedByJournal(state.m_db); });
        m_station.ui.Notify(
            {.text = QString("Файла состояния объектов нет, или он повреждён: %1.\n\nПоэтому охрана объектов показана "
                             "по последним записям журнала, без неисправностей. Проверьте её: о взломе объекта, "
                             "который показан снятым, станция может не сообщить.")
                         .arg(read.Reason()),
             .severity = Severity::Error});
    }
}

bool DataRefresh::ReloadNow()
{
    if (!MayUseDatabase())
        return false;
    m_reloadFails = !m_fireMonitoring.CheckSomeChangesInDB_and_Reload(m_station.ui);
    // While the data were read their cells were empty, and may have been painted so.
    emit m_station.journal.Rows().RowsChanged();
    emit m_station.journal.BottomRows().RowsChanged();
    if (m_reloadFails)
        return false;
    AnnounceChanges();
    emit Reloaded();
    return true;
}

void DataRefresh::EndWork()
{
    SaveSnapshot();
}

bool DataRefresh::MayUseDatabase() const
{
    const StationState& state = m_station.state;
    return state.m_db.IsOpen() && !state.m_db.IsLost() && !m_station.data.m_bReloadRunning;
}

/// A client's window must not stand still for a server that has vanished.
bool DataRefresh::MayPoll() const
{
    return MayUseDatabase() && m_station.state.m_db.IsAnswering();
}

void DataRefresh::PollTables()
{
    if (MayPoll())
        ChangeList_PollNewUids(m_station.data.m_db_changes_list, m_station.state.m_db, {.tables = true});
}

/// The marks of a reload that failed stay, so it is tried again here.
void DataRefresh::ReloadIfMarked()
{
    if (!m_station.data.m_db_changes_list.AnyTableChanged())
        m_fireMonitoring.TakeFireMonTriggers();
    else if (MayPoll())
        ReloadNow();
}

/// A lost connection has its own notice.
void DataRefresh::WatchFailingReload()
{
    if (!m_reloadFails) {
        m_secondsOfFailure = 0;
    } else if (!m_station.state.m_db.IsLost() && ++m_secondsOfFailure % kReportPeriodSeconds == kReportAfterSeconds) {
        m_station.ui.Notify({.text = "Не удаётся загрузить изменения рабочих данных из базы.\r\n"
                                     "Пока они не загружены, сообщения обрабатываются по прежним данным.",
                             .severity = Severity::Error});
    }
}

void DataRefresh::AnnounceChanges()
{
    ReferenceData& data = m_station.data;
    if (data.m_bReloadRunning)
        return;
    if (std::exchange(data.m_ObjectsChangedByReload, false))
        emit ObjectsChanged();
    if (std::exchange(data.m_LampsChangedByReload, false)) {
        m_station.journal.Refilter();
        emit LampsChanged();
    }
}

void DataRefresh::SaveSnapshot()
{
    if (!m_station.state.m_bDataLoaded)
        return;
    QElapsedTimer duration;
    duration.start();
    m_station.data.m_Objects.m_ArmingIsUnsaved = false;
    const Status saved = m_a_SnapShot_ToFile(m_station.data.m_Objects, m_station.data.m_NewlyViolatedSchedules);
    if (!saved && !m_snapshotFailed) {
        m_station.ui.Notify(
            {.text = "Не удалось сохранить состояние ламп.\r\n\r\n" + saved.Reason(), .severity = Severity::Error});
    }
    m_snapshotFailed = !saved;
    // No alarm is taken in meanwhile, which with many objects is a third of a second.
    constexpr int kPausePerWork = 20;
    m_snapshotPause.Start(kPausePerWork * std::chrono::milliseconds(duration.elapsed()));
}
