#include "platform/serial_ports.h"

#include "platform/storage/files.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

#include <asm/termbits.h> // Unlike <termios.h> it has every rate.
#include <fcntl.h>
#include <sys/file.h>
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
    const QDir terminals("/sys/class/tty");
    QStringList names;
    for (const QString& name : terminals.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        // A console has no device; neither has Bluetooth, until it is connected.
        const bool isPort = terminals.exists(name + "/device") || name.startsWith("rfcomm");
        // Type 0 is a name without a port.
        const auto type = ReadFile(terminals.filePath(name + "/type"));
        if (isPort && !(type && *type == "0\n"))
            names << name;
    }
    names.sort();
    return names;
}

SerialPort::SerialPort()
{
    connect(&m_readable, &QSocketNotifier::activated, this, &SerialPort::Receive);
    connect(&m_writable, &QSocketNotifier::activated, this, &SerialPort::Send);
}

SerialPort::~SerialPort()
{
    Close();
}

bool SerialPort::Open(const SerialSettings& settings)
{
    const QByteArray path = QFile::encodeName(SerialPortPath(settings.name));
    const int descriptor = ::open(path.constData(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    // The mark below does not keep the superuser out, and a pseudo-terminal keeps it when the program is killed.
    if (::flock(descriptor, LOCK_EX | LOCK_NB) != 0) {
        ::close(descriptor);
        return false;
    }
    ::ioctl(descriptor, TIOCEXCL);

    m_descriptor = descriptor;
    m_unsent.clear();
    m_readable.setSocket(descriptor);
    m_writable.setSocket(descriptor);
    if (!SetMode(settings)) {
        Close();
        return false;
    }
    m_readable.setEnabled(true);
    return true;
}

bool SerialPort::SetMode(const SerialSettings& settings)
{
    constexpr std::array<tcflag_t, 4> kSizes{CS5, CS6, CS7, CS8};
    constexpr std::array<tcflag_t, 5> kParities{0, PARENB | PARODD, PARENB, PARENB | CMSPAR | PARODD, PARENB | CMSPAR};

    const auto size = std::size_t(settings.byteSize - 5);
    const auto parity = std::size_t(settings.parity);
    termios2 mode{};
    if (settings.baudRate <= 0 || size >= kSizes.size() || parity >= kParities.size() ||
        ::ioctl(m_descriptor, TCGETS2, &mode) != 0)
        return false;
    if (settings.borrowed)
        m_formerMode = std::make_unique<termios2>(mode);

    mode.c_iflag = IGNPAR;
    mode.c_oflag = 0;
    mode.c_lflag = 0;
    mode.c_cflag = (mode.c_cflag & HUPCL) | CLOCAL | CREAD | BOTHER | kSizes[size] | kParities[parity];
    // A UART has one switch for a long stop: it lasts a bit and a half after five data bits, and two bits otherwise.
    if (settings.stopBits != SerialSettings::StopBits::One)
        mode.c_cflag |= CSTOPB;
    mode.c_ospeed = speed_t(settings.baudRate);
    // Reading then tells a silent line from one that has ended.
    mode.c_cc[VMIN] = 1;
    mode.c_cc[VTIME] = 0;
    if (::ioctl(m_descriptor, TCSETS2, &mode) != 0)
        return false;

    // Opening has raised it. A pseudo-terminal has none.
    const int controlLine = TIOCM_DTR;
    if (!settings.dataTerminalReady)
        ::ioctl(m_descriptor, TIOCMBIC, &controlLine);
    return true;
}

void SerialPort::Close()
{
    if (!IsOpen())
        return;
    m_readable.setSocket(-1);
    m_writable.setSocket(-1);
    if (const auto mode = std::exchange(m_formerMode, nullptr))
        ::ioctl(m_descriptor, TCSETS2, mode.get());
    // It would last for as long as any other program has the port open.
    ::ioctl(m_descriptor, TIOCNXCL);
    ::close(std::exchange(m_descriptor, -1));
}

void SerialPort::Write(const QByteArray& bytes)
{
    m_unsent += bytes;
    m_writable.setEnabled(!m_unsent.isEmpty());
}

bool SerialPort::Clear()
{
    m_unsent.clear();
    m_writable.setEnabled(false);
    return ::ioctl(m_descriptor, TCFLSH, TCIOFLUSH) == 0;
}

void SerialPort::Receive()
{
    std::array<char, 4096> block;
    const auto count = ::read(m_descriptor, block.data(), block.size());
    if (count <= 0)
        return CloseIfGone(count);
    emit Received(QByteArray(block.data(), count));
}

void SerialPort::Send()
{
    const auto count = ::write(m_descriptor, m_unsent.constData(), size_t(m_unsent.size()));
    if (count <= 0)
        return CloseIfGone(count);
    m_unsent.remove(0, count);
    if (m_unsent.isEmpty()) {
        m_writable.setEnabled(false);
        emit Sent();
    }
}

void SerialPort::CloseIfGone(qint64 transferred)
{
    if (transferred < 0 && (errno == EAGAIN || errno == EINTR))
        return;
    Close();
    emit Lost();
}

} // namespace platform
