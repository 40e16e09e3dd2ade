#include "station/events/journal/red_lamps.h"

#include "station/database/station_state.h"
#include "station/events/journal/acknowledgement_refresh.h"
#include "station/events/journal/journal_arrays.h"
#include "station/objects/reference_data.h"

namespace {

constexpr auto kReloadPeriod = 20s;

/// Rows are written in the order of their messages, so one that comes later than this stands behind the awaited one.
constexpr auto kLongestWaitForRow = 10s;

bool TellTheSame(const CJournalElement& one, const CJournalElement& other)
{
    return one.code == other.code && one.dataWord == other.dataWord && one.contactId == other.contactId;
}

} // namespace

RedLamps::RedLamps(StationState& state, ReferenceData& data, CWatcherGridArray& rows)
    : m_state(state), m_data(data), m_rows(rows), m_reloadDue(kReloadPeriod)
{
}

void RedLamps::AwaitRow(const CJournalElement& alarm)
{
    m_awaitedRows.insert_or_assign(alarm.address, AwaitedRow{alarm, s_TickTimer(kLongestWaitForRow)});
}

void RedLamps::FollowRowsOf(s_ObjAddr address)
{
    m_data.m_Objects.m_a_LampsNP_SetIsNotQuited(address, m_rows.HasUnquitedOfObject(address));
}

void RedLamps::FollowNewRows(int count, bool areFirst)
{
    const int firstNew = m_rows.TotalCount() - count;
    for (int index = firstNew; index < m_rows.TotalCount(); ++index) {
        const CJournalElement& row = *m_rows.ItemAt(index, false);
        const auto awaited = m_awaitedRows.find(row.address);
        if (awaited != m_awaitedRows.end() && TellTheSame(awaited->second.alarm, row))
            m_awaitedRows.erase(awaited);
    }
    std::erase_if(m_awaitedRows, [this](const auto& awaited) {
        const bool isGivenUp = awaited.second.patience.IsExpired();
        // What a client hears while its operator logs in is taken after the first load, which had its rows already.
        if (isGivenUp && m_state.IsClient())
            FollowRowsOf(awaited.first);
        return isGivenUp;
    });

    for (int index = firstNew; index < m_rows.TotalCount(); ++index) {
        const CJournalElement& row = *m_rows.ItemAt(index, false);
        // The acknowledgement of an object's older row may have put its lamp out while this one was not loaded yet.
        const bool lights = row.QuitReasonIs4() && m_rows.HasUnquitedOfObject(row.address);
        // An alarm may have been acknowledged before its row came here, and what a client takes for one may be none to
        // the server.
        const bool mayPutOut = !areFirst && (row.QuitReasonIs1or3() || m_state.IsClient());
        if (lights || (mayPutOut && !m_awaitedRows.contains(row.address)))
            FollowRowsOf(row.address);
    }
}

Status RedLamps::Reload()
{
    m_rows.TakeChangedFlag();
    return safe_RefreshObjectQuiting_ID(m_state, m_data, m_firstWaitingId);
}

bool RedLamps::ReloadIfDue()
{
    // A failure leaves the lamps for the next time.
    return m_state.IsDataReady() && m_reloadDue.RestartIfExpired() &&
           safe_RefreshObjectQuiting_ID(m_state, m_data, m_firstWaitingId);
}

bool RedLamps::TakeCorrectionMark()
{
    return m_rows.TakeChangedFlag() | std::exchange(m_isCorrectionDue, false);
}

void RedLamps::Correct()
{
    m_data.m_Objects.CorrectRedOfNonquitedLampsByFlagOfDeletedRecords(m_rows.UnquitedObjects());
}
