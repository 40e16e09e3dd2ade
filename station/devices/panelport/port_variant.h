#pragma once

#include "common/http_request_detector.h"
#include "common/port_tally.h"
#include "platform/sockets.h"
#include "platform/time/timer.h"
#include "station/devices/panelport/tcp_blocks.h"
#include "station/devices/serial_port.h"

#include <QTcpServer>

class QTcpSocket;

/// The control panel's line: a serial port, or for a name such as "интернет4000" a TCP port on which one panel at a
/// time may connect.
class CPortz_port : public QObject {
    Q_OBJECT

public:
    explicit CPortz_port(QObject* parent = nullptr);
    ~CPortz_port() override { Close(); }

    bool Open(const s_comport_settings& settings);
    void Close();
    /// A TCP port is open as soon as it listens.
    bool IsOpen() const { return m_serial.IsOpen() || m_listener.isListening(); }
    /// The number of line bytes taken; none while no panel is connected.
    int Write(const QByteArray& bytes);

signals:
    void Received(const QByteArray& lineBytes);
    void Lost();
    /// Told at every change, and false at first: whether a serial port is open or a panel connected.
    void ReachesPanel(bool does);

private:
    void Accept(QTcpSocket* socket);
    void ReadPeer();
    void CatchUpWithPeer();
    void LookAfterPeer();
    void DropPeer();
    void TellIfReached();

    CSerialPort m_serial;
    QTcpServer m_listener;
    QTcpSocket* m_peer = nullptr;
    std::optional<platform::PeerWatch> m_watch; ///< Of `m_peer`.
    platform::Timer m_watchTimer{[this] { LookAfterPeer(); }};
    bool m_reachesPanel = false;
    HttpRequestDetector m_opening; ///< Of the peer's connection.
    TcpBlockReader m_blocks;
    PortTally m_webPages{kRefusedHttpRequests};
};
