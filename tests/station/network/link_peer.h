#pragma once

#include "tests/support/wait_for.h"

#include <QNetworkProxy>
#include <QTcpSocket>

/// The other end of one of the station's links, on the loopback interface.
class LinkPeer : public QTcpSocket {
public:
    LinkPeer() { setProxy(QNetworkProxy::NoProxy); }

    /// One attempt.
    bool TryConnect(quint16 port, const QString& host = "127.0.0.1")
    {
        abort();
        connectToHost(host, port);
        return waitForConnected();
    }

    /// Keeps trying while the link opens its listener.
    [[nodiscard]] bool Join(quint16 port)
    {
        return WaitFor([&] { return IsConnected() || TryConnect(port); });
    }

    /// Returns once the system has all the bytes.
    void Send(const QByteArray& bytes)
    {
        write(bytes);
        while (bytesToWrite() > 0 && waitForBytesWritten()) {
        }
    }

    /// The next `count` bytes; fewer when they do not come.
    QByteArray Receive(qint64 count)
    {
        return WaitFor([&] { return bytesAvailable() >= count; }) ? read(count) : readAll();
    }

    /// From now on the link's bytes pile up in the system's buffers.
    void StopReading() { setReadBufferSize(1); }

    bool IsConnected() const { return state() == ConnectedState; }
    [[nodiscard]] bool WaitUntilDropped() const
    {
        return WaitFor([this] { return !IsConnected(); });
    }
};
