#include "receiver/links/link_client_thread.h"

#include <QDebug>

#include <utility>

namespace {

// Then the loop takes a pass, so that a long queue does not hold up what the peer sends or a change of settings.
constexpr auto kSendBudget = 200ms;
constexpr auto kWarningPeriod = 10s;
// No event tells of the peer's confirmation, so a loop that needs one waits for it in pieces.
constexpr auto kCutOffWait = 100ms;
// A single lost packet is not worth a line in the log.
constexpr auto kCutOffReportDelay = 2s;
constexpr auto kDrainWait = 5ms;

} // namespace

CLinkClientThread::CLinkClientThread(std::chrono::milliseconds connectTimeout, std::chrono::seconds silenceTimeout)
    : CTcpServerVyx_thread_CLIENT(connectTimeout), m_warningTimer(s_TickTimer::Expired(kWarningPeriod)),
      m_cutOffTimer(kCutOffReportDelay)
{
    SetLimits({.silenceTimeout = silenceTimeout, .dropVanished = true});
    SetEndpoint({});
}

void CLinkClientThread::SendQueued()
{
    // The system would take megabytes more, for a quarter of an hour, and lose them all with the connection.
    if (PeerIsCutOff()) {
        const SOCK_UID uid = Connection().Uid();
        const bool onlyProbes = Connection().WaitForDelivery(uid, kCutOffWait) == 0 && Connection().IsCutOff(uid);
        NextPassWithin(onlyProbes ? kCutOffWait : 0ms);
        return;
    }

    const s_TickTimer budget(kSendBudget);
    while (Connection().KeepsUp() && SendOldest()) {
        if (budget.IsExpired()) {
            NextPassWithin(0ms);
            return;
        }
    }
}

bool CLinkClientThread::HasTarget() const
{
    const s_tcp_endpoint target = Endpoint();
    return !target.host.isEmpty() && target.port != 0;
}

void CLinkClientThread::ReportTarget(const QString& changed, const QString& invalid)
{
    const s_tcp_endpoint target = Endpoint();
    if (std::exchange(m_reportedTarget, target) != target)
        qDebug().noquote() << changed;
    if (!HasTarget() && m_warningTimer.RestartIfExpired())
        qDebug().noquote() << invalid;
}

void CLinkClientThread::OnStopping()
{
    if (const qint64 lost = Drain(); lost > 0)
        qWarning("exit: %s did not take the last %lld bytes", qUtf8Printable(PeerName()), lost);
}

bool CLinkClientThread::PeerIsCutOff()
{
    const bool cutOff = Connection().IsCutOff(Connection().Uid());
    if (!cutOff)
        m_cutOffTimer.Restart();
    const bool isReported = cutOff && (m_cutOffReported || m_cutOffTimer.IsExpired());
    if (std::exchange(m_cutOffReported, isReported) != isReported)
        qInfo("%s %s", qUtf8Printable(PeerName()), cutOff ? "does not answer: messages are held" : "answers again");
    return cutOff;
}

qint64 CLinkClientThread::Drain()
{
    const SOCK_UID uid = Connection().Uid();
    const s_TickTimer limit(kExitTimeLimit);
    s_TickTimer patience(kExitPatience);
    quint64 written = 0;
    qint64 unconfirmed = 0;
    for (bool done = false; !done && Connection().IsConnected();) {
        SendQueued();
        const auto before = std::pair(written, unconfirmed);
        written = Connection().GetSockInfo(uid).value().bytesSent;
        unconfirmed = Connection().WaitForDelivery(uid, kDrainWait);
        if (before != std::pair(written, unconfirmed))
            patience.Restart();
        done = patience.IsExpired() || limit.IsExpired() || (unconfirmed == 0 && !SendOldest());

        // Closing over unread input would reset the connection instead of ending it.
        Waker().Wait(0ms);
        Connection().ReadAllSockets();
        DiscardInput();
    }
    return unconfirmed;
}

QString CLinkClientThread::PeerName() const
{
    const s_tcp_endpoint target = Endpoint();
    return target.host + ':' + QString::number(target.port);
}
