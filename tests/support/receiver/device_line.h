#pragma once

#include "tests/support/receiver/cut_off.h"
#include "tests/support/receiver/fake_device.h"

#include <QAbstractSocket>

#include <memory>

/// A device's UDP or TCP line to a receiver. It waits in real time and keeps the thread's event loop running meanwhile.
class DeviceLine {
public:
    enum class Kind { Udp, Tcp };
    static constexpr std::chrono::milliseconds kPatience = std::chrono::seconds(20);

    DeviceLine(Kind kind, quint16 port, const QString& host = "127.0.0.1");

    bool IsOpen() const { return m_socket->state() == QAbstractSocket::ConnectedState; }
    QString Error() const { return m_socket->errorString(); }
    quint16 LocalPort() const { return m_socket->localPort(); }

    /// One datagram, or more bytes of the stream.
    void Send(const QByteArray& bytes);
    /// The next `count` bytes from the receiver; fewer when no more came in time.
    QByteArray Receive(int count, std::chrono::milliseconds limit = kPatience);
    /// Hangs up once everything is sent.
    void Close();

    /// See ::SetCutOff.
    void SetCutOff(bool cutOff) { ::SetCutOff(*m_socket, cutOff); }

    /// Sends one packet and waits for its answer, passing over keep-alive bytes and commands.
    std::optional<DeviceAnswer> Report(const FakeDevice& device, PacketFormat format,
                                       const std::vector<DeviceMessage>& messages,
                                       std::chrono::milliseconds limit = kPatience);

private:
    void Collect();

    std::unique_ptr<QAbstractSocket> m_socket;
    QByteArray m_received;
    quint16 m_lastPackId = 0;
};
