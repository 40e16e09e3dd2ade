#include "station/console/loader/loader_lines.h"

void CLoaderGridArray::AddItem(const s_LoaderRowTexts& texts)
{
    m_all.push_back({texts, m_all.empty() ? 0 : m_all.back().id + 1});
    ShowIfPasses(m_all.back());
    if (m_all.size() <= kMaxCount)
        return;
    if (!m_shown.empty() && m_shown.front() == &m_all.front())
        m_shown.pop_front();
    m_all.pop_front();
}

void CLoaderGridArray::SetFilter(const LoaderFilter& filter)
{
    m_filter = filter;
    m_shown.clear();
    for (const LoaderLine& line : m_all)
        ShowIfPasses(line);
}

const LoaderLine* CLoaderGridArray::ItemAtRow(int row) const
{
    return row >= 0 && row < Count() ? m_shown[Count() - 1 - row] : nullptr;
}

void CLoaderGridArray::ShowIfPasses(const LoaderLine& line)
{
    if ((!m_filter.objectOn || line.address == m_filter.address) && !(m_filter.hideRepeats && line.repeat))
        m_shown.push_back(&line);
}
