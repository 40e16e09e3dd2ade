#pragma once

#include <QByteArray>

#include <chrono>

namespace platform {

/// Lets as many connections wait on a listening socket as the system allows. Qt asks for only 50, which turns
/// devices away when hundreds of them come back at once.
void WidenListenBacklog(qintptr listeningSocket);

/// Has the system end the connection within half a minute when its peer has vanished without closing it.
void WatchForVanishedPeer(qintptr connectedSocket);

/// Blocks until the peer's system has confirmed all that was written to the connection, but no longer than `limit` of
/// real time. Returns how many bytes are still unconfirmed.
int WaitUntilConfirmed(qintptr connectedSocket, std::chrono::milliseconds limit);

/// Whether the system is sending the same bytes again because the peer's system has not answered, as over a pulled
/// cable. A peer that is there but does not read is not cut off.
bool IsPeerCutOff(qintptr connectedSocket);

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
