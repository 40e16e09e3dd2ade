#include "platform/awake/stay_awake.h"
#include "platform/storage/installation.h"
#include "tests/support/wait_for.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QDBusVirtualObject>
#include <QElapsedTimer>
#include <QProcess>
#include <QUrl>

#include <csignal>

using namespace std::chrono_literals;
using testing::UnorderedElementsAre;

namespace {

constexpr auto kReason = "Станция принимает тревоги";

/// The services that keep a computer awake, on a bus of their own.
class Desktop : public QDBusVirtualObject {
public:
    explicit Desktop(const QString& address) : m_bus(QDBusConnection::connectToBus(address, "desktop"))
    {
        EXPECT_TRUE(m_bus.registerVirtualObject("/", this, QDBusConnection::SubPath));
    }
    ~Desktop() override { QDBusConnection::disconnectFromBus("desktop"); }

    void Offer(const QString& service) { EXPECT_TRUE(m_bus.registerService(service)); }
    void Withdraw(const QString& service) { EXPECT_TRUE(m_bus.unregisterService(service)); }

    /// What was asked since the last call.
    std::vector<std::string> TakeCalls() { return std::exchange(m_calls, {}); }
    bool AwaitCalls(std::size_t count)
    {
        return WaitFor([&] { return m_calls.size() >= count; });
    }

private:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override
    {
        QStringList words{call.interface().section('.', -1), call.member()};
        for (const QVariant& argument : call.arguments()) {
            if (argument != kReason && argument != QCoreApplication::applicationName())
                words += argument.toString();
        }
        m_calls.push_back(words.join(' ').toStdString());
        const bool byDescriptor = call.interface().contains("login1");
        return bus.send(call.createReply(byDescriptor ? QVariant::fromValue(QDBusUnixFileDescriptor(STDIN_FILENO))
                                                      : QVariant(++m_lastCookie)));
    }

    QDBusConnection m_bus;
    std::vector<std::string> m_calls;
    quint32 m_lastCookie = 100;
};

bool IsAnyoneStillAsking()
{
    const QStringList threads = QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    return std::ranges::any_of(threads, [](const QString& thread) {
        QFile name("/proc/self/task/" + thread + "/comm");
        return name.open(QIODevice::ReadOnly) && name.readAll() == "stay awake\n";
    });
}

/// The library asks for the addresses only once, so all tests share one bus.
class Awake : public testing::Test {
protected:
    struct Bus {
        Bus()
        {
            Start();
            qputenv("DBUS_SYSTEM_BUS_ADDRESS", address.toUtf8());
            qputenv("DBUS_SESSION_BUS_ADDRESS", address.toUtf8());
        }
        ~Bus() { Stop(); }

        void Start()
        {
            daemon.start("dbus-daemon",
                         {"--session", "--nofork", "--nosyslog", "--print-address", "--address", address});
            EXPECT_TRUE(daemon.waitForReadyRead());
        }
        void Stop()
        {
            daemon.kill();
            daemon.waitForFinished();
        }

        QString address = "unix:path=" + QUrl::toPercentEncoding(platform::InstallationPath("bus"), "/");
        QProcess daemon;
    };

    static void SetUpTestSuite() { s_bus = std::make_unique<Bus>(); }
    static void TearDownTestSuite() { s_bus.reset(); }

    static inline std::unique_ptr<Bus> s_bus;
};

TEST_F(Awake, EveryServiceIsAskedAlsoOneThatComesLateOrIsStartedAnew)
{
    Desktop desktop(s_bus->address);
    desktop.Offer("org.freedesktop.login1");
    desktop.Offer("org.freedesktop.ScreenSaver");
    platform::StayAwake awake(kReason);
    ASSERT_TRUE(desktop.AwaitCalls(1));
    desktop.Offer("org.gnome.SessionManager");
    desktop.Offer("org.freedesktop.PowerManagement");
    ASSERT_TRUE(desktop.AwaitCalls(3));
    EXPECT_THAT(desktop.TakeCalls(), UnorderedElementsAre("Manager Inhibit sleep:idle block",
                                                          "SessionManager Inhibit 0 4", "Inhibit Inhibit"));

    awake.KeepScreenOn(true);
    ASSERT_TRUE(desktop.AwaitCalls(2));
    EXPECT_THAT(desktop.TakeCalls(), UnorderedElementsAre("SessionManager Inhibit 0 8", "ScreenSaver Inhibit"));
    awake.KeepScreenOn(false);
    ASSERT_TRUE(desktop.AwaitCalls(2));
    EXPECT_THAT(desktop.TakeCalls(), UnorderedElementsAre("SessionManager Uninhibit 103", "ScreenSaver UnInhibit 104"));

    desktop.Withdraw("org.gnome.SessionManager");
    desktop.Offer("org.gnome.SessionManager");
    ASSERT_TRUE(desktop.AwaitCalls(1));
    EXPECT_THAT(desktop.TakeCalls(), UnorderedElementsAre("SessionManager Inhibit 0 4"));
}

TEST_F(Awake, ABusThatIsStartedAnewIsAskedAnew)
{
    std::optional<Desktop> desktop(s_bus->address);
    desktop->Offer("org.gnome.SessionManager");
    platform::StayAwake awake(kReason);
    awake.KeepScreenOn(true);
    ASSERT_TRUE(desktop->AwaitCalls(2));

    s_bus->Stop();
    s_bus->Start();
    desktop.emplace(s_bus->address);
    desktop->Offer("org.gnome.SessionManager");
    awake.KeepScreenOn(false);
    ASSERT_TRUE(desktop->AwaitCalls(1));
    EXPECT_THAT(desktop->TakeCalls(), UnorderedElementsAre("SessionManager Inhibit 0 4"));
}

TEST_F(Awake, NobodyWaitsForABusThatDoesNotAnswer)
{
    ::kill(static_cast<pid_t>(s_bus->daemon.processId()), SIGSTOP);
    QElapsedTimer time;
    time.start();
    {
        platform::StayAwake awake(kReason);
        awake.KeepScreenOn(true);
    }
    EXPECT_LT(time.elapsed(), 5000);
    ::kill(static_cast<pid_t>(s_bus->daemon.processId()), SIGCONT);
    // What was left behind wakes up, and would ask the next test's services too.
    EXPECT_TRUE(WaitFor([] { return !IsAnyoneStillAsking(); }));
}

} // namespace
