#pragma once

#include <QtGlobal>

#include <atomic>
#include <thread>

/// The network between a receiver and its station, for one connection at a time. It works on a thread of its own, and
/// like a real network it lets each direction end by itself.
class LinkProxy {
public:
    /// Listens only while something listens on `stationPort`: a connection that was accepted must lead somewhere.
    explicit LinkProxy(quint16 stationPort);

    quint16 Port() const { return m_port; }

    /// What the receiver writes stays under way, until the station ends its side or the link is cut.
    void Delay() { m_delaying = true; }
    int BytesUnderWay() const { return m_bytesUnderWay; }
    /// Breaks the connection and loses what is under way. The next one works.
    void Cut() { m_cutting = true; }

private:
    void Run(const std::stop_token& stop);
    void Carry(int receiver, int station, const std::stop_token& stop);

    const quint16 m_port;
    const quint16 m_stationPort;
    std::atomic<bool> m_delaying = false;
    std::atomic<bool> m_cutting = false;
    std::atomic<int> m_bytesUnderWay = 0;
    std::jthread m_thread;
};
