#include "receiver/links/relay_serial_line.h"

#include "receiver/transport/loop_waker.h"

#include <QDebug>

namespace {

constexpr std::chrono::milliseconds kPortCheckPeriod = 1s;
constexpr auto kHeartbeatPeriod = 30s;

} // namespace

RelaySerialLine::RelaySerialLine(QString name, QByteArray heartbeat, s_LockedQueue<QByteArray>& queue,
                                 CLoopWaker& waker)
    : m_name(std::move(name)), m_heartbeat(std::move(heartbeat)), m_queue(queue), m_waker(waker),
      m_portTimer(s_TickTimer::Expired(kPortCheckPeriod)), m_heartbeatTimer(kHeartbeatPeriod)
{
    const auto wake = [&waker] { waker.Wake(); };
    QObject::connect(&m_port, &platform::SerialPort::Sent, wake);
    QObject::connect(&m_port, &platform::SerialPort::Lost, wake);
}

std::chrono::milliseconds RelaySerialLine::Step(const s_relay_link& settings, std::chrono::milliseconds sendInterval)
{
    if (ComSettingsChanged(m_applied, settings)) {
        qDebug().noquote() << m_name << "m_COMPORT close() - settings have changed";
        m_applied = settings;
        m_port.Close();
        m_portTimer.ForceExpired();
    }
    if (sendInterval != m_intervalTimer.Period())
        m_intervalTimer.Start(sendInterval);

    if (!m_port.IsOpen() && m_portTimer.RestartIfExpired())
        m_port.Open({.name = settings.com_name, .baudRate = settings.com_rate, .dataTerminalReady = true});
    return m_port.IsOpen() ? SendDue() : m_portTimer.TimeToExpiry();
}

void RelaySerialLine::Drain(std::chrono::milliseconds limit)
{
    const s_TickTimer timer(limit);
    while (m_port.IsOpen() && !timer.IsExpired()) {
        if (m_queue.IsEmpty() && m_port.UnsentBytes() == 0)
            return;
        m_waker.Wait(std::min(SendDue(), timer.TimeToExpiry()));
    }
}

std::chrono::milliseconds RelaySerialLine::SendDue()
{
    // A slow line would let its buffer grow without bound. The port wakes the loop when it has taken the last entry.
    if (m_port.UnsentBytes() > 0)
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
    m_port.Write(bytes);
    m_intervalTimer.Restart();
    m_heartbeatTimer.Restart();
}
