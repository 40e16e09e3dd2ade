#pragma once

#include "station/core/outbox.h"
#include "station/devices/modems/at_exchange.h"
#include "station/devices/modems/modem_link_state.h"

#include <optional>

struct SmsPdu;

enum class CallOutcome { Dialled, BadNumber, Failed };

/// A USSD request or a call.
struct ModemRequest {
    QString text;      ///< The code or the number.
    quint32 tries = 0; ///< The attempts made so far, for the log.
};

/// The AT conversations of the station. Each blocks the calling thread until it is over or `quit` is set.
class ModemDialogue {
public:
    /// `timeoutScale` stretches the waits for answers that a modem gives at once.
    ModemDialogue(s_ModemLinkState& link, const std::atomic<bool>& quit, int timeoutScale);

    std::optional<SignalQuality> QuerySignal();
    /// The IMEI; empty without an answer.
    QString QueryIdentity();
    /// The IMEI, provided that a modem answers and is neither ringing nor in a call.
    QString IdentifyIdleModem();

    SendOutcome SendSms(const SmsPdu& pdu);
    /// The operator's answer to a balance code such as "*100#".
    std::optional<QString> AskUssd(const ModemRequest& request);
    /// Dials the number and hangs up again.
    CallOutcome Ring(const ModemRequest& request);

    void Pause(std::chrono::milliseconds time);

private:
    ModemAnswer Exchange(const s_modem_command& command) { return ExchangeCommands(m_link, m_quit, command); }
    std::chrono::milliseconds Scaled(std::chrono::milliseconds timeout) const { return timeout * m_timeoutScale; }

    void EchoOff();
    /// The digit of +CPAS; empty when the modem does not answer. One that does not know the question counts as ready.
    QByteArray QueryState();
    bool HangUp();
    bool BecomeReady();
    void LogRegistration();
    bool EnterPduMode();
    CallOutcome GiveUpCall();

    s_ModemLinkState& m_link;
    const std::atomic<bool>& m_quit;
    int m_timeoutScale;
};
