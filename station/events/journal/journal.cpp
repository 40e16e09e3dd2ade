#include "station/events/journal/journal.h"

#include "common/threads/tick_timer.h"
#include "platform/time/clock.h"
#include "station/core/operator_interface.h"
#include "station/core/records/net_mess.h"
#include "station/database/station_state.h"
#include "station/events/journal/journal_columns.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <thread>

namespace {

constexpr auto kBannerDelay = 3s;

// Workstations stamp acknowledgements by their own clocks and commit them in any order, so a refresh looks a little
// further back than the latest stamp it has seen.
constexpr auto kAcknowledgementOverlap = 60s;
// After a clock has run ahead, stamps count on from where it was. In steps of this size few of them are within the
// overlap.
constexpr auto kAcknowledgementStep = 10ms;

/// Room is taken at once for a first load, but not for more rows than the default limit.
constexpr std::size_t kMostRowsReserved = 500000;

/// The row of what an operator has done keeps his number, whoever acknowledges it.
QString AcknowledgeWhere(const QString& condition)
{
    return QString("update MESS_LOG set MESS_LOG_EDITING_UTC=?, QUIT_DATE=?, QUIT_REASON=?, "
                   "OPERID = case when NUA_TYPE=%1 or MESS_TYPE=%2 then OPERID else ? end where %3")
        .arg(int{kMessKindOperator})
        .arg(int{kSysJournalSavedByOperator})
        .arg(condition);
}

/// Newer than every other's, also those of rows that this workstation does not hold: the others look no further back.
TimeKey NextAcknowledgementTime(Database& db)
{
    const TimeKey now = GetUtcNowTimeKey();
    const TimeKey newest = db.QueryInt("select max(MESS_LOG_EDITING_UTC) from MESS_LOG");
    return newest < now ? now : ShiftTimeKey(newest, kAcknowledgementStep);
}

/// Two operators may acknowledge one row at once; the next try finds what the other has written.
int ExecuteOverConflict(Database& db, const QString& sql, const SqlParams& params)
{
    for (int triesLeft = 10;; --triesLeft) {
        try {
            return db.Execute(sql, params);
        } catch (const DatabaseError& error) {
            if (!error.IsLockConflict() || triesLeft == 0)
                throw;
        }
        std::this_thread::sleep_for(20ms);
    }
}

/// The object's newest journal row tells how its device is addressed.
void CZorvanNView_CorrectShserFlag_ofObjectInList(CZV3ObjectsList& objects, const CJournalElement& row)
{
    if (CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(row.address)) {
        object->m_bLastMessShser = row.newCoding;
        object->m_District = static_cast<quint16>(row.region);
        object->m_GroupId = row.regionGroup;
    }
}

} // namespace

Journal::Journal(StationState& state, ReferenceData& data, OperatorInterface& operatorInterface)
    : m_state(state), m_data(data), m_operator(operatorInterface),
      m_journalRows(state.m_settings.m_dwdRowsInWatcherGrid, [this](const CJournalElement& element) {
          const bool isHidden =
              element.code == kSysPanelNotConnected && m_state.m_settings.m_bDontShow_PULT_NE_PODKLU4EN;
          return !isHidden && CheckIsJEForThisWS_whenShowLog(element);
      })
{
    m_journalRows.SetFilter({.workstationOn = true});
    connect(&data.m_Objects, &CZV3ObjectsList::ObjectMoved, this, &Journal::FollowObject);
}

/// The waiting rows move as they have in the database. Those of a deleted object stay, to be acknowledged.
void Journal::FollowObject(s_ObjAddr from, s_ObjAddr to)
{
    if (to.IsNull())
        return m_bottomRows.RemoveIf([from](const CJournalElement& row) { return row.address == from; });
    m_bottomRows.Readdress(from, to, [](const CJournalElement&) { return true; });
    m_journalRows.Readdress(from, to, &CJournalElement::QuitReasonIs4);
    if (m_journalRows.ShowsOnly(from))
        m_journalRows.SetFilterObject(to, true);
}

