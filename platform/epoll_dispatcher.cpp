#include "platform/epoll_dispatcher.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QSocketNotifier>
#include <QThread>

#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <map>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

namespace platform {
namespace {

// What does not fit is reported again by the next wait.
constexpr int kEventsPerWait = 256;

/// By QSocketNotifier::Type: Read, Write, Exception.
constexpr std::array<quint32, 3> kEventOfType{EPOLLIN, EPOLLOUT, EPOLLPRI};
// The system reports these unasked, and every notifier must hear of them.
constexpr quint32 kEndEvents = EPOLLHUP | EPOLLERR;

class EpollDispatcher final : public QAbstractEventDispatcher {
public:
    ~EpollDispatcher() override;

    /// False when the system had no descriptors left.
    bool Open();

    bool processEvents(QEventLoop::ProcessEventsFlags flags) override;
    void wakeUp() override { ::eventfd_write(m_wakeUps, 1); }
    void interrupt() override;

    void registerSocketNotifier(QSocketNotifier* notifier) override { SetNotifier(*notifier, notifier); }
    void unregisterSocketNotifier(QSocketNotifier* notifier) override { SetNotifier(*notifier, nullptr); }

    void registerTimer(int id, qint64 interval, Qt::TimerType type, QObject* owner) override;
    bool unregisterTimer(int id) override { return m_timers.erase(id) > 0; }
    bool unregisterTimers(QObject* owner) override;
    QList<TimerInfo> registeredTimers(QObject* owner) const override;
    int remainingTime(int id) override;

private:
    using Notifiers = std::array<QSocketNotifier*, kEventOfType.size()>;

    struct RunningTimer {
        TimerInfo info;
        QObject* owner;
        QDeadlineTimer deadline;
        bool firing = false; ///< Its handler may run a loop of its own, in which it must not fire again.
    };

    static quint32 EventsOf(const Notifiers& notifiers);
    bool Watch(int operation, int descriptor, quint32 events) const;
    void SetNotifier(const QSocketNotifier& place, QSocketNotifier* notifier);
    /// Waits without a limit for a negative time-out. True when a notifier has fired.
    bool ServeSockets(int timeoutMs);
    bool Notify(int descriptor, quint32 events);

    /// Negative when no timer can fire.
    int TimeToNextTimer() const;
    bool FireDueTimers();
    bool FireIfDue(int id);

