#include "station/devices/serial_port.h"

#include "common/text/format_text.h"
#include "platform/serial_ports.h"
#include "station/core/operator_interface.h"

#include <QFileInfo>
#include <QSerialPort>

#include <array>
#include <memory>

namespace {

constexpr qint64 kMaxUnsentBytes = 64 * 1024;
/// Of each direction. The system does not let a program choose it.
constexpr int kDriverQueueSize = 4096;

/// One value of a line setting. The tables are in the order of the settings' enumerators.
template <typename Mode>
struct LineOption {
    Mode mode;
    const char* text;
};

constexpr std::array<LineOption<QSerialPort::Parity>, 5> kParities = {{
    {QSerialPort::NoParity, "NOPARITY"},
    {QSerialPort::OddParity, "ODDPARITY"},
    {QSerialPort::EvenParity, "EVENPARITY"},
    {QSerialPort::MarkParity, "MARKPARITY"},
    {QSerialPort::SpaceParity, "SPACEPARITY"},
}};

// A UART has one switch for a long stop: it lasts a bit and a half after five data bits, and two bits otherwise.
constexpr std::array<LineOption<QSerialPort::StopBits>, 3> kStopBits = {{
    {QSerialPort::OneStop, "один бит"},
    {QSerialPort::TwoStop, "полтора бита"},
    {QSerialPort::TwoStop, "два бита"},
}};

bool SetLineFormat(QSerialPort& port, const s_comport_settings& settings)
{
    const auto parity = std::size_t(settings.parity);
    const auto stopBits = std::size_t(settings.stopBits);
    if (settings.baudRate <= 0 || settings.byteSize < QSerialPort::Data5 || settings.byteSize > QSerialPort::Data8 ||
        parity >= kParities.size() || stopBits >= kStopBits.size())
        return false;
    return port.setBaudRate(settings.baudRate) && port.setDataBits(QSerialPort::DataBits(settings.byteSize)) &&
           port.setParity(kParities[parity].mode) && port.setStopBits(kStopBits[stopBits].mode);
}

QString OpenFailureText(const QString& name, const s_comport_settings& settings)
{
    const auto textOf = [](const auto& options, auto value) {
        return QString(std::size_t(value) < options.size() ? options[std::size_t(value)].text : "неизвестное значение");
    };
    return FormatText("Не удалось открыть порт %s \r\nиспользуя настройки:\r\r\n"
                      "Pазмер очереди приема CommInQueueSize = %d байт\r\n"
                      "Pазмер очереди передачи CommOutQueueSize = %d байт\r\n"
                      "Скорость передачи данных BaudRate = %d бод\r\n"
                      "Pежим контроля чётности Parity = %s\r\n"
                      "Kол-во стоповых бит StopBits = %s\r\n",
                      name, kDriverQueueSize, kDriverQueueSize, settings.baudRate, textOf(kParities, settings.parity),
                      textOf(kStopBits, settings.stopBits));
}

bool IsFatal(QSerialPort::SerialPortError error)
{
    return error == QSerialPort::ResourceError || error == QSerialPort::ReadError || error == QSerialPort::WriteError;
}

} // namespace

CSerialPort::CSerialPort(QObject* parent, std::size_t logCapacity)
    : QObject(parent), m_trafficLog(std::min(logCapacity, kMaxLogCapacity))
{
}

bool CSerialPort::Open(const s_comport_settings& settings, OperatorInterface* console)
{
    if (IsOpen())
        return false;
    m_name = NormalizedPortName(settings.name);
    const bool opened = platform::SerialPortExists(m_name) && OpenDevice(settings);
    if (!opened && console)
        console->Notify({.text = OpenFailureText(m_name, settings), .severity = Severity::Error});
    return opened;
}

bool CSerialPort::OpenDevice(const s_comport_settings& settings)
{
    const QString path = platform::SerialPortPath(m_name);
    std::unique_ptr<QSerialPort> port;
    if (settings.borrowed)
        port = std::make_unique<QSerialPort>(path, this);
    else
        port = std::make_unique<platform::SerialPort>(path, this);
    if (!SetLineFormat(*port, settings) || !port->open(QIODevice::ReadWrite))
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
    const int taken = int(std::max<qint64>(0, m_port->write(bytes)));
    LogTraffic(bytes.left(taken));
    return taken;
}

QByteArray CSerialPort::Read(int limit)
{
    if (!IsOpen())
        return {};
    const QByteArray bytes = m_port->read(std::min<qint64>(limit, m_port->bytesAvailable()));
    LogTraffic(bytes);
    return bytes;
}

int CSerialPort::GetInQueue() const
{
    return IsOpen() ? int(m_port->bytesAvailable()) : 0;
}

bool CSerialPort::Purge()
{
    return IsOpen() && m_port->clear();
}

void CSerialPort::LogTraffic(const QByteArray& block)
{
    if (block.isEmpty())
        return;
    if (m_logSink)
        m_logSink(block);
    else
        m_trafficLog.Push(block);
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
