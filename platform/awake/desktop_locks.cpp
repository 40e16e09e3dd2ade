#include "platform/awake/desktop_locks.h"

#include "platform/program_log.h"

#include <QCoreApplication>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDBusServiceWatcher>
#include <QDeadlineTimer>
#include <QDebug>
#include <QFile>
#include <QTimer>

#include <chrono>

using namespace std::chrono_literals;

namespace platform {
namespace {

constexpr auto kRetryPeriod = 1min;
constexpr int kAnswerTimeMs = 5000;
constexpr auto kExitPatience = 500ms;

constexpr auto kSystem = QDBusConnection::SystemBus;
constexpr auto kSession = QDBusConnection::SessionBus;

constexpr auto kLoginManager = "org.freedesktop.login1";
constexpr auto kSessionManager = "org.gnome.SessionManager"; // MATE and Cinnamon have it too.

/// The program's own connections, apart from those that Qt shares.
QString NameOf(QDBusConnection::BusType bus)
{
    return bus == kSystem ? "stay awake: system" : "stay awake: session";
}

/// Where there is none, the library would start one.
bool HasSessionBus()
{
    return qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS") ||
           QFile::exists(qEnvironmentVariable("XDG_RUNTIME_DIR") + "/bus");
}

} // namespace

struct DesktopLocks::Service {
    QDBusConnection::BusType bus;
    const char* name;
    const char* path;
    const char* interface;
    bool forScreen;
    const char* release; ///< Null where the lock ends with the descriptor that stands for it.

    QVariantList Arguments(const QString& reason) const
    {
        constexpr quint32 kNoWindow = 0;
        constexpr quint32 kSuspend = 4;
        constexpr quint32 kIdle = 8;
        const QString program = QCoreApplication::applicationName();
        if (name == QLatin1String(kLoginManager))
            return {"sleep:idle", program, reason, "block"};
        if (name == QLatin1String(kSessionManager))
            return {program, kNoWindow, reason, forScreen ? kIdle : kSuspend};
        return {program, reason};
    }
};

constexpr DesktopLocks::Service DesktopLocks::kServices[] = {
    {kSystem, kLoginManager, "/org/freedesktop/login1", "org.freedesktop.login1.Manager", false, nullptr},
    {kSession, kSessionManager, "/org/gnome/SessionManager", kSessionManager, false, "Uninhibit"},
    {kSession, kSessionManager, "/org/gnome/SessionManager", kSessionManager, true, "Uninhibit"},
    {kSession, "org.freedesktop.PowerManagement", "/org/freedesktop/PowerManagement/Inhibit",
     "org.freedesktop.PowerManagement.Inhibit", false, "UnInhibit"},
    {kSession, "org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "org.freedesktop.ScreenSaver", true,
     "UnInhibit"},
};

DesktopLocks::DesktopLocks(const QString& reason) : m_reason(reason)
{
    moveToThread(&m_thread);
    m_thread.setObjectName("stay awake");
    m_thread.start();
    Post([this] {
        LogNoRepeatsOfThisThread(); // A service that refuses is asked every minute.
        auto* retry = new QTimer(this);
        retry->callOnTimeout(this, &DesktopLocks::AskAll);
        retry->start(kRetryPeriod);
        AskAll();
    });
}

bool DesktopLocks::Stop()
{
    Post([this] {
        qDeleteAll(children());
        m_locks.clear();
        // The services drop the locks of whoever leaves.
        for (const auto bus : {kSystem, kSession})
            QDBusConnection::disconnectFromBus(NameOf(bus));
        // Qt wakes the event loop after it has queued a task. The loop must not be gone by then.
        const std::lock_guard nobodyPosts(m_posting);
        m_thread.quit();
    });
    return m_thread.wait(QDeadlineTimer(kExitPatience));
}

void DesktopLocks::Post(std::function<void()> task)
{
    const std::lock_guard posting(m_posting);
    QMetaObject::invokeMethod(this, std::move(task), Qt::QueuedConnection);
}

void DesktopLocks::KeepScreenOn(bool on)
{
    Post([this, on] {
        m_screenOn = on;
        AskAll();
    });
}

void DesktopLocks::AskAll()
{
    for (const Service& service : kServices) {
        const bool wanted = !service.forScreen || m_screenOn;
        // A bus that was started anew has forgotten the locks, and connecting to it drops them here too.
        if (!Connect(service.bus) || wanted == m_locks.contains(&service))
            continue;
        const QDBusConnection bus(NameOf(service.bus));
        if (wanted)
            Ask(service, bus);
        else
            Release(service, bus);
    }
}

void DesktopLocks::Ask(const Service& service, const QDBusConnection& bus)
{
    // Qt 6.8 does not say who has answered.
    const QString owner = bus.interface()->serviceOwner(service.name);
    if (owner.isEmpty())
        return;
    QDBusMessage call = QDBusMessage::createMethodCall(owner, service.path, service.interface, "Inhibit");
    call.setArguments(service.Arguments(m_reason));
    call.setAutoStartService(false);
    const QDBusMessage reply = bus.call(call, QDBus::Block, kAnswerTimeMs);
    if (reply.type() == QDBusMessage::ReplyMessage)
        m_locks[&service] = {owner, reply.arguments().value(0)};
    else if (bus.interface()->isServiceRegistered(owner))
        qWarning().noquote() << service.name << "does not keep the computer awake:" << reply.errorMessage();
}

void DesktopLocks::Release(const Service& service, const QDBusConnection& bus)
{
    QDBusMessage call = QDBusMessage::createMethodCall(service.name, service.path, service.interface, service.release);
    call.setArguments({m_locks.extract(&service).mapped().token});
    bus.call(call, QDBus::NoBlock);
}

bool DesktopLocks::Connect(QDBusConnection::BusType type)
{
    const QString name = NameOf(type);
    if (QDBusConnection(name).isConnected())
        return true;
    std::erase_if(m_locks, [type](const auto& lock) { return lock.first->bus == type; });
    if (type == kSession && !HasSessionBus())
        return false;
    QDBusConnection::disconnectFromBus(name);
    const QDBusConnection bus = QDBusConnection::connectToBus(type, name);
    if (!bus.isConnected())
        return false;

    auto* watcher = new QDBusServiceWatcher(this);
    watcher->setConnection(bus);
    for (const Service& service : kServices) {
        if (service.bus == type)
            watcher->addWatchedService(service.name);
    }
    connect(watcher, &QDBusServiceWatcher::serviceOwnerChanged, this,
            [this](const QString& service, const QString&, const QString& owner) { OnOwnerChanged(service, owner); });
    return true;
}

void DesktopLocks::OnOwnerChanged(const QString& name, const QString& owner)
{
    std::erase_if(m_locks, [&](const auto& lock) { return lock.first->name == name && lock.second.owner != owner; });
    AskAll();
}

} // namespace platform