    int m_epoll = -1;
    int m_wakeUps = -1;
    std::atomic<bool> m_interrupted = false;
    std::unordered_map<int, Notifiers> m_notifiers; ///< By descriptor.
    std::map<int, RunningTimer> m_timers;           ///< A worker has only a few.
};

EpollDispatcher::~EpollDispatcher()
{
    for (const int descriptor : {m_epoll, m_wakeUps}) {
        if (descriptor >= 0)
            ::close(descriptor);
    }
}

bool EpollDispatcher::Open()
{
    m_epoll = ::epoll_create1(EPOLL_CLOEXEC);
    m_wakeUps = ::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    return Watch(EPOLL_CTL_ADD, m_wakeUps, EPOLLIN);
}

bool EpollDispatcher::processEvents(QEventLoop::ProcessEventsFlags flags)
{
    m_interrupted = false;
    emit awake();
    // Posting an event also calls wakeUp, so one that comes after this ends the wait below.
    QCoreApplication::sendPostedEvents();

    const bool mayWait = flags.testFlag(QEventLoop::WaitForMoreEvents) && !m_interrupted;
    if (mayWait)
        emit aboutToBlock();
    const bool served = ServeSockets(mayWait ? TimeToNextTimer() : 0);
    return FireDueTimers() || served;
}

void EpollDispatcher::interrupt()
{
    m_interrupted = true;
    wakeUp();
}

quint32 EpollDispatcher::EventsOf(const Notifiers& notifiers)
{
    quint32 events = 0;
    for (std::size_t type = 0; type < notifiers.size(); ++type)
        events |= notifiers[type] ? kEventOfType[type] : 0;
    return events;
}

bool EpollDispatcher::Watch(int operation, int descriptor, quint32 events) const
{
    epoll_event watched{.events = events, .data = {.fd = descriptor}};
    return ::epoll_ctl(m_epoll, operation, descriptor, &watched) == 0;
}

void EpollDispatcher::SetNotifier(const QSocketNotifier& place, QSocketNotifier* notifier)
{
    const auto descriptor = static_cast<int>(place.socket());
    Notifiers& notifiers = m_notifiers[descriptor];
    const bool wasWatched = EventsOf(notifiers) != 0;
    notifiers[place.type()] = notifier;

    if (const quint32 events = EventsOf(notifiers); events == 0) {
        Watch(EPOLL_CTL_DEL, descriptor, 0);
        m_notifiers.erase(descriptor);
    } else if (!Watch(wasWatched ? EPOLL_CTL_MOD : EPOLL_CTL_ADD, descriptor, events)) {
        qWarning("socket %d cannot be watched: %s", descriptor, std::strerror(errno));
    }
}

bool EpollDispatcher::ServeSockets(int timeoutMs)
{
    std::array<epoll_event, kEventsPerWait> ready;
    const int count = ::epoll_wait(m_epoll, ready.data(), kEventsPerWait, timeoutMs);

    const auto news = std::span(ready).first(static_cast<std::size_t>(std::max(count, 0)));
    bool served = false;
    for (const epoll_event& event : news) {
        if (eventfd_t wakeUps = 0; event.data.fd == m_wakeUps)
            ::eventfd_read(m_wakeUps, &wakeUps);
        else
            served |= Notify(event.data.fd, event.events);
    }
    return served;
}

bool EpollDispatcher::Notify(int descriptor, quint32 events)
{
    bool served = false;
    for (std::size_t type = 0; type < kEventOfType.size(); ++type) {
        // Looked up each time: any handler may have closed this socket.
        const auto found = m_notifiers.find(descriptor);
        if (found == m_notifiers.end() || !found->second[type] || (events & (kEventOfType[type] | kEndEvents)) == 0)
            continue;
        QEvent activation(QEvent::SockAct);
        QCoreApplication::sendEvent(found->second[type], &activation);
        served = true;
    }
    return served;
}

void EpollDispatcher::registerTimer(int id, qint64 interval, Qt::TimerType type, QObject* owner)
{
    m_timers.insert_or_assign(
        id, RunningTimer{{id, int(interval), type}, owner, QDeadlineTimer(interval, Qt::PreciseTimer)});
}

bool EpollDispatcher::unregisterTimers(QObject* owner)
{
    return std::erase_if(m_timers, [owner](const auto& entry) { return entry.second.owner == owner; }) > 0;
}

QList<QAbstractEventDispatcher::TimerInfo> EpollDispatcher::registeredTimers(QObject* owner) const
{
    QList<TimerInfo> owned;
    for (const auto& [id, timer] : m_timers) {
        if (timer.owner == owner)
            owned.append(timer.info);
    }
    return owned;
}

int EpollDispatcher::remainingTime(int id)
{
    const auto found = m_timers.find(id);
    return found == m_timers.end() ? -1 : static_cast<int>(found->second.deadline.remainingTime());
}

int EpollDispatcher::TimeToNextTimer() const
{
    QDeadlineTimer next(QDeadlineTimer::Forever);
    for (const auto& [id, timer] : m_timers) {
        if (!timer.firing)
            next = std::min(next, timer.deadline);
    }
    return static_cast<int>(next.remainingTime());
}

bool EpollDispatcher::FireDueTimers()
{
    // Handlers start and stop timers, so the table cannot be walked meanwhile.
    std::vector<int> ids;
    for (const auto& [id, timer] : m_timers)
        ids.push_back(id);

    bool fired = false;
    for (const int id : ids)
        fired |= FireIfDue(id);
    return fired;
}

bool EpollDispatcher::FireIfDue(int id)
{
    const auto found = m_timers.find(id);
    if (found == m_timers.end() || found->second.firing || !found->second.deadline.hasExpired())
        return false;

    RunningTimer& timer = found->second;
    timer.deadline.setRemainingTime(timer.info.interval, Qt::PreciseTimer);
    timer.firing = true;
    QTimerEvent event(id);
    QCoreApplication::sendEvent(timer.owner, &event);

    if (const auto survivor = m_timers.find(id); survivor != m_timers.end())
        survivor->second.firing = false;
    return true;
}

} // namespace

void PrepareForManySockets(QThread& thread)
{
    if (thread.isRunning() || thread.eventDispatcher())
        return;
    // The thread deletes its dispatcher when it ends.
    if (auto dispatcher = std::make_unique<EpollDispatcher>(); dispatcher->Open())
        thread.setEventDispatcher(dispatcher.release());
}

} // namespace platform
