#pragma once

#include "station/events/journal/journal_element.h"
#include "station/objects/reload/change_list.h"

#include <QHash>
#include <QObject>

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

struct s_GridObjectFilter {
    s_ObjAddr address = {};
    bool objectOn = false;      ///< Only the rows of `address`.
    bool workstationOn = false; ///< Only the rows that this workstation serves.

    bool operator==(const s_GridObjectFilter&) const = default;
};

/// Journal rows in memory, oldest first, of which a filter shows some. Grids show the newest at the top.
/// The signals come after the change and count shown rows only.
class JournalRowArray : public QObject {
    Q_OBJECT

public:
    explicit JournalRowArray(std::size_t maxCount) : m_maxCount(maxCount) {}

    void AddItem(CJournalElement element);
    /// Oldest first; announced as one change.
    void AddItems(std::vector<CJournalElement> elements);
    void RemoveIf(const std::function<bool(const CJournalElement&)>& unwanted);
    void Clear();

    std::size_t MaxCount() const { return m_maxCount; }
    /// Drops the oldest rows beyond it.
    void SetMaxCount(std::size_t count);

    const s_GridObjectFilter& Filter() const { return m_filter; }
    void SetFilter(const s_GridObjectFilter& filter);
    void SetFilterObject(s_ObjAddr address, bool on);
    bool ShowsOnly(s_ObjAddr address) const { return m_filter.objectOn && m_filter.address == address; }
    /// Applies the filter anew, after what it depends on has changed.
    void Refilter();

    /// The rows that are shown.
    int Count() const { return static_cast<int>(m_shown.size()); }
    int TotalCount() const { return static_cast<int>(m_all.size()); }
    /// From the oldest; null beyond the end. A pointer is good until the array next changes.
    const CJournalElement* ItemAt(int index, bool shownRows = true) const;
    /// The row of a grid: 0 is the newest that is shown.
    const CJournalElement* ItemAtRow(int row) const { return ItemAt(Count() - 1 - row); }
    /// The row of a grid, if it is shown.
    std::optional<int> FindRowById(qint64 id) const;
    std::optional<qint64> LastItemId() const;

signals:
    /// `added` rows appeared at the top of the grid, and then `dropped` rows left at its bottom.
    void RowsAdded(int added, int dropped);
    /// The same rows are shown, but some of their cells differ.
    void RowsChanged();
    void RowsReset();
    /// Follows the reset. The grid shows the top while the filter is on, and goes back to its old place afterwards.
    void ObjectFilterSwitched(bool on);

protected:
    /// Asked once for each row that comes in or is filtered anew; false hides it whatever the object filter says.
    virtual bool Admit(CJournalElement& /*element*/) { return true; }
    /// The row is about to leave the array or to be filtered anew.
    virtual void Forget(const CJournalElement& /*element*/) {}

private:
    void ApplyFilter();
    void ShowIfPasses(CJournalElement& element);
    int Trim();

    std::size_t m_maxCount;
    s_GridObjectFilter m_filter;
    std::deque<std::unique_ptr<CJournalElement>> m_all;
    std::deque<const CJournalElement*> m_shown;
};

/// The main journal. It also knows which of its rows wait for this workstation's acknowledgement.
class CWatcherGridArray : public JournalRowArray {
public:
    using RowTest = std::function<bool(const CJournalElement&)>;

    /// `isForThisWorkstation` is applied while either filter is on.
    CWatcherGridArray(std::size_t maxCount, RowTest isForThisWorkstation);

    int UnquitedCount() const { return static_cast<int>(m_unquited.size()); }
    std::optional<qint64> LastUnquitedId() const;
    bool HasUnquitedOfObject(s_ObjAddr address) const { return m_unquitedPerObject.contains(address); }
    std::set<s_ObjAddr> UnquitedObjects() const;
    /// Oldest first.
    std::vector<CJournalElement> UnquitedOfObject(s_ObjAddr address) const;

    /// Of all waiting rows, also those of other workstations, which the filter may bring into view later.
    std::optional<MessageIdRange> WaitingRange() const;
    /// Rows that do not wait for acknowledgement are not touched. Returns the objects of those that were.
    std::set<s_ObjAddr> ApplyQuitings(const std::vector<Acknowledgement>& acknowledgements);
    /// Whether a waiting row has left since the last call.
    bool TakeChangedFlag() { return std::exchange(m_changed, false); }

private:
    bool Admit(CJournalElement& element) override;
    void Forget(const CJournalElement& element) override;

    RowTest m_isForThisWorkstation;
    std::map<qint64, CJournalElement*> m_waiting;        ///< Every row that waits, whichever workstation it is for.
    std::map<qint64, const CJournalElement*> m_unquited; ///< Those of them that are for this one.
    QHash<s_ObjAddr, int> m_unquitedPerObject;
    bool m_changed = false;
};

/// The alarms that are still open, under the main journal.
class CWatcherBottomGridArray : public JournalRowArray {
public:
    CWatcherBottomGridArray() : JournalRowArray(1000) {}
};

/// A journal that was read from a file.
class CSavedLogArray : public JournalRowArray {
public:
    CSavedLogArray() : JournalRowArray(10'000'000) {}
};
