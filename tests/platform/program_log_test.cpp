#include "platform/program_log.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"

#include <gtest/gtest.h>

#include <thread>

TEST(ProgramLog, LeavesOutOnlyTheRepeatsOfAThreadThatAskedForIt)
{
    ASSERT_TRUE(platform::CreateInstallationFolder());
    const QtMessageHandler usual = qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    platform::KeepProgramLog("test.log");
    const auto sayTwice = [](const char* text) {
        qWarning("%s", text);
        qWarning("%s", text);
    };
    std::thread([&] {
        platform::LogNoRepeatsOfThisThread();
        sayTwice("no sound server");
    }).join();
    sayTwice("alarms lost: 1");
    qInstallMessageHandler(usual);

    const auto log = platform::ReadFile(platform::InstallationPath("LOG/test.log"));
    ASSERT_TRUE(log);
    EXPECT_EQ(log->count("no sound server"), 1);
    EXPECT_EQ(log->count("alarms lost: 1"), 2);
}
