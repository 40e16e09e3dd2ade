#include "station/events/journal/journal_arrays.h"

#include <gtest/gtest.h>

TEST(JournalRowArray, NumbersItsRowsFromZero)
{
    JournalRowArray rows(2, {.numbering = true});
    rows.AddItems({{.id = 70}, {.id = 70}, {.id = 5}});
    EXPECT_EQ(rows.ItemAt(0)->id, 1);
    EXPECT_EQ(rows.LastItemId(), 2);
}

TEST(JournalRowArray, RefusesAnIdForAsLongAsItHoldsIt)
{
    JournalRowArray rows(2, {.refuseDoubles = true});
    EXPECT_EQ(rows.AddItems({{.id = 1}, {.id = 1}, {.id = 2}, {.id = 3}}), 3);
    EXPECT_FALSE(rows.AddItem({.id = 2}));
    EXPECT_TRUE(rows.AddItem({.id = 1})) << "it had been pushed out";
    rows.Clear();
    EXPECT_TRUE(rows.AddItem({.id = 3}));
}

TEST(JournalRowArray, FindsHiddenRowsByIdAndTheEndsOfTheWaitingOnes)
{
    CWatcherGridArray rows(10, [](const CJournalElement&) { return true; });
    EXPECT_FALSE(rows.FirstUnquitedId());
    for (const qint64 id : {4, 5, 6})
        rows.AddItem({.id = id, .address = {quint16(id), 1}, .quitReason = id > 4 ? kQuitAwaited : kQuitAutomatic});
    EXPECT_EQ(rows.FirstUnquitedId(), 5);
    EXPECT_EQ(rows.LastUnquitedId(), 6);

    rows.SetFilterObject({5, 1}, true);
    EXPECT_FALSE(rows.FindRowById(4));
    EXPECT_EQ(rows.FindItemById(4), rows.ItemAt(0, false));
    EXPECT_FALSE(rows.FindItemById(7));
}
