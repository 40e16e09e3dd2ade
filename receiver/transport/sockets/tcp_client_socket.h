#pragma once

#include "receiver/transport/sockets/socket_container.h"

#include <functional>

/// Asked during a wait; true ends it.
using CTcpServerVyx_stopper = std::function<bool()>;

/// A socket container with one outgoing connection, which keeps its identifier over all reconnections.
class CTcpServerVyx_client_socket : public CTcpServerVyx_container {
public:
    CTcpServerVyx_client_socket(const s_tcp_limits& limits, CLoopWaker& waker);

    SOCK_UID Uid() const { return m_uid; }
    bool IsConnected() const { return CTcpServerVyx_container::IsConnected(m_uid); }

    /// True at once when connected. Otherwise forgets the old connection and makes one attempt while the thread's
    /// events keep running. A refusal ends the attempt at once; `needStop` is asked after every wake-up.
    bool ConnectToHostWait(const QString& host, quint16 port, std::chrono::milliseconds timeout,
                           const CTcpServerVyx_stopper& needStop = {});

    /// False when the bytes were not taken.
    bool Write(const QByteArray& bytes) { return WriteToSock(m_uid, bytes) >= 0; }
    /// Whether to take more from a queue: what sits in a stalled socket is lost with the connection.
    bool KeepsUp() const;

private:
    void WaitUntil(const std::function<bool()>& done, std::chrono::milliseconds timeout);

    const SOCK_UID m_uid = NextSockUid();
};
