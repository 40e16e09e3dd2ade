#include "platform/serial_ports.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QSerialPortInfo>

#include <fcntl.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace platform {

QString SerialPortPath(const QString& name)
{
    static const QRegularExpression comName("^COM([1-9][0-9]{0,3})$", QRegularExpression::CaseInsensitiveOption);

    if (name.isEmpty() || name.startsWith('/'))
        return name;
    if (const auto match = comName.match(name); match.hasMatch())
        return QString("/dev/ttyS%1").arg(match.captured(1).toInt() - 1);
    return "/dev/" + name;
}

bool SerialPortExists(const QString& name)
{
    const QFileInfo device(SerialPortPath(name));
    return device.exists() && !device.isDir();
}

QStringList ListSerialPorts()
{
    QStringList names;
    for (const auto& port : QSerialPortInfo::availablePorts())
        names << port.portName();
    names.sort();
    return names;
}

SerialPort::~SerialPort()
{
    if (isOpen())
        close();
}

void SerialPort::close()
{
    // Qt then finds under the port's number a device that has no settings.
    if (const int nowhere = ::open("/dev/null", O_RDWR | O_CLOEXEC); nowhere >= 0) {
        ::ioctl(handle(), TIOCNXCL);
        ::dup3(nowhere, handle(), O_CLOEXEC);
        ::close(nowhere);
    }
    QSerialPort::close();
}

} // namespace platform
