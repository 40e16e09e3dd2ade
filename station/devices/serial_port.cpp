#include "station/devices/serial_port.h"

#include "common/text/format_text.h"
#include "station/core/operator_interface.h"

#include <QFileInfo>

#include <array>

namespace {

constexpr qint64 kMaxUnsentBytes = 64 * 1024;
/// Of each direction. The system does not let a program choose it.
constexpr int kDriverQueueSize = 4096;

// In the order of the settings' enumerators.
constexpr std::array kParityTexts = {"NOPARITY", "ODDPARITY", "EVENPARITY", "MARKPARITY", "SPACEPARITY"};
constexpr std::array kStopBitTexts = {"один бит", "полтора бита", "два бита"};

QString OpenFailureText(const s_comport_settings& settings)
{
    const auto textOf = [](const auto& texts, auto value) {
        return QString(std::size_t(value) < texts.size() ? texts[std::size_t(value)] : "неизвестное значение");
    };
    return FormatText("Не удалось открыть порт %s \r\nиспользуя настройки:\r\r\n"
                      "Pазмер очереди приема CommInQueueSize = %d байт\r\n"
                      "Pазмер очереди передачи CommOutQueueSize = %d байт\r\n"
                      "Скорость передачи данных BaudRate = %d бод\r\n"
                      "Pежим контроля чётности Parity = %s\r\n"
                      "Kол-во стоповых бит StopBits = %s\r\n",
                      settings.name, kDriverQueueSize, kDriverQueueSize, settings.baudRate,
                      textOf(kParityTexts, settings.parity), textOf(kStopBitTexts, settings.stopBits));
}

} // namespace

CSerialPort::CSerialPort(QObject* parent, std::size_t logCapacity)
    : QObject(parent), m_trafficLog(std::min(logCapacity, kMaxLogCapacity))
{
    connect(&m_port, &platform::SerialPort::Received, this, [this](const QByteArray& bytes) {
        m_input += bytes;
        emit Readable();
    });
    connect(&m_port, &platform::SerialPort::Lost, this, &CSerialPort::Lost);
}

bool CSerialPort::Open(s_comport_settings settings, OperatorInterface* console)
{
    if (IsOpen())
        return false;
    m_name = settings.name = NormalizedPortName(settings.name);
    m_input.clear();
    const bool opened = m_port.Open(settings);
    if (!opened && console)
        console->Notify({.text = OpenFailureText(settings), .severity = Severity::Error});
    return opened;
}

int CSerialPort::Write(const QByteArray& bytes)
{
    if (!IsOpen() || m_port.UnsentBytes() > kMaxUnsentBytes)
        return 0;
    m_port.Write(bytes);
    LogTraffic(bytes);
    return int(bytes.size());
}

QByteArray CSerialPort::Read(int limit)
{
    const QByteArray bytes = m_input.left(limit);
    m_input.remove(0, bytes.size());
    LogTraffic(bytes);
    return bytes;
}

bool CSerialPort::Purge()
{
    m_input.clear();
    return m_port.Clear();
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
