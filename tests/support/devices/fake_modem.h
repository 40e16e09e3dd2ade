#pragma once

#include "tests/support/pseudo_terminal.h"

#include <QByteArrayList>
#include <QMap>
#include <QSocketNotifier>

#include <memory>

/// A GSM modem on a pseudo-terminal. It answers from the event loop of the test.
class FakeModem {
public:
    static constexpr auto kImei = "356938035643809";

    explicit FakeModem(const QString& name = "modem");

    QString PortName() const { return m_line.PortName(); }
    void Plug();
    void Unplug();
    /// Sends something that nobody asked for.
    void Say(const QByteArray& bytes) { m_line.Write(bytes); }

    bool echoes = false; ///< Whatever it is told about echo.
    QByteArray noise;    ///< A line such as "RING" that comes before every line of an answer.
    /// Answers that replace the usual ones, each once, by the command's text up to its '='; "PDU" is the text of an
    /// SMS. Lines are separated by '|', and an empty answer is silence.
    QMap<QByteArray, QByteArrayList> script;

    QByteArray received; ///< Every byte.
    QByteArrayList commands;
    QByteArrayList sentPdus; ///< Those that it has confirmed.

private:
    void Serve();
    void AnswerCommand(const QByteArray& command);
    void AnswerPdu(const QByteArray& pdu);
    std::optional<QByteArray> TakeScripted(const QByteArray& key);
    void WriteLines(const QByteArray& lines);

    PseudoTerminal m_line;
    std::unique_ptr<QSocketNotifier> m_notifier;
    QByteArray m_input;
    bool m_awaitsPdu = false;
};
