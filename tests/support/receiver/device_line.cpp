#include "tests/support/receiver/device_line.h"

#include "common/command_frame.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QNetworkDatagram>
#include <QNetworkProxy>
#include <QTcpSocket>
#include <QUdpSocket>

DeviceLine::DeviceLine(Kind kind, quint16 port, const QString& host)
{
    if (kind == Kind::Udp)
        m_socket = std::make_unique<QUdpSocket>();
    else
        m_socket = std::make_unique<QTcpSocket>();
    m_socket->setProxy(QNetworkProxy::NoProxy);
    m_socket->connectToHost(host, port, QIODevice::ReadWrite, QAbstractSocket::IPv4Protocol);
    m_socket->waitForConnected(kPatience.count());
    m_socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    // Answers to a burst must not be dropped while this thread waits for the processor.
    if (kind == Kind::Udp)
        m_socket->setSocketOption(QAbstractSocket::ReceiveBufferSizeSocketOption, 4 << 20);
}

void DeviceLine::Send(const QByteArray& bytes)
{
    if (!IsOpen())
        return;
    m_socket->write(bytes);
    while (m_socket->bytesToWrite() > 0 && m_socket->waitForBytesWritten(kPatience.count())) {
    }
}

QByteArray DeviceLine::Receive(int count, std::chrono::milliseconds limit)
{
    const QDeadlineTimer deadline(limit);
    for (Collect(); m_received.size() < count && IsOpen() && !deadline.hasExpired(); Collect()) {
        if (!m_socket->waitForReadyRead(2))
            QCoreApplication::processEvents();
    }
    const QByteArray bytes = m_received.left(count);
    m_received.remove(0, bytes.size());
    return bytes;
}

void DeviceLine::Close()
{
    m_socket->close();
}

std::optional<DeviceAnswer> DeviceLine::Report(const FakeDevice& device, PacketFormat format,
                                               const std::vector<DeviceMessage>& messages,
                                               std::chrono::milliseconds limit)
{
    Send(device.Packet(format, messages, ++m_lastPackId));
    const int size = FakeDevice::AnswerSize(format);
    QByteArray bytes = Receive(size, limit);
    while (bytes.startsWith('_') || bytes.startsWith('&')) {
        const int unasked = bytes.startsWith('_') ? 1 : kCommandFrameSize;
        bytes = (bytes + Receive(unasked, limit)).mid(unasked);
    }
    const auto answer = device.ReadAnswer(format, bytes);
    return answer && answer->packId == m_lastPackId ? answer : std::nullopt;
}

void DeviceLine::Collect()
{
    if (auto* udp = qobject_cast<QUdpSocket*>(m_socket.get())) {
        while (udp->hasPendingDatagrams())
            m_received += udp->receiveDatagram().data();
    } else if (m_socket->isOpen()) {
        m_received += m_socket->readAll();
    }
}
