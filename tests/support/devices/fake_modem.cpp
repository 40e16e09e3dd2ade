#include "tests/support/devices/fake_modem.h"

namespace {

constexpr char kCtrlZ = 0x1A;

QByteArray UsualAnswer(const QByteArray& command)
{
    static const QMap<QByteArray, QByteArray> answers = {
        {"AT+CSQ", "+CSQ: 17,0|OK"},
        {"AT+CGSN", FakeModem::kImei + QByteArray("|OK")},
        {"AT+CPAS", "+CPAS: 0|OK"},
        {"AT+CREG?", "+CREG: 0,1|OK"},
        {"AT+CUSD", R"(OK|+CUSD: 0,"04110430043B0430043D0441003A0020003100300030",72)"},
    };
    return answers.value(command, "OK");
}

} // namespace

FakeModem::FakeModem(const QString& name) : m_line(name)
{
    Plug();
}

void FakeModem::Plug()
{
    if (m_line.Descriptor() < 0)
        m_line.Plug();
    m_notifier = std::make_unique<QSocketNotifier>(m_line.Descriptor(), QSocketNotifier::Read);
    QObject::connect(m_notifier.get(), &QSocketNotifier::activated, [this] { Serve(); });
}

void FakeModem::Unplug()
{
    m_notifier.reset();
    m_line.Unplug();
    m_input.clear();
    m_awaitsPdu = false;
}

void FakeModem::Serve()
{
    const QByteArray bytes = m_line.ReadAvailable();
    received += bytes;
    if (echoes)
        m_line.Write(bytes);
    for (const char byte : bytes) {
        if (byte == kCtrlZ && m_awaitsPdu)
            AnswerPdu(std::exchange(m_input, {}));
        else if (byte == '\r' && !m_awaitsPdu && !m_input.isEmpty())
            AnswerCommand(std::exchange(m_input, {}));
        else if (byte >= ' ')
            m_input += byte;
    }
}

void FakeModem::AnswerCommand(const QByteArray& command)
{
    commands << command;
    const QByteArray key = command.split('=').front();
    if (const auto scripted = TakeScripted(key)) {
        WriteLines(*scripted);
    } else if (key == "AT+CMGS") {
        m_awaitsPdu = true;
        m_line.Write("\r\n" + noise + "\r\n> ");
    } else {
        WriteLines(UsualAnswer(key));
    }
}

void FakeModem::AnswerPdu(const QByteArray& pdu)
{
    m_awaitsPdu = false;
    const auto scripted = pdu.isEmpty() ? std::optional<QByteArray>("ERROR") : TakeScripted("PDU");
    if (!scripted)
        sentPdus << pdu;
    WriteLines(scripted.value_or("+CMGS: 7|OK"));
}

std::optional<QByteArray> FakeModem::TakeScripted(const QByteArray& key)
{
    return script[key].isEmpty() ? std::nullopt : std::optional(script[key].takeFirst());
}

void FakeModem::WriteLines(const QByteArray& lines)
{
    for (const QByteArray& line : lines.split('|'))
        m_line.Write("\r\n" + noise + "\r\n" + line + "\r\n");
}
