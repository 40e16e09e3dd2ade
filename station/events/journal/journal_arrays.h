#pragma once

#include "station/events/journal/journal_row_source.h"
#include "station/objects/reload/change_list.h"

#include <QHash>

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

/// For rows that do not come from the database, which gives each an id of its own.
struct JournalIdRules {
    bool numbering = false;     ///< A new row gets the id after the newest one's; the first gets 0.
    bool refuseDoubles = false; ///< A row whose id the array holds is not added.
};

/// Journal rows in memory, oldest first, of which a filter shows some.
class JournalRowArray : public JournalRowSource {
public:
    explicit JournalRowArray(std::size_t maxCount, JournalIdRules idRules = {})
        : m_maxCount(maxCount), m_idRules(idRules)
    {
    }

    /// False when the row is refused as a double.
    bool AddItem(CJournalElement element);
    /// Oldest first; announced as one change. Returns how many were not refused.
    int AddItems(std::vector<CJournalElement> elements);
    void RemoveIf(const std::function<bool(const CJournalElement&)>& unwanted);
    void Clear();
    /// Gives the rows of `from` that pass `moves` the address `to`.
    void Readdress(s_ObjAddr from, s_ObjAddr to, const std::function<bool(const CJournalElement&)>& moves);

    std::size_t MaxCount() const { return m_maxCount; }
    /// Drops the oldest rows beyond it.
    void SetMaxCount(std::size_t count);

    /// Applies the filter anew, after what it depends on has changed.
    void Refilter();

    int Count() const override { return static_cast<int>(m_shown.size()); }
    int TotalCount() const { return static_cast<int>(m_all.size()); }
    /// From the oldest; null beyond the end. A pointer is good until the array next changes.
    const CJournalElement* ItemAt(int index, bool shownRows = true) const;
    /// The row of a grid: 0 is the newest that is shown.
    const CJournalElement* ItemAtRow(int row) const { return ItemAt(Count() - 1 - row); }
    /// The row of a grid, if it is shown.
    std::optional<int> FindRowById(qint64 id) const;
    /// Also among the rows that are not shown.
    const CJournalElement* FindItemById(qint64 id) const;
    std::optional<qint64> LastItemId() const;

    std::optional<CJournalElement> ElementAtRow(int row) const override;
    JournalSnapshot Snapshot(const AddressTest& isWanted, bool shownRows) const override;
    /// Up to this moment.
    std::optional<JournalSpan> Span() const override;

protected:
    /// Asked once for each row that comes in or is filtered anew; false hides it whatever the object filter says.
    virtual bool Admit(CJournalElement& /*element*/) { return true; }
    /// The row is about to leave the array or to be filtered anew.
    virtual void Forget(const CJournalElement& /*element*/) {}

private:
    void ApplyFilter() override;
    bool TakeId(CJournalElement& element);
    void Release(const CJournalElement& element);
    void ShowIfPasses(CJournalElement& element);
    int Trim();

    std::size_t m_maxCount;
    JournalIdRules m_idRules;
    std::set<qint64> m_ids; ///< Kept only while doubles are refused.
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
    std::optional<qint64> FirstUnquitedId() const;
    std::optional<qint64> LastUnquitedId() const;
    bool HasUnquitedOfObject(s_ObjAddr address) const { return m_unquitedPerObject.contains(address); }
    std::set<s_ObjAddr> UnquitedObjects() const;
    /// Oldest first.
    std::vector<CJournalElement> UnquitedOfObject(s_ObjAddr address) const;

    /// Of all waiting rows, also those of other workstations, which the filter may bring into view later.
    std::optional<MessageIdRange> WaitingRange() const;
    /// Rows that do not wait for acknowledgement are not touched. Returns those that were.
    std::vector<CJournalElement> ApplyQuitings(const std::vector<Acknowledgement>& acknowledgements);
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
