#pragma once

#include <QSocketNotifier>
#include <QStringList>

#include <memory>

struct termios2;

namespace platform {

/// The device behind a port name: a path stays, "COMn" is /dev/ttyS(n-1), any other name lies under /dev.
QString SerialPortPath(const QString& name);

/// True when the device exists, also when the system does not list it (a pseudo-terminal).
bool SerialPortExists(const QString& name);

/// The names of the ports that the system reports, such as "ttyUSB0", sorted.
QStringList ListSerialPorts();

/// No line has flow control.
struct SerialSettings {
    enum class Parity : quint8 { None, Odd, Even, Mark, Space };
    enum class StopBits : quint8 { One, OneAndHalf, Two };

    QString name = "COM1";
    int baudRate = 9600;
    int byteSize = 8; ///< 5..8 data bits.
    Parity parity = Parity::None;
    StopBits stopBits = StopBits::One;
    /// The port is only being tried and may serve something else, so it gets its former settings back on closing.
    bool borrowed = false;
    bool dataTerminalReady = false;
};

/// One serial line, for a thread with an event loop. While it is open, no other program can open it.
class SerialPort : public QObject {
    Q_OBJECT

public:
    SerialPort();
    ~SerialPort() override;

    /// For a closed port. What the device has sent before is received as well.
    bool Open(const SerialSettings& settings);
    /// What the system has taken still leaves.
    void Close();
    bool IsOpen() const { return m_descriptor >= 0; }

    void Write(const QByteArray& bytes);
    /// Those that the system has not taken yet.
    qsizetype UnsentBytes() const { return m_unsent.size(); }
    /// Drops what waits to be received or sent.
    bool Clear();

signals:
    void Received(const QByteArray& bytes);
    /// The system has taken all that was written.
    void Sent();
    /// The device failed or went away, and the port is closed.
    void Lost();

private:
    bool SetMode(const SerialSettings& settings);
    void Receive();
    void Send();
    void CloseIfGone(qint64 transferred);

    int m_descriptor = -1;
    QSocketNotifier m_readable{QSocketNotifier::Read};
    QSocketNotifier m_writable{QSocketNotifier::Write};
    QByteArray m_unsent;
    std::unique_ptr<termios2> m_formerMode; ///< Of a borrowed port.
};

} // namespace platform