bool Journal::HoldsRows() const
{
    return m_state.IsServer() || (m_state.IsClient() && !m_state.m_settings.m_bEdiObjectsOnly_dntshow__log_Nmessz);
}

bool Journal::MayLoad() const
{
    return HoldsRows() && m_state.IsJournalOpen() && !m_loading;
}

void Journal::safe_LoadNewWatcherMessagesFromBase()
{
    // Also where nothing is loaded: a mark that stayed would keep the reference tables from being polled.
    m_data.m_db_changes_list.newMessages.changed = false;
    m_data.m_db_changes_list.acknowledgements.changed = false;
    if (!MayLoad())
        return;

    const QScopedValueRollback loading(m_loading, true);
    m_journalRows.SetMaxCount(m_state.m_settings.m_dwdRowsInWatcherGrid);
    RunLoadStep(&Journal::RefreshAcknowledgements, "ОШИБКА1:", m_refreshFailureReported);
    RunLoadStep(&Journal::LoadNewRows, "ОШИБКА10:", m_loadFailureReported);
}

/// A failure is reported when it begins, not every second while it lasts.
void Journal::RunLoadStep(void (Journal::*step)(), const QString& heading, bool& failureReported)
{
    QString failure;
    try {
        (this->*step)();
    } catch (const DatabaseError& error) {
        // Whoever owns the connection deals with its loss.
        if (error.IsConnectionLost())
            return;
        failure = heading + "\r\nsafe_LoadNewWatcherMessagesFromBase()\r\nтекст ошибки в оригинале:\r\n" + error.Text();
    } catch (const std::bad_alloc&) {
        failure = "ошибка при загрузке всех записей в память";
    }
    if (!failure.isEmpty() && !failureReported)
        m_operator.Notify({.text = failure, .severity = Severity::Error});
    failureReported = !failure.isEmpty();
}

void Journal::RefreshAcknowledgements()
{
    const auto waiting = m_journalRows.WaitingRange();
    if (!waiting)
        return;

    ChangeCounter& mark = m_data.m_db_changes_list.acknowledgements;
    const TimeKey since = ShiftTimeKey(mark.value, -kAcknowledgementOverlap);
    // "+ 0" leaves the search to the index of changes: while an old alarm waits, the range is the whole journal. It is
    // short after a forced acknowledgement, which may have changed the whole journal at once.
    constexpr qint64 kShortRange = 10000;
    const QString sql =
        QString("select %1 from MESS_LOG where MESSAGE_ID%2 between ? and ? and MESS_LOG_EDITING_UTC > ?")
            .arg(QuitColumnList(), waiting->last - waiting->first < kShortRange ? "" : " + 0");

    std::vector<Acknowledgement> acknowledgements;
    TimeKey latest = 0;
    m_state.m_db.ForEach(sql, {waiting->first, waiting->last, since}, [&](const Row& row) {
        acknowledgements.push_back(ReadQuitFieldsFromRecordset(row));
        latest = std::max(latest, AcknowledgementStampOf(row));
    });
    mark.Raise(latest);
    TellOfOthers(ApplyAcknowledgements(acknowledgements));
}

std::vector<CJournalElement> Journal::ApplyAcknowledgements(const std::vector<Acknowledgement>& acknowledgements)
{
    std::vector<CJournalElement> touched = m_journalRows.ApplyQuitings(acknowledgements);
    for (const CJournalElement& row : touched)
        m_redLamps.FollowRowsOf(row.address);
    if (!touched.empty())
        emit LampsChanged();
    return touched;
}

void Journal::TellOfOthers(const std::vector<CJournalElement>& acknowledgedRows)
{
    for (const CJournalElement& row : acknowledgedRows)
        emit AcknowledgedElsewhere(row);
}

