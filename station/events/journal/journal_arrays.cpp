#include "station/events/journal/journal_arrays.h"

#include "platform/time/clock.h"

#include <algorithm>

bool JournalRowArray::AddItem(CJournalElement element)
{
    return AddItems({std::move(element)}) == 1;
}

int JournalRowArray::AddItems(std::vector<CJournalElement> elements)
{
    const int shownBefore = Count();
    const int totalBefore = TotalCount();
    for (CJournalElement& element : elements) {
        if (TakeId(element))
            ShowIfPasses(*m_all.emplace_back(std::make_unique<CJournalElement>(std::move(element))));
    }
    const int taken = TotalCount() - totalBefore;
    const int added = Count() - shownBefore;
    const int dropped = Trim();
    if (added > 0 || dropped > 0)
        emit RowsAdded(added, dropped);
    return taken;
}

bool JournalRowArray::TakeId(CJournalElement& element)
{
    if (m_idRules.numbering)
        element.id = LastItemId().value_or(-1) + 1;
    return !m_idRules.refuseDoubles || m_ids.insert(element.id).second;
}

void JournalRowArray::Release(const CJournalElement& element)
{
    m_ids.erase(element.id);
    Forget(element);
}

void JournalRowArray::RemoveIf(const std::function<bool(const CJournalElement&)>& unwanted)
{
    if (std::ranges::none_of(m_all, [&unwanted](const auto& element) { return unwanted(*element); }))
        return;
    const auto shownRemoved = std::erase_if(m_shown, [&unwanted](const auto* element) { return unwanted(*element); });
    std::erase_if(m_all, [&](const auto& element) {
        const bool remove = unwanted(*element);
        if (remove)
            Release(*element);
        return remove;
    });
    if (shownRemoved > 0)
        emit RowsReset();
}

void JournalRowArray::Clear()
{
    RemoveIf([](const CJournalElement&) { return true; });
}

void JournalRowArray::Readdress(s_ObjAddr from, s_ObjAddr to, const std::function<bool(const CJournalElement&)>& moves)
{
    for (const auto& element : m_all) {
        if (element->address == from && moves(*element)) {
            Forget(*element);
            element->address = to;
        }
    }
    Refilter();
}

void JournalRowArray::SetMaxCount(std::size_t count)
{
    m_maxCount = count;
    if (const int dropped = Trim(); dropped > 0)
        emit RowsAdded(0, dropped);
}

void JournalRowArray::Refilter()
{
    const auto shownBefore = std::exchange(m_shown, {});
    ApplyFilter();
    // A reset takes the cursor from under the operator's hand.
    if (m_shown == shownBefore)
        emit RowsChanged();
    else
        emit RowsReset();
}

void JournalRowArray::ApplyFilter()
{
    m_shown.clear();
    for (const auto& element : m_all) {
        Forget(*element);
        ShowIfPasses(*element);
    }
}

const CJournalElement* JournalRowArray::ItemAt(int index, bool shownRows) const
{
    if (index < 0 || index >= (shownRows ? Count() : TotalCount()))
        return nullptr;
    return shownRows ? m_shown[index] : m_all[index].get();
}

std::optional<int> JournalRowArray::FindRowById(qint64 id) const
{
    const auto found = std::find_if(m_shown.rbegin(), m_shown.rend(), [id](const auto* row) { return row->id == id; });
    if (found == m_shown.rend())
        return std::nullopt;
    return static_cast<int>(found - m_shown.rbegin());
}

const CJournalElement* JournalRowArray::FindItemById(qint64 id) const
{
    const auto found = std::find_if(m_all.rbegin(), m_all.rend(), [id](const auto& row) { return row->id == id; });
    return found != m_all.rend() ? found->get() : nullptr;
}

std::optional<qint64> JournalRowArray::LastItemId() const
{
    return m_all.empty() ? std::nullopt : std::optional(m_all.back()->id);
}

std::optional<CJournalElement> JournalRowArray::ElementAtRow(int row) const
{
    const CJournalElement* element = ItemAtRow(row);
    return element ? std::optional(*element) : std::nullopt;
}

