#include "receiver/links/link_client_thread.h"

#include <QDebug>

namespace {

// Then the loop takes a pass, so that a long queue does not hold up what the peer sends or a change of settings.
constexpr auto kSendBudget = 200ms;
constexpr auto kWarningPeriod = 10s;

} // namespace

CLinkClientThread::CLinkClientThread(std::chrono::milliseconds connectTimeout, std::chrono::seconds silenceTimeout,
                                     QObject* parent)
    : CTcpServerVyx_thread_CLIENT(parent, connectTimeout), m_warningTimer(s_TickTimer::Expired(kWarningPeriod))
{
    SetLimits({.silenceTimeout = silenceTimeout});
    SetEndpoint({});
}

void CLinkClientThread::SendQueued()
{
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
    const s_TickTimer limit(kExitDrainTime);
    while (Connection().FlushWait(limit.TimeToExpiry()) && !limit.IsExpired() && SendOldest()) {
    }
    const qint64 lost = Connection().WaitForDelivery(Connection().Uid(), limit.GetRemaining());
    if (lost > 0)
        qWarning("exit: %s:%d did not take the last %lld bytes", qUtf8Printable(Endpoint().host), Endpoint().port,
                 lost);
    // Closing over unread input would reset the connection instead of ending it.
    Waker().Wait(0ms);
}
