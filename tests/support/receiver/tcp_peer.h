#pragma once

#include "common/threads/event_thread.h"
#include "common/threads/mutexed.h"
#include "tests/support/wait_for.h"

#include <atomic>

class QTcpServer;
class QTcpSocket;

/// The program at the far end of one of the receiver's outgoing links. It has a thread of its own, so it goes on
/// reading while the test's thread is stopping the receiver. It talks to the newest connection.
class TcpPeer {
public:
    /// Takes a free port and listens on it, unless `listening` is false. Each caller gets the greeting.
    explicit TcpPeer(bool listening = true, QByteArray greeting = {});

    quint16 Port() const { return m_port; }
    void Listen();
    /// Closes the port and the connection.
    void GoAway();
    /// A stalled peer reads nothing, so that the sender's buffers fill up.
    void SetStalled(bool stalled);
    /// As with a pulled cable, nothing reaches the connection and its system confirms nothing.
    void SetCutOff(bool cutOff);

    bool IsConnected() const { return m_connected; }
    int ConnectionCount() const { return m_connectionCount; }

    void Send(const QByteArray& bytes);
    /// What has arrived since the last call; never waits.
    QByteArray ReadAvailable() { return m_received.Exchange({}); }

private:
    void Accept();
    void Read();

    const quint16 m_port;
    const QByteArray m_greeting;
    s_MutexedValue<QByteArray> m_received;
    std::atomic<bool> m_connected = false;
    std::atomic<int> m_connectionCount = 0;

    QTcpServer* m_server = nullptr;
    QTcpSocket* m_socket = nullptr;
    bool m_stalled = false;
    EventThread m_thread{"tcp peer"};
};

/// Runs the event loop until a TcpPeer or a PseudoTerminal has given at least `count` bytes, and returns all it gave.
template <typename Line>
QByteArray AwaitBytes(Line& line, int count)
{
    QByteArray bytes;
    static_cast<void>(WaitFor([&] { return (bytes += line.ReadAvailable()).size() >= count; }));
    return bytes;
}
