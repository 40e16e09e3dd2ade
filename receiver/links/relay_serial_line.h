#pragma once

#include "common/threads/locked_queue.h"
#include "common/threads/tick_timer.h"
#include "platform/serial_ports.h"
#include "receiver/settings/relay_link_settings.h"

class CLoopWaker;

/// The serial side of a protocol relay: keeps the port open, paces the entries of a queue onto it and discards what
/// comes back. Make, use and destroy it on the relay's thread.
class RelaySerialLine {
public:
    /// `heartbeat`, unless empty, goes out after 30 s without an entry. `name` is for the log.
    RelaySerialLine(QString name, QByteArray heartbeat, s_LockedQueue<QByteArray>& queue, CLoopWaker& waker);

    /// One pass. Returns how long the loop may sleep unless it is woken.
    std::chrono::milliseconds Step(const s_relay_link& settings, std::chrono::milliseconds sendInterval);
    /// Goes on sending, at the same pace, until nothing is left, the port closes or `limit` has passed.
    void Drain(std::chrono::milliseconds limit);

    bool IsOpen() const { return m_port.IsOpen(); }

private:
    /// Writes the next entry or the heartbeat if it is time. Returns how long to wait for the next one.
    std::chrono::milliseconds SendDue();
    void Write(const QByteArray& bytes);

    const QString m_name;
    const QByteArray m_heartbeat;
    s_LockedQueue<QByteArray>& m_queue;
    CLoopWaker& m_waker;

    s_relay_link m_applied;
    platform::SerialPort m_port;
    s_TickTimer m_portTimer;
    s_TickTimer m_intervalTimer;
    s_TickTimer m_heartbeatTimer;
};
