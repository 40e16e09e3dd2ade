#pragma once

#include <QSerialPort>
#include <QStringList>

namespace platform {

/// The device behind a port name: a path stays, "COMn" is /dev/ttyS(n-1), any other name lies under /dev.
QString SerialPortPath(const QString& name);

/// True when the device exists, also when the system does not list it (a pseudo-terminal).
bool SerialPortExists(const QString& name);

/// The names of the ports that the system reports, such as "ttyUSB0", sorted.
QStringList ListSerialPorts();

/// Closing leaves the line's settings as they are. Qt would put the former rate back at once and garble the bytes that
/// are still leaving.
class SerialPort : public QSerialPort {
public:
    using QSerialPort::QSerialPort;
    ~SerialPort() override;

    void close() override;
};

} // namespace platform
