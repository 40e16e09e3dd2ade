#include "platform/program_log.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "tests/support/reported_lines.h"

#include <gtest/gtest.h>

#include <thread>

TEST(ProgramLog, LeavesOutOnlyTheRepeatsOfAThreadThatAskedForIt)
{
    ASSERT_TRUE(platform::CreateInstallationFolder());
    const ReportedLines notOnTheTerminal;
    platform::KeepProgramLog("test.log");
    const auto sayTwice = [](const char* text) {
        qWarning("%s", text);
        qWarning("%s", text);
    };
    // The program does not forget what it has said, and this test may be repeated in it.
    const QByteArray news = "no sound server for " + platform::InstallationFolder().toUtf8();
    std::thread([&] {
        platform::LogNoRepeatsOfThisThread();
        sayTwice(news);
    }).join();
    sayTwice("alarms lost: 1");

    const auto log = platform::ReadFile(platform::InstallationPath("LOG/test.log"));
    ASSERT_TRUE(log);
    EXPECT_EQ(log->count(news), 1);
    EXPECT_EQ(log->count("alarms lost: 1"), 2);
}
