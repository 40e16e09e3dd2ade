#include "tests/support/system/running_program.h"

#include "tests/support/wait_for.h"

#include <QDir>

#include <gtest/gtest.h>
#include <sys/prctl.h>

#include <csignal>

RunningProgram::RunningProgram(const QString& name, const QString& folder, const QStringList& arguments)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("ZORVAN_HOME", folder);
    environment.insert("QT_QPA_PLATFORM", qEnvironmentVariable("ZORVAN_TEST_DISPLAY", "offscreen"));
    environment.insert("QT_FORCE_STDERR_LOGGING", "1");
    m_process.setProcessEnvironment(environment);
    m_process.setProcessChannelMode(QProcess::MergedChannels);
    m_process.start(QDir(PROGRAMS_FOLDER).filePath(name), arguments);
    EXPECT_TRUE(m_process.waitForStarted()) << qPrintable(name + ": " + m_process.errorString());
}

RunningProgram::~RunningProgram()
{
    Kill();
    if (testing::Test::HasFailure())
        std::cerr << "Output of " << qPrintable(m_process.program()) << ":\n" << qUtf8Printable(Output());
}

QString RunningProgram::Output()
{
    return QString::fromUtf8(m_output += m_process.readAll());
}

void RunningProgram::SendSignal(int number)
{
    // The id of a process that has ended is 0, and a signal to that would reach the whole process group.
    if (IsRunning())
        ::kill(static_cast<pid_t>(Id()), number);
}

std::optional<int> RunningProgram::AwaitExit()
{
    if (!WaitFor([this] { return !IsRunning(); }) || m_process.error() == QProcess::FailedToStart ||
        m_process.exitStatus() != QProcess::NormalExit)
        return std::nullopt;
    return m_process.exitCode();
}

std::optional<int> RunningProgram::Stop()
{
    SendSignal(SIGTERM);
    return AwaitExit();
}

void RunningProgram::Kill()
{
    m_process.kill();
    m_process.waitForFinished();
}

RunningProgram::TetheredProcess::TetheredProcess()
{
    setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
}
