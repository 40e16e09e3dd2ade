#pragma once

#include "station/events/journal/journal_row_source.h"

#include <QByteArray>

#include <vector>

/// A journal that was read from a file. It may have millions of rows, so they stay records until they are looked at.
/// A row's id is its place in the file.
class CSavedLogArray : public JournalRowSource {
public:
    explicit CSavedLogArray(int maxCount = 10'000'000) : m_maxCount(maxCount) {}

    /// How many rows are read of a longer file.
    int MaxCount() const { return m_maxCount; }
    /// Replaces the rows. The records are of `kJournalRecordSize`, oldest first.
    void SetRecords(QByteArray records);
    void Clear() { SetRecords({}); }

    int Count() const override;
    std::optional<CJournalElement> ElementAtRow(int row) const override;
    JournalSnapshot Snapshot(const AddressTest& isWanted, bool shownRows) const override;
    /// Up to the newest row.
    std::optional<JournalSpan> Span() const override;

private:
    void ApplyFilter() override;
    int TotalCount() const;
    /// The places of the wanted rows in the file, newest first.
    std::vector<int> FindPlaces(const AddressTest& isWanted) const;

    const int m_maxCount;
    QByteArray m_records;
    std::optional<std::vector<int>> m_filtered; ///< Nothing while all rows are shown.
};