void Journal::LoadNewRows()
{
    const QString sql = QString("select first %1 %2 from MESS_LOG where MESSAGE_ID > ? order by MESSAGE_ID desc")
                            .arg(m_journalRows.MaxCount())
                            .arg(JournalColumnList());
    const s_TickTimer patience(kBannerDelay);
    std::unique_ptr<Banner> banner;
    std::vector<CJournalElement> rows;
    if (m_journalRows.TotalCount() == 0)
        rows.reserve(std::min(m_journalRows.MaxCount(), kMostRowsReserved));
    TimeKey latestAcknowledgement = 0;
    m_state.m_db.ForEach(sql, {m_journalRows.LastItemId().value_or(0)}, [&](const Row& row) {
        rows.push_back(ReadJournalElement(row));
        latestAcknowledgement = std::max(latestAcknowledgement, AcknowledgementStampOf(row));
        if (!banner && patience.IsExpired())
            banner = m_operator.ShowBanner("Загрузка сообщений\r\nиз базы данных\r\nв память");
    });
    if (rows.empty())
        return;

    m_data.m_db_changes_list.newMessages.Raise(rows.front().id);
    m_data.m_db_changes_list.acknowledgements.Raise(latestAcknowledgement);
    std::ranges::reverse(rows);
    AddLoadedRows(std::move(rows));
}

void Journal::AddLoadedRows(std::vector<CJournalElement> oldestFirst)
{
    const bool areFirst = m_journalRows.TotalCount() == 0;
    const qint64 firstId = oldestFirst.front().id;
    std::vector<CJournalElement> acknowledgedBefore;
    for (const CJournalElement& row : oldestFirst) {
        if (row.kind == kMessKindDevice)
            CZorvanNView_CorrectShserFlag_ofObjectInList(m_data.m_Objects, row);
        if (!areFirst && row.QuitReasonIs1or3())
            acknowledgedBefore.push_back(row);
    }
    const int count = m_journalRows.AddItems(std::move(oldestFirst));
    m_redLamps.FollowNewRows(count, areFirst);
    emit LampsChanged();
    TellOfOthers(acknowledgedBefore);

    const bool cursorFollows = m_state.m_settings.m_bAutoSetWatcherCursorOnTop_byNewMess &&
                               !m_state.m_phase.IsStarting() && !m_journalRows.Filter().objectOn;
    if (const qint64 newest = m_journalRows.LastUnquitedId().value_or(0); cursorFollows && newest >= firstId)
        emit CursorWanted(newest);
}

void Journal::Reload()
{
    if (m_loading)
        return;
    const auto banner = m_operator.ShowBanner("Загрузка сообщений\r\nиз Базы Данных\r\nв память (подождите)");
    m_journalRows.Clear();
    m_data.m_db_changes_list.newMessages = {};
    m_data.m_db_changes_list.acknowledgements = {};
    LoadWithRedLamps();
}

void Journal::DropArchivedRows(qint64 lastId, const std::vector<qint64>& kept)
{
    m_journalRows.RemoveIf(
        [&](const CJournalElement& row) { return row.id <= lastId && !std::ranges::binary_search(kept, row.id); });
    LoadWithRedLamps();
}

void Journal::LoadWithRedLamps()
{
    if (const Status status = m_redLamps.Reload(); !status.Reason().isEmpty())
        m_operator.Notify({.text = status.Reason(), .severity = Severity::Error});
    safe_LoadNewWatcherMessagesFromBase();
    emit LampsChanged();
}

Result<bool> Journal::Acknowledge(const Acknowledgement& acknowledgement)
{
    Database& db = m_state.m_db;
    ChangeCounter& mark = m_data.m_db_changes_list.acknowledgements;
    try {
        const TimeKey stamp = NextAcknowledgementTime(db);
        // "+ 0" keeps the server from reading the index of all waiting rows to find this one.
        const int changed = ExecuteOverConflict(db, AcknowledgeWhere("MESSAGE_ID=? and QUIT_REASON + 0 = ?"),
                                                {stamp, acknowledgement.time, acknowledgement.reason,
                                                 acknowledgement.operatorNumber, acknowledgement.id, kQuitAwaited});
        if (changed > 0)
            mark.Raise(stamp);
        // What counts is what the row says now: another workstation may have been first.
        if (const auto row = db.QueryRow(QString("select %1 from MESS_LOG where MESSAGE_ID=?").arg(QuitColumnList()),
                                         {acknowledgement.id})) {
            const auto acknowledgedRows = ApplyAcknowledgements({ReadQuitFieldsFromRecordset(*row)});
            if (changed == 0)
                TellOfOthers(acknowledgedRows);
        }
        return changed > 0;
    } catch (const DatabaseError& error) {
        return Failure{error.Text()};
    }
}

