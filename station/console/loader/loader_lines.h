#pragma once

#include "station/events/texts/loader_row.h"

#include <deque>
#include <utility>

struct LoaderLine : s_LoaderRowTexts {
    qint64 id = 0; ///< Counts the lines from 0.
};

struct LoaderFilter {
    s_ObjAddr address = {};
    bool objectOn = false; ///< Only the lines of `address`.
    bool hideRepeats = false;

    bool operator==(const LoaderFilter&) const = default;
};

/// The latest lines of the Loader, of which a filter shows some.
class CLoaderGridArray {
public:
    static constexpr int kMaxCount = 100'000;

    void AddItem(const s_LoaderRowTexts& texts);

    const LoaderFilter& Filter() const { return m_filter; }
    void SetFilter(const LoaderFilter& filter);

    /// Oldest first, whatever the filter.
    const std::deque<LoaderLine>& All() const { return m_all; }
    /// The lines that are shown.
    int Count() const { return static_cast<int>(m_shown.size()); }
    /// Row 0 is the newest line that was shown at the last `TakeNewCount`. Null beyond the end.
    const LoaderLine* ItemAtRow(int row) const;
    /// How many lines have come on top of that one.
    int TakeNewCount() { return std::exchange(m_newCount, 0); }

private:
    void ShowIfPasses(const LoaderLine& line);

    LoaderFilter m_filter;
    std::deque<LoaderLine> m_all;
    std::deque<const LoaderLine*> m_shown;
    int m_newCount = 0;
};
