#include "station/events/archive/saved_log_array.h"

#include "common/bytes/byte_io.h"
#include "station/events/archive/journal_record.h"

namespace {

CJournalElement ElementAtPlace(const QByteArray& records, int place)
{
    CJournalElement element = JournalElementFromRecord(records.mid(place * kJournalRecordSize, kJournalRecordSize));
    element.id = place;
    return element;
}

} // namespace

void CSavedLogArray::SetRecords(QByteArray records)
{
    m_records = std::move(records);
    ApplyFilter();
    emit RowsReset();
}

int CSavedLogArray::Count() const
{
    return m_filtered ? static_cast<int>(m_filtered->size()) : TotalCount();
}

int CSavedLogArray::TotalCount() const
{
    return m_records.size() / kJournalRecordSize;
}

std::optional<CJournalElement> CSavedLogArray::ElementAtRow(int row) const
{
    if (row < 0 || row >= Count())
        return std::nullopt;
    return ElementAtPlace(m_records, m_filtered ? (*m_filtered)[row] : Count() - 1 - row);
}

JournalSnapshot CSavedLogArray::Snapshot(const AddressTest& isWanted, bool shownRows) const
{
    const auto isHidden = [&](s_ObjAddr address) {
        return shownRows && Filter().objectOn && address != Filter().address;
    };
    std::vector<int> places = FindPlaces([&](s_ObjAddr address) { return isWanted(address) && !isHidden(address); });
    const auto count = static_cast<int>(places.size());
    return {count, [records = m_records, places = std::move(places)](int row) {
                return ElementAtPlace(records, places[row]);
            }};
}

std::optional<JournalSpan> CSavedLogArray::Span() const
{
    // Joined files hold their rows in no order, and few of millions are worth reading whole.
    std::optional<CJournalElement> oldest, newest;
    quint64 oldestStamp = std::numeric_limits<quint64>::max(), newestStamp = 0;
    ByteReader records(m_records);
    for (int place = 0; place < TotalCount(); ++place) {
        const quint64 stamp = JournalRecordStamp(records, place);
        if (stamp >= oldestStamp && stamp <= newestStamp)
            continue;
        const CJournalElement row = ElementAtPlace(m_records, place);
        if (stamp < oldestStamp && JournalSpan::MayBegin(row)) {
            oldestStamp = stamp;
            oldest = row;
        }
        if (stamp > newestStamp && row.time.isValid()) {
            newestStamp = stamp;
            newest = row;
        }
    }
    return oldest ? std::optional(JournalSpan{oldest->time, newest->time}) : std::nullopt;
}

void CSavedLogArray::ApplyFilter()
{
    m_filtered.reset();
    if (Filter().objectOn)
        m_filtered = FindPlaces([only = Filter().address](s_ObjAddr address) { return address == only; });
}

std::vector<int> CSavedLogArray::FindPlaces(const AddressTest& isWanted) const
{
    std::vector<int> places;
    ByteReader records(m_records);
    for (int place = TotalCount() - 1; place >= 0; --place) {
        if (isWanted(JournalRecordAddress(records, place)))
            places.push_back(place);
    }
    return places;
}