JournalSnapshot JournalRowArray::Snapshot(const AddressTest& isWanted, bool shownRows) const
{
    std::vector<CJournalElement> rows;
    for (int index = (shownRows ? Count() : TotalCount()) - 1; index >= 0; --index) {
        if (const CJournalElement& row = *ItemAt(index, shownRows); isWanted(row.address))
            rows.push_back(row);
    }
    const auto count = static_cast<int>(rows.size());
    return {count, [rows = std::move(rows)](int row) { return rows[row]; }};
}

std::optional<JournalSpan> JournalRowArray::Span() const
{
    QDateTime begin;
    for (const auto& row : m_all) {
        if (JournalSpan::MayBegin(*row) && (begin.isNull() || row->time < begin))
            begin = row->time;
    }
    return begin.isNull() ? std::nullopt : std::optional(JournalSpan{begin, platform::LocalNow()});
}

void JournalRowArray::ShowIfPasses(CJournalElement& element)
{
    if (Admit(element) && (!Filter().objectOn || element.address == Filter().address))
        m_shown.push_back(&element);
}

/// Returns how many of the dropped rows were shown.
int JournalRowArray::Trim()
{
    const int shownBefore = Count();
    while (m_all.size() > m_maxCount) {
        if (!m_shown.empty() && m_shown.front() == m_all.front().get())
            m_shown.pop_front();
        Release(*m_all.front());
        m_all.pop_front();
    }
    return shownBefore - Count();
}

CWatcherGridArray::CWatcherGridArray(std::size_t maxCount, RowTest isForThisWorkstation)
    : JournalRowArray(maxCount), m_isForThisWorkstation(std::move(isForThisWorkstation))
{
}

std::optional<qint64> CWatcherGridArray::FirstUnquitedId() const
{
    return m_unquited.empty() ? std::nullopt : std::optional(m_unquited.begin()->first);
}

std::optional<qint64> CWatcherGridArray::LastUnquitedId() const
{
    return m_unquited.empty() ? std::nullopt : std::optional(m_unquited.rbegin()->first);
}

std::set<s_ObjAddr> CWatcherGridArray::UnquitedObjects() const
{
    return {m_unquitedPerObject.keyBegin(), m_unquitedPerObject.keyEnd()};
}

std::vector<CJournalElement> CWatcherGridArray::UnquitedOfObject(s_ObjAddr address) const
{
    std::vector<CJournalElement> rows;
    for (const auto& [id, element] : m_unquited) {
        if (element->address == address)
            rows.push_back(*element);
    }
    return rows;
}

std::vector<CJournalElement> CWatcherGridArray::ApplyQuitings(const std::vector<Acknowledgement>& acknowledgements)
{
    std::vector<CJournalElement> touched;
    for (const Acknowledgement& acknowledgement : acknowledgements) {
        const auto waiting = m_waiting.find(acknowledgement.id);
        if (waiting == m_waiting.end() || acknowledgement.reason == kQuitAwaited)
            continue;
        CJournalElement& element = *waiting->second;
        Forget(element);
        element.Apply(acknowledgement);
        touched.push_back(element);
    }
    if (!touched.empty())
        emit RowsChanged();
    return touched;
}

std::optional<MessageIdRange> CWatcherGridArray::WaitingRange() const
{
    if (m_waiting.empty())
        return std::nullopt;
    return MessageIdRange{m_waiting.begin()->first, m_waiting.rbegin()->first};
}

bool CWatcherGridArray::Admit(CJournalElement& element)
{
    const bool admitted = !(Filter().objectOn || Filter().workstationOn) || m_isForThisWorkstation(element);
    if (element.QuitReasonIs4()) {
        m_waiting.emplace(element.id, &element);
        if (admitted && m_unquited.emplace(element.id, &element).second)
            ++m_unquitedPerObject[element.address];
    }
    return admitted;
}

void CWatcherGridArray::Forget(const CJournalElement& element)
{
    if (!element.QuitReasonIs4())
        return;
    m_waiting.erase(element.id);
    if (m_unquited.erase(element.id) == 0)
        return;
    if (--m_unquitedPerObject[element.address] == 0)
        m_unquitedPerObject.remove(element.address);
    m_changed = true;
}
