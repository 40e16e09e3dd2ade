#pragma once

#include "station/events/journal/journal_element.h"

#include <QObject>

#include <functional>

struct s_GridObjectFilter {
    s_ObjAddr address = {};
    bool objectOn = false;      ///< Only the rows of `address`.
    bool workstationOn = false; ///< Only the rows that this workstation serves.

    bool operator==(const s_GridObjectFilter&) const = default;
};

/// Rows as they were at one moment, newest first, whatever becomes of their journal.
struct JournalSnapshot {
    int count = 0;
    std::function<CJournalElement(int row)> elementAtRow;
};

/// The time of which a journal still has all rows.
struct JournalSpan {
    QDateTime begin;
    QDateTime end;

    /// A save leaves rows behind that waited for acknowledgement, so these do not tell where the rest begins.
    static bool MayBegin(const CJournalElement& row) { return row.time.isValid() && !row.QuitReasonIs1or3or4(); }
};

/// What grids and reports see of a journal, live or saved: the rows that its filter shows, with the newest in row 0.
/// The signals come after the change and count shown rows only.
class JournalRowSource : public QObject {
    Q_OBJECT

public:
    using AddressTest = std::function<bool(s_ObjAddr)>;

    virtual int Count() const = 0;
    /// Nothing beyond the ends.
    virtual std::optional<CJournalElement> ElementAtRow(int row) const = 0;
    /// Of the shown rows or, without `shownRows`, of all.
    virtual JournalSnapshot Snapshot(const AddressTest& isWanted, bool shownRows) const = 0;
    /// Whatever the filter shows. Nothing when all rows have waited for acknowledgement.
    virtual std::optional<JournalSpan> Span() const = 0;

    const s_GridObjectFilter& Filter() const { return m_filter; }
    void SetFilter(const s_GridObjectFilter& filter);
    void SetFilterObject(s_ObjAddr address, bool on) { SetFilter({address, on, m_filter.workstationOn}); }
    bool ShowsOnly(s_ObjAddr address) const { return m_filter.objectOn && m_filter.address == address; }

signals:
    /// `added` rows appeared at the top of the grid, and then `dropped` rows left at its bottom.
    void RowsAdded(int added, int dropped);
    /// The same rows are shown, but some of their cells differ.
    void RowsChanged();
    void RowsReset();
    /// Follows the reset. The grid shows the top while the filter is on, and goes back to its old place afterwards.
    void ObjectFilterSwitched(bool on);

private:
    /// Finds the shown rows anew.
    virtual void ApplyFilter() = 0;

    s_GridObjectFilter m_filter;
};
