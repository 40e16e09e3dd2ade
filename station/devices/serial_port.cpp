#include "station/devices/serial_port.h"

#include "platform/serial_ports.h"

#include <QFileInfo>
#include <QSerialPort>

#include <memory>

namespace {

constexpr qint64 kMaxUnsentBytes = 64 * 1024;

bool IsFatal(QSerialPort::SerialPortError error)
{
    return error == QSerialPort::ResourceError || error == QSerialPort::ReadError || error == QSerialPort::WriteError;
}

} // namespace

bool CSerialPort::Open(const s_comport_settings& settings)
{
    if (IsOpen())
        return false;
    m_name = NormalizedPortName(settings.name);
    if (!platform::SerialPortExists(m_name) || settings.baudRate <= 0)
        return false;

    auto port = std::make_unique<QSerialPort>(platform::SerialPortPath(m_name), this);
    port->setBaudRate(settings.baudRate);
    if (!port->open(QIODevice::ReadWrite))
        return false;
    // A pseudo-terminal refuses both and works all the same.
    port->setRequestToSend(true);
    port->setDataTerminalReady(false);

    m_port = port.release();
    connect(m_port, &QSerialPort::readyRead, this, &CSerialPort::Readable);
    CloseWhenBroken();
    return true;
}

void CSerialPort::CloseWhenBroken()
{
    // Queued, because the port reports from the middle of its own reading or writing.
    const auto onError = [this, port = m_port](QSerialPort::SerialPortError error) {
        if (port == m_port && IsFatal(error)) {
            Close();
            emit Lost();
        }
    };
    qRegisterMetaType<QSerialPort::SerialPortError>();
    connect(m_port, &QSerialPort::errorOccurred, m_port, onError, Qt::QueuedConnection);
}

void CSerialPort::Close()
{
    if (!IsOpen())
        return;
    m_port->disconnect();
    m_port->close();
    std::exchange(m_port, nullptr)->deleteLater();
}

int CSerialPort::Write(const QByteArray& bytes)
{
    if (!IsOpen() || m_port->bytesToWrite() > kMaxUnsentBytes)
        return 0;
    return int(std::max<qint64>(0, m_port->write(bytes)));
}

QByteArray CSerialPort::Read(int limit)
{
    return IsOpen() ? m_port->read(std::min<qint64>(limit, m_port->bytesAvailable())) : QByteArray();
}

QString NormalizedPortName(const QString& name)
{
    if (name.startsWith('/'))
        return name;
    const QString packed = QString(name).remove(' ');
    return packed.startsWith("COM", Qt::CaseInsensitive) ? packed.toUpper() : packed;
}

bool IsSameSerialPort(const QString& first, const QString& second)
{
    const auto device = [](const QString& name) {
        return QFileInfo(platform::SerialPortPath(NormalizedPortName(name))).canonicalFilePath();
    };
    return !device(first).isEmpty() && device(first) == device(second);
}
