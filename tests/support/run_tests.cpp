#include "tests/support/run_tests.h"

#include "tests/support/temp_installation.h"

#include <QNetworkProxy>

#include <gmock/gmock.h>

#include <csignal>
#include <optional>

namespace {

class InstallationPerTest : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override { m_installation.emplace(); }
    void OnTestEnd(const testing::TestInfo&) override { m_installation.reset(); }

    std::optional<TempInstallation> m_installation;
};

QtMessageHandler printMessage = nullptr;

/// The programs report with qCritical what only an error of theirs can cause.
void FailOnCriticalMessage(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    if (type == QtCriticalMsg)
        ADD_FAILURE() << text.toStdString();
    printMessage(type, context, text);
}

} // namespace

int RunTests(int& argc, char** argv)
{
    std::signal(SIGPIPE, SIG_IGN);
    qputenv("ZORVAN_OPENER", "true");
    // The tests' own sockets would ask the desktop for a proxy, also those that only listen.
    QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);
    const TempInstallation betweenTests;
    // Firebird reads its folder once per process, so it must outlive each test's installation. A station that a test
    // starts inherits it, and the two can then open one database together.
    qputenv("ZORVAN_FIREBIRD_FOLDER", betweenTests.Path("FB").toLocal8Bit());
    printMessage = qInstallMessageHandler(FailOnCriticalMessage);
    testing::InitGoogleMock(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new InstallationPerTest);
    return RUN_ALL_TESTS();
}
