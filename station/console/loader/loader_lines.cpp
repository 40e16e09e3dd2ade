#include "station/console/loader/loader_lines.h"

#include <algorithm>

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
    m_newCount = 0;
}

const LoaderLine* CLoaderGridArray::ItemAtRow(int row) const
{
    const int index = Count() - 1 - m_newCount - row;
    return row >= 0 && index >= 0 ? m_shown[index] : nullptr;
}

void CLoaderGridArray::ShowIfPasses(const LoaderLine& line)
{
    if ((!m_filter.objectOn || line.address == m_filter.address) && !(m_filter.hideRepeats && line.repeat)) {
        m_shown.push_back(&line);
        m_newCount = std::min(m_newCount + 1, Count());
    }
}
