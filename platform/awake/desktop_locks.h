#pragma once

#include <QDBusConnection>
#include <QObject>
#include <QThread>
#include <QVariant>

#include <functional>
#include <map>
#include <mutex>

namespace platform {

/// What the login manager and the services of the desktop's session grant. One that appears late or is started anew is
/// asked again. It works on a thread of its own, because even connecting to a bus may take half a minute.
class DesktopLocks : public QObject {
public:
    explicit DesktopLocks(const QString& reason);

    void KeepScreenOn(bool on);
    /// False when the thread hangs and needs this object for good.
    bool Stop();

private:
    struct Service;
    static const Service kServices[];

    struct Lock {
        QString owner;  ///< The program behind the service's name. The lock ends with it.
        QVariant token; ///< Gives it back.
    };

    void Post(std::function<void()> task);
    void AskAll();
    void Ask(const Service& service, const QDBusConnection& bus);
    void Release(const Service& service, const QDBusConnection& bus);
    bool Connect(QDBusConnection::BusType type);
    void OnOwnerChanged(const QString& name, const QString& owner);

    const QString m_reason;
    bool m_screenOn = false;
    std::map<const Service*, Lock> m_locks;
    QThread m_thread;
    std::mutex m_posting; ///< Held while a task is being queued.
};

} // namespace platform
