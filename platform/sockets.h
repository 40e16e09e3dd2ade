#pragma once

#include "platform/time/clock.h"

#include <QByteArray>

#include <optional>

namespace platform {

/// The TCP port of a service by its name, such as "mail", as the system's list in /etc/services has it.
std::optional<quint16> ServicePort(const char* name);

/// Blocks until the peer's system has confirmed all that was written to the connection, but no longer than `limit` of
/// real time. Returns how many bytes are still unconfirmed.
int WaitUntilConfirmed(qintptr connectedSocket, std::chrono::milliseconds limit);

/// Tells whether the peer of a TCP connection is still there. After a power cut, with a pulled cable or a new address
/// no end of the connection ever comes, and Linux itself holds on to it for a quarter of an hour. What counts is that
/// the peer's system answers: a program that is slow to read has not vanished.
class PeerWatch {
public:
    /// The socket must stay open for as long as it is asked about.
    explicit PeerWatch(qintptr connectedSocket);

    /// Has the system ask a peer that says nothing for a sign of life every few seconds. Without it only what is
    /// written to the peer can show that it has vanished. Some small network stacks never answer that: unless the peer
    /// `mustAnswer`, its silence counts only once it has answered.
    void ProbeWhenIdle(bool mustAnswer);

    /// The system is sending the same again because no answer has come to the first time.
    bool IsCutOff() const;
    /// Nothing at all has come for 25 s since the system began to ask again. So a peer to which something is sent every
    /// few seconds is given up within 30 s. Look about once a second while an answer is due.
    bool HasVanished();

private:
    int m_descriptor;
    // As of the last look that had found an answer, or that none was due.
    std::chrono::milliseconds m_answeredAt;
    quint32 m_segmentsReceived = 0;
    int m_callsBefore = 0;
    bool m_answersProbes = true;
};

/// Closing the connection will throw away what its peer has not confirmed. After an ordinary close the system goes on
/// sending that for minutes.
void ResetWhenClosed(qintptr connectedSocket);

/// While nobody listens on a port of this machine, the system may give that very port to an outgoing connection to it,
/// which then reaches itself. True, with a line in the log, for such a connection: close it, and the port is free again
/// at once for the peer.
bool RefuseIfConnectedToItself(qintptr connectedSocket);

/// A second handle on a connection. Qt closes its own the moment a write fails, and the bytes that had arrived but
/// were not yet read would go with it. The connection stays open for as long as this handle lives.
class SpareSocketHandle {
public:
    explicit SpareSocketHandle(qintptr connectedSocket);
    ~SpareSocketHandle();
    Q_DISABLE_COPY_MOVE(SpareSocketHandle)

    /// Up to `maxSize` of the bytes that have arrived; never waits.
    QByteArray ReadArrived(int maxSize);

    /// The peer sees the connection end, while what it has written can still be read here.
    void EndOutput();
    enum class Input { Bytes, Ended, Silence };
    /// Blocks for up to `limit` of real time, and reads nothing.
    Input AwaitInput(std::chrono::milliseconds limit);

private:
    int m_descriptor;
};

} // namespace platform
