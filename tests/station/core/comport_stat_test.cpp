#include "station/core/comport_stat.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(ComportStat, RateCountsAcceptedMessagesAndKeepsItsMaximum)
{
    s_comport_stat stat;
    EXPECT_TRUE(stat.RateText().endsWith("\r\n.\r\n"));
    stat.AddBatch({.bytesReceived = 900, .framesAccepted = 25, .framesRefused = 4});
    stat.messages.Update(2000ms);
    EXPECT_EQ(stat.messages.Rate(), 12.5F);

    stat.AddBatch({.framesAccepted = 1});
    for (int i = 0; i < 6; ++i)
        stat.messages.Update(0ms);
    EXPECT_EQ(stat.RateText(), "Сообщ/с       =0.0\r\nСообщ/с (макс)=12.5\r\n      .\r\n");
    stat.messages.Update(1s);
    EXPECT_EQ(stat.messages.phase, 0);
}

TEST(ComportStat, BatchesAddUpBeyond32BitsAndSpareTheByteRate)
{
    s_comport_stat stat;
    stat.counters.bytesPerSecond = 7;
    const s_comport_counters batch{0xFFFFFFFF, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11};
    stat.AddBatch(batch);
    stat.AddBatch(batch);
    EXPECT_EQ(stat.counters.Text(), "+Байтов =8589934590\r\n-Байтов =4\r\nФлагов  =6\r\nНеформат=8\r\n"
                                    "OK      =10\r\nNotOK   =12\r\nBadCrc1 =14\r\nBadCrc2 =16\r\n");
    EXPECT_EQ(stat.ByteRateText(), "Б/с       =7\r\nБ/с (макс)=0\r\n");
}
