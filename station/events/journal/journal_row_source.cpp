#include "station/events/journal/journal_row_source.h"

void JournalRowSource::SetFilter(const s_GridObjectFilter& filter)
{
    if (filter == m_filter)
        return;
    const bool objectFilterSwitched =
        filter.objectOn != m_filter.objectOn || (filter.objectOn && filter.address != m_filter.address);
    m_filter = filter;
    ApplyFilter();
    emit RowsReset();
    if (objectFilterSwitched)
        emit ObjectFilterSwitched(m_filter.objectOn);
}
