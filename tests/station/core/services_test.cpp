#include "platform/instance_lock.h"
#include "platform/storage/installation.h"
#include "station/core/device_programmer.h"
#include "station/core/file_writer.h"
#include "station/core/grow_buffer.h"
#include "station/core/text_log.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/test_clock.h"

#include <QBuffer>
#include <QFile>

#include <gtest/gtest.h>

namespace {

TEST(CommonLog, StampsAndEscapesLinesAndDropsTheOldest)
{
    TestClock clock;
    clock.SetWallTime(QDateTime({2024, 1, 2}, {3, 4, 5, 6}));
    s_TimedLogLines log;
    log.AddLine("", "oldest");
    for (int line = 0; line < 2000; ++line)
        log.AddFormatted("модем: ", "Ёлка\r\n", QByteArray("\x00\x7F", 2));
    const std::vector<QString> lines = log.Take();
    EXPECT_EQ(lines.size(), 2000U);
    EXPECT_EQ(lines.front(), R"(03:04:05.006 модем: \xA8лка\r\n\x00\x7F)");
}

TEST(WindowText, KeepsTheNewestTextButTheStartOfAHugeBlock)
{
    s_SafeWindowText window;
    s_TextLog trace;
    trace.SetSink(&window);
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    trace.Write("to the file", true, &file);
    trace.Write(QByteArray("\0a", 2));
    EXPECT_EQ(file.data(), "to the file");
    EXPECT_EQ(window.Text(), "");

    trace.Write(QByteArray(4096, 'a') + "cut");
    EXPECT_EQ(window.Text(), QString(4096, 'a'));
    trace.Write("OK");
    EXPECT_EQ(window.Text().size(), 4096);
    EXPECT_TRUE(window.Text().endsWith(">\r\nOK"));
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

TEST(FileWriter, WritesWholeBlocksAndNoticesAFullDisk)
{
    QFile file(platform::InstallationPath("archive"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    s_FileWriter writer(file);
    EXPECT_TRUE(writer.Write(QByteArray(10000, 'a')));
    EXPECT_EQ(file.size(), 8192);
    EXPECT_TRUE(writer.Seek(0));
    EXPECT_EQ(file.size(), 10000);

    QFile full("/dev/full");
    ASSERT_TRUE(full.open(QIODevice::WriteOnly));
    EXPECT_FALSE(s_FileWriter(full).Write("a", true));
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
    EXPECT_TRUE(progress->WaitForFlag(1h, [] { return true; }));
    console.stopAtPercent = 0;
    EXPECT_FALSE(progress->WaitFor(1h));
}

} // namespace
