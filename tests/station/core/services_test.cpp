#include "platform/instance_lock.h"
#include "station/core/device_programmer.h"
#include "station/core/grow_buffer.h"
#include "station/core/text_log.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/test_clock.h"

#include <QBuffer>

#include <gtest/gtest.h>

namespace {

TEST(CommonLog, StampsAndEscapesLinesAndDropsTheOldest)
{
    TestClock clock;
    clock.SetWallTime(QDateTime({2024, 1, 2}, {3, 4, 5, 6}));
    s_TimedLogLines log;
    log.AddFormatted("oldest", {});
    for (int line = 0; line < 2000; ++line)
        log.AddFormatted("Ёлка\r\n", QByteArray("\x00\x7F", 2), "модем: ");
    const std::vector<QString> lines = log.Take();
    EXPECT_EQ(lines.size(), 2000U);
    EXPECT_EQ(lines.front(), R"(03:04:05.006 модем: \xA8лка\r\n\x00\x7F)");
}

TEST(WindowText, KeepsTheNewestTextButTheStartOfAHugeBlock)
{
    s_SafeWindowText window;
    window.Append(QByteArray("\0a", 2));
    EXPECT_EQ(window.Text(), "");

    window.Append(QByteArray(4096, 'a') + "cut");
    EXPECT_EQ(window.Text(), QString(4096, 'a'));
    window.Append("OK");
    EXPECT_EQ(window.Text().size(), 4096);
    EXPECT_TRUE(window.Text().endsWith(">\r\nOK"));
}

TEST(TextLog, GoesEitherToTheFileOrToTheWindow)
{
    s_SafeWindowText window;
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    s_TextLog trace;
    trace.Write("no sink", false, &file);
    trace.SetSink(&window);
    trace.Write("no file", true);
    trace.Write("file", true, &file);
    EXPECT_EQ(window.Text(), "");
    trace.Write("window", false, &file);
    EXPECT_EQ(file.data(), "file");
    EXPECT_TRUE(window.Text().endsWith("window"));
}

TEST(GrowBuffer, RefusesWhatWouldPassItsMaximum)
{
    s_GrowBuffer buffer(4);
    EXPECT_TRUE(buffer.Append("abc"));
    EXPECT_FALSE(buffer.Append("de"));
    buffer.Consume(1);
    EXPECT_TRUE(buffer.Append("de"));
    EXPECT_EQ(buffer.GetData(), "bcde");
}

TEST(DeviceProgrammer, AToolThatCannotStartIsNotReportedAsRunning)
{
    ScriptedOperator console;
    EXPECT_FALSE(RunDeviceProgrammerOnce(false));
    EXPECT_FALSE(RunDeviceProgrammerOnce(true, &console));
    EXPECT_EQ(console.Notices().size(), 1U);

    platform::InstanceLock tool(kDeviceProgrammerLock);
    ASSERT_EQ(tool.Acquire(), platform::InstanceLock::Outcome::Acquired);
    EXPECT_TRUE(RunDeviceProgrammerOnce(true, &console));
    EXPECT_TRUE(console.WasTold("Программатор уже открыт"));
}

TEST(Progress, AWaitEndsWithTheTimeTheFlagOrTheStopButton)
{
    ScriptedOperator console;
    const auto progress = console.StartProgress({});
    EXPECT_TRUE(progress->WaitFor(1ms));
    EXPECT_FALSE(progress->WaitFor(1h, [] { return true; }));
    EXPECT_TRUE(progress->WaitForFlag(1h, [] { return true; }));
    console.stopAtPercent = 0;
    EXPECT_FALSE(progress->WaitForFlag(1h, [] { return false; }));
}

} // namespace
