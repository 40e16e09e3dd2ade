#include "receiver/transport/sockets/tcp_client_socket.h"

#include "common/connect_to_host.h"
#include "platform/sockets.h"
#include "receiver/transport/loop_waker.h"

#include <QTcpSocket>

namespace {

constexpr qint64 kMostUnsentBytes = 64 * 1024;

} // namespace

CTcpServerVyx_client_socket::CTcpServerVyx_client_socket(const s_tcp_limits& limits, CLoopWaker& waker)
    : CTcpServerVyx_container(limits, waker)
{
}

bool CTcpServerVyx_client_socket::ConnectToHostWait(const QString& host, quint16 port,
                                                    std::chrono::milliseconds timeout,
                                                    const CTcpServerVyx_stopper& needStop)
{
    if (IsConnected())
        return true;
    CloseSocket(m_uid);
    if (host.isEmpty() || port == 0)
        return false;

    bool reached = false; // A peer may answer and hang up within one wait.
    auto socket = std::make_unique<QTcpSocket>();
    {
        const QObject attempt;
        QObject::connect(socket.get(), &QTcpSocket::connected, &attempt, [&] { reached = true; });
        QObject::connect(socket.get(), &QTcpSocket::stateChanged, &attempt, [this] { Waker().Wake(); });
        ConnectToHost(*socket, host, port);
        WaitUntil(
            [&] { return reached || socket->state() == QAbstractSocket::UnconnectedState || (needStop && needStop()); },
            timeout);
    }
    if (!reached || platform::RefuseIfConnectedToItself(socket->socketDescriptor()))
        return false;
    AdoptSocket(m_uid, std::move(socket), {});
    return true;
}

bool CTcpServerVyx_client_socket::KeepsUp() const
{
    return IsConnected() && UnsentBytes(m_uid) < kMostUnsentBytes;
}

void CTcpServerVyx_client_socket::WaitUntil(const std::function<bool()>& done, std::chrono::milliseconds timeout)
{
    const s_TickTimer limit(timeout);
    while (!done() && !limit.IsExpired())
        Waker().Wait(limit.TimeToExpiry());
    // This wait may have used up a wake-up that was meant for the owner's loop.
    Waker().Wake();
}
