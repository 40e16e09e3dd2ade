#pragma once

#include "common/threads/locked_queue.h"
#include "platform/serial_ports.h"

#include <chrono>

class OperatorInterface;

/// How often a port that is missing or will not open is tried again.
constexpr std::chrono::milliseconds kPortRetryPeriod{200};

using s_comport_settings = platform::SerialSettings;

/// One serial line, for a thread with an event loop. It closes itself when the cable is pulled.
class CSerialPort : public QObject {
    Q_OBJECT

public:
    using LogSink = std::function<void(const QByteArray& block)>;

    static constexpr std::size_t kMaxLogCapacity = 10000;

    /// The traffic log keeps the last `logCapacity` blocks written or read.
    explicit CSerialPort(QObject* parent = nullptr, std::size_t logCapacity = 0);

    /// False, and the port stays as it is, when it is open already. Any other failure is told to `console`, if given.
    bool Open(s_comport_settings settings, OperatorInterface* console = nullptr);
    void Close() { m_port.Close(); }
    bool IsOpen() const { return m_port.IsOpen(); }
    /// The name of the last open.
    QString GetPortName() const { return m_name; }

    /// The number of bytes taken: none when the port is closed or the line has stopped draining.
    int Write(const QByteArray& bytes);
    QByteArray Read(int limit);
    /// The number of bytes that a read would find.
    int GetInQueue() const { return int(m_input.size()); }
    /// Drops what waits to be read or sent.
    bool Purge();

    /// Oldest first.
    std::vector<QByteArray> TrafficLog() const { return m_trafficLog.Copy(); }
    /// While there is a sink, the blocks go to it instead of the log.
    void SetLogSink(LogSink sink) { m_logSink = std::move(sink); }

signals:
    void Readable();
    /// The device failed or went away, and the port is closed.
    void Lost();

private:
    void LogTraffic(const QByteArray& block);

    platform::SerialPort m_port;
    QByteArray m_input;
    QString m_name;
    s_LockedQueue<QByteArray> m_trafficLog;
    LogSink m_logSink;
};

/// A path stays as it is; any other name loses its blanks, and "com 3" becomes "COM3".
QString NormalizedPortName(const QString& name);
/// Whether two names lead to one device.
bool IsSameSerialPort(const QString& first, const QString& second);
