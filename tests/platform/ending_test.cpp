#include "platform/process.h"
#include "platform/quit_signals.h"
#include "tests/support/wait_for.h"

#include <QTemporaryDir>

#include <unistd.h>

namespace {

using namespace std::chrono_literals;

/// Returns once the script has printed something.
void StartMarked(QProcess& process, const QString& script)
{
    process.start("env", {"MARK=1", "sh", "-c", script});
    ASSERT_TRUE(process.waitForReadyRead());
}

TEST(EndMarkedProcess, WaitsForOneAtWorkButNotForOneThatHasNotHeard)
{
    QProcess deaf;
    StartMarked(deaf, "trap '' TERM; echo; read line");
    platform::EndMarkedProcess(deaf.processId(), "MARK=1", 24h);
    ASSERT_TRUE(deaf.waitForFinished());
    EXPECT_EQ(deaf.exitStatus(), QProcess::CrashExit);

    QProcess busy;
    StartMarked(busy, "trap '(sleep 2; kill -USR1 $$) &' TERM; trap 'exit 0' USR1; echo; while :; do :; done");
    platform::EndMarkedProcess(busy.processId(), "MARK=1", 24h);
    ASSERT_TRUE(busy.waitForFinished());
    EXPECT_EQ(busy.exitStatus(), QProcess::NormalExit);
}

TEST(DestroyOrExit, WaitsNeitherForAnApplicationNorForALibraryThatHangs)
{
    static const auto hang = [] { std::this_thread::sleep_for(24h); };
    struct Hanging : QObject {
        ~Hanging() override { hang(); }
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(platform::DestroyOrExit(std::make_unique<Hanging>(), 7), testing::ExitedWithCode(7), "");
    const auto leaveMain = [] {
        std::atexit(hang);
        platform::DestroyOrExit(std::make_unique<QObject>(), 7);
        std::exit(7);
    };
    EXPECT_EXIT(leaveMain(), testing::ExitedWithCode(7), "");
}

TEST(ReplaceThisProcess, KeepsItsNumberButNoOpenFile)
{
    constexpr int kOpenFile = 9;
    const auto goOn = [] {
        ::dup2(STDOUT_FILENO, kOpenFile);
        const QString script =
            QString("test $$ = %1 && ! test -e /proc/$$/fd/%2 && exit $0").arg(::getpid()).arg(kOpenFile);
        std::ignore = platform::ReplaceThisProcess("/bin/sh", {"-c", script, "7"});
    };
    EXPECT_EXIT(goOn(), testing::ExitedWithCode(7), "");
    EXPECT_FALSE(platform::ReplaceThisProcess("/absent", {}));
}

TEST(StartedProgram, InheritsNoOpenFile)
{
    const int openFile = ::dup(STDOUT_FILENO);
    const QString script = QString("test -e /proc/$$/fd/%1; echo $? > new; mv new isClosed").arg(openFile);
    const QTemporaryDir folder;
    const auto isClosed = [&folder] {
        QFile answer(folder.filePath("isClosed"));
        return WaitFor([&answer] { return answer.open(QIODevice::ReadOnly); }) && answer.readAll() == "1\n" &&
               answer.remove();
    };
    platform::ShelteredProcess child;
    child.setWorkingDirectory(folder.path());
    child.start("sh", {"-c", script});
    EXPECT_TRUE(child.waitForFinished() && isClosed());
    EXPECT_TRUE(platform::StartDetached("sh", {"-c", script}, folder.path()) && isClosed());
    ::close(openFile);
}

} // namespace