void Journal::NoteCovered()
{
    m_newestSeenId = m_journalRows.LastItemId().value_or(0);
    // A workstation that only edits objects shows no rows, but may acknowledge those of the others.
    if (!HoldsRows()) {
        std::ignore = TryDatabase([this] {
            m_newestSeenId = m_state.m_db.QueryInt("select first 1 MESSAGE_ID from MESS_LOG order by MESSAGE_ID desc");
        });
    }
}

Status Journal::AcknowledgeAllByForce(quint16 operatorNumber)
{
    Database& db = m_state.m_db;
    const Status status = TryDatabase([&] {
        // "+ 0" keeps the server to the index of the waiting rows, which are few.
        ExecuteOverConflict(db, AcknowledgeWhere("QUIT_REASON=? and MESSAGE_ID + 0 <= ?"),
                            {NextAcknowledgementTime(db), platform::LocalNow(), kQuitForced, operatorNumber,
                             kQuitAwaited, m_newestSeenId});
    });
    if (status)
        safe_LoadNewWatcherMessagesFromBase();
    return status;
}

void Journal::CorrectRedLamps()
{
    if (!HoldsRows()) {
        if (m_redLamps.ReloadIfDue())
            emit LampsChanged();
        return;
    }
    if (!MayLoad() || !m_redLamps.TakeCorrectionMark())
        return;
    safe_LoadNewWatcherMessagesFromBase();
    if (m_loadFailureReported) {
        m_redLamps.MarkForCorrection();
        return;
    }
    m_redLamps.Correct();
    emit LampsChanged();
}

void Journal::Refilter()
{
    m_journalRows.Refilter();
    m_redLamps.MarkForCorrection();
}

void Journal::SetGroupFilter(bool on)
{
    s_GridObjectFilter filter = m_journalRows.Filter();
    filter.workstationOn = on;
    m_journalRows.SetFilter(filter);
    m_redLamps.MarkForCorrection();
    safe_LoadNewWatcherMessagesFromBase();
}

bool Journal::PassesGroupFilter(s_ObjAddr address) const
{
    const CObjectCondition* object = m_data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object)
        return true;
    const s_ObjGroupsTable& groups = m_data.m_a_ObjGroups;
    return IsGroupFilterOn()
               ? groups.ObjGroups_IsShownAt(m_state.Workstation(), object->WORKSTATION, m_data.m_AwayWorkstations)
               : !groups.ObjGroups_IsSilenced(object->WORKSTATION);
}

bool Journal::CheckIsJEForThisWS_whenShowLog(const CJournalElement& element) const
{
    return PassesGroupFilter(element.address);
}

void Journal::AddJournalItemLocked(const CJournalElement& element)
{
    const auto identity = [](const CJournalElement& row) {
        return std::tie(row.address, row.code, row.dataWord, row.contactId, row.channelPri);
    };
    m_bottomRows.RemoveIf([&](const CJournalElement& row) { return identity(row) == identity(element); });
    m_bottomRows.AddItem(element);
}

void Journal::SetObjectQuitedMark(s_ObjAddr address, bool reload)
{
    if (address.IsNull())
        return;
    // A disarming under duress must not wipe the hidden alarm that came with it.
    m_bottomRows.RemoveIf([address, reload](const CJournalElement& row) {
        return row.address == address && (reload || row.code != kMessHiddenAlarm);
    });
    if (CObjectCondition* object = m_data.m_Objects.m_a_ConditionsNP_GetRawPtr(address))
        object->Set(ObjectLiveFlag::InBottomTable, false);
    if (reload) {
        safe_LoadNewWatcherMessagesFromBase();
        emit LampsChanged();
    }
}

void Journal::SetObjectQuitedMark_Locked(s_ObjAddr address, bool reload)
{
    if (!m_state.m_msgKindHold.GetByLetter(kMessKindIdle))
        SetObjectQuitedMark(address, reload);
}
