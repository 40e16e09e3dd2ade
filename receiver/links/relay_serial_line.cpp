#include "receiver/links/relay_serial_line.h"

#include "platform/serial_ports.h"
#include "receiver/transport/loop_waker.h"

#include <QDebug>

namespace {

constexpr std::chrono::milliseconds kPortCheckPeriod = 1s;
constexpr auto kHeartbeatPeriod = 30s;
constexpr qint64 kReadBufferSize = 4096;

} // namespace

RelaySerialLine::RelaySerialLine(QString name, QByteArray heartbeat, s_LockedQueue<QByteArray>& queue,
                                 CLoopWaker& waker)
    : m_name(std::move(name)), m_heartbeat(std::move(heartbeat)), m_queue(queue), m_waker(waker),
      m_portTimer(s_TickTimer::Expired(kPortCheckPeriod)), m_heartbeatTimer(kHeartbeatPeriod)
{
}

RelaySerialLine::~RelaySerialLine() = default;

std::chrono::milliseconds RelaySerialLine::Step(const s_relay_link& settings, std::chrono::milliseconds sendInterval)
{
    if (ComSettingsChanged(m_applied, settings)) {
        qDebug().noquote() << m_name << "m_COMPORT close() - settings have changed";
        m_applied = settings;
        m_port.reset();
        m_portTimer.ForceExpired();
    }
    if (sendInterval != m_intervalTimer.Period())
        m_intervalTimer.Start(sendInterval);

    CheckPort();
    if (!m_port)
        return m_portTimer.TimeToExpiry();
    m_port->readAll();
    return std::min(SendDue(), m_portTimer.TimeToExpiry());
}

void RelaySerialLine::Drain(std::chrono::milliseconds limit)
{
    const s_TickTimer timer(limit);
    while (m_port && m_port->error() == QSerialPort::NoError && !timer.IsExpired()) {
        if (m_queue.IsEmpty() && m_port->bytesToWrite() == 0)
            return;
        m_waker.Wait(std::min(SendDue(), timer.TimeToExpiry()));
    }
}

void RelaySerialLine::CheckPort()
{
    // An unplugged adapter shows as an error, or only by the loss of its name.
    if (m_port && m_port->error() != QSerialPort::NoError)
        m_port.reset();
    if (!m_portTimer.RestartIfExpired())
        return;
    if (!platform::SerialPortExists(m_applied.com_name))
        m_port.reset();
    else if (!m_port)
        Open();
}

void RelaySerialLine::Open()
{
    // Qt's defaults are the line's: 8 data bits, no parity, one stop bit, no flow control.
    auto port = std::make_unique<platform::SerialPort>(platform::SerialPortPath(m_applied.com_name));
    port->setReadBufferSize(kReadBufferSize);
    if (!port->setBaudRate(m_applied.com_rate) || !port->open(QIODevice::ReadWrite))
        return;
    port->clearError();

    const auto wake = [waker = &m_waker] { waker->Wake(); };
    QObject::connect(port.get(), &QSerialPort::readyRead, port.get(), wake);
    QObject::connect(port.get(), &QSerialPort::bytesWritten, port.get(), wake);
    QObject::connect(port.get(), &QSerialPort::errorOccurred, port.get(), wake);
    m_port = std::move(port);
}

std::chrono::milliseconds RelaySerialLine::SendDue()
{
    // Qt would buffer without bound for a slow line. The port wakes the loop when it has taken the last entry.
    if (m_port->bytesToWrite() > 0)
        return kPortCheckPeriod;
    if (!m_intervalTimer.IsExpired())
        return m_intervalTimer.TimeToExpiry();

    if (const auto entry = m_queue.TakeOldest())
        Write(*entry);
    else if (!m_heartbeat.isEmpty() && m_heartbeatTimer.IsExpired())
        Write(m_heartbeat);
    return m_heartbeat.isEmpty() ? kPortCheckPeriod : m_heartbeatTimer.TimeToExpiry();
}

void RelaySerialLine::Write(const QByteArray& bytes)
{
    m_port->write(bytes);
    m_intervalTimer.Restart();
    m_heartbeatTimer.Restart();
}
