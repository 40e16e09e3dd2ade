#pragma once

#include <QObject>

#include <chrono>

class QSerialPort;

/// How often a port that is missing or will not open is tried again.
constexpr std::chrono::milliseconds kPortRetryPeriod{200};

/// Every line runs with 8 data bits, no parity, one stop bit and no flow control.
struct s_comport_settings {
    QString name = "COM1";
    int baudRate = 9600;
};

/// One serial line, for a thread with an event loop. It closes itself when the cable is pulled.
class CSerialPort : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    /// False, and the port stays as it is, when it is open already.
    bool Open(const s_comport_settings& settings);
    void Close();
    bool IsOpen() const { return m_port != nullptr; }
    /// The name of the last open.
    QString GetPortName() const { return m_name; }

    /// The number of bytes taken: none when the port is closed or the line has stopped draining.
    int Write(const QByteArray& bytes);
    QByteArray Read(int limit);

signals:
    void Readable();
    /// The device failed or went away, and the port is closed.
    void Lost();

private:
    void CloseWhenBroken();

    QSerialPort* m_port = nullptr;
    QString m_name;
};

/// A path stays as it is; any other name loses its blanks, and "com 3" becomes "COM3".
QString NormalizedPortName(const QString& name);
/// Whether two names lead to one device.
bool IsSameSerialPort(const QString& first, const QString& second);
