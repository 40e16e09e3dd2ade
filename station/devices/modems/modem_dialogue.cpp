#include "station/devices/modems/modem_dialogue.h"

#include "common/text/format_text.h"
#include "common/threads/tick_timer.h"
#include "station/core/codec/sms_pdu.h"

#include <QRegularExpression>

#include <array>

namespace {

constexpr auto kEchoTimeout = 50ms;
constexpr auto kSignalTimeout = 100ms;
constexpr auto kQueryTimeout = 150ms;
constexpr auto kSetupTimeout = 500ms;
constexpr auto kHangUpTimeout = 1s;
constexpr auto kHangUpBudget = 5s;
constexpr auto kPromptTimeout = 2s;
constexpr auto kNetworkTimeout = 10s;
/// In weak coverage a network takes its time, and an SMS that is given up too early goes out twice.
constexpr auto kSmsTimeout = 60s;
constexpr auto kSilentModemPause = 1s;

constexpr auto kOk = "(OK)";
constexpr auto kCtrlZ = "\x1A";
constexpr auto kStateReady = "0";
constexpr auto kStateInCall = "4";

constexpr std::array kRegistrationTexts = {
    "not registered, MT is not currently searching a new operator to register to",
    "registered, home network",
    "not registered, but MT is currently searching a new operator to register to",
    "registration denied",
    "unknown (e.g. out of GERAN/UTRAN/E-UTRAN coverage)",
    "registered, roaming",
    "registered for 'SMS only', home network (applicable only when indicates E-UTRAN)",
    "registered for 'SMS only', roaming (applicable only when indicates E-UTRAN)",
    "attached for emergency bearer services only (see NOTE 2) (not applicable)",
    "registered for 'CSFB not preferred', home network (applicable only when indicates E-UTRAN)",
    "registered for 'CSFB not preferred', roaming (applicable only when indicates E-UTRAN)",
};

/// The sign and the three digits of a balance code. Nothing else that an operator has typed may get into a command.
std::optional<QByteArray> UssdService(const QString& code)
{
    static const QRegularExpression form(QRegularExpression::anchoredPattern(R"(([#*]\d{3})[#*][#*01]*)"));
    const auto match = form.match(code);
    return match.hasMatch() ? std::optional(match.captured(1).toLatin1()) : std::nullopt;
}

bool IsPhoneNumber(const QString& text)
{
    static const QRegularExpression form(QRegularExpression::anchoredPattern(R"(\+?\d+)"));
    return form.match(text).hasMatch();
}

bool IsRefusal(const ModemAnswer& answer)
{
    return answer.outcome == ModemAnswer::Outcome::Refused || answer.outcome == ModemAnswer::Outcome::ErrorLine;
}

/// The number, or the text that a modem with verbose errors gives instead.
bool IsNetworkTimeout(const QByteArray& errorLine)
{
    return errorLine.contains(" 332") || errorLine.toLower().contains("timeout");
}

quint8 SignalNumber(const QByteArray& digits)
{
    bool valid = false;
    const uint number = digits.toUInt(&valid);
    return valid && number <= 0xFF ? quint8(number) : SignalQuality::kUnknown;
}

} // namespace

ModemDialogue::ModemDialogue(s_ModemLinkState& link, const std::atomic<bool>& quit, int timeoutScale)
    : m_link(link), m_quit(quit), m_timeoutScale(timeoutScale)
{
}

void ModemDialogue::Pause(std::chrono::milliseconds time)
{
    for (const s_TickTimer timer(time); !m_quit && !timer.IsExpired();)
        m_link.exchangeWakeup.WaitFor(timer.TimeToExpiry());
}

void ModemDialogue::EchoOff()
{
    Exchange({"ATE0\r\n", {kOk}, Scaled(kEchoTimeout)});
}

std::optional<SignalQuality> ModemDialogue::QuerySignal()
{
    EchoOff();
    const auto answer = Exchange({"AT+CSQ\r\n", {R"(\+CSQ: (\d+),(\d+))"}, Scaled(kSignalTimeout)});
    if (!answer)
        return std::nullopt;
    return SignalQuality{SignalNumber(answer.Group(0, 0)), SignalNumber(answer.Group(0, 1))};
}

QString ModemDialogue::QueryIdentity()
{
    EchoOff();
    const auto answer = Exchange({"AT+CGSN\r\n", {R"((\d+))", kOk}, Scaled(kQueryTimeout)});
    return answer ? QString::fromLatin1(answer.Group(0)) : QString();
}

QString ModemDialogue::IdentifyIdleModem()
{
    return QueryState() == kStateReady ? QueryIdentity() : QString();
}

QByteArray ModemDialogue::QueryState()
{
    const s_modem_command query{.text = "AT+CPAS\r",
                                .patterns = {R"(\+CPAS: (\d+))", kOk},
                                .timeout = Scaled(kQueryTimeout),
                                .endsOnError = true};
    const auto answer = Exchange(query);
    if (answer)
        return answer.Group(0);
    if (IsRefusal(answer))
        return kStateReady;

    // A modem that was left waiting for a PDU hears nothing until that input is ended.
    EchoOff();
    if (Exchange({.text = kCtrlZ, .patterns = {"(ERROR)"}, .timeout = Scaled(kQueryTimeout), .sendAsIs = true})) {
        if (const auto second = Exchange(query))
            return second.Group(0);
    }
    m_link.Log("modem not responding; wait ");
    Pause(kSilentModemPause);
    return {};
}

bool ModemDialogue::HangUp()
{
    const s_TickTimer budget(kHangUpBudget);
    while (!budget.IsExpired() && !m_quit && !m_link.closeportonce && m_link.allow) {
        QueryState();
        if (Exchange({"ATH\r\n", {kOk}, kHangUpTimeout})) {
            m_link.Log("ATH ok");
            return true;
        }
        m_link.Log("ATH not ok 1");
    }
    return false;
}

bool ModemDialogue::BecomeReady()
{
    const QByteArray state = QueryState();
    if (state != kStateInCall)
        return state == kStateReady;
    if (!HangUp()) {
        m_link.Log("cant hang up the call (2)");
        return false;
    }
    return QueryState() == kStateReady;
}

/// For the log only: an SMS goes out whatever the modem says of the network.
void ModemDialogue::LogRegistration()
{
    const auto answer = Exchange({.text = "AT+CREG?\r",
                                  .patterns = {R"(\+CREG: (\d+),(\d+))", kOk},
                                  .timeout = Scaled(kSetupTimeout),
                                  .endsOnError = true});
    const uint status = answer ? answer.Group(0, 1).toUInt() : kRegistrationTexts.size();
    m_link.Log(status < kRegistrationTexts.size() ? kRegistrationTexts[status] : "registration status n/a");
}

bool ModemDialogue::EnterPduMode()
{
    const auto answer =
        Exchange({.text = "AT+CMGF=0\r", .patterns = {kOk}, .timeout = Scaled(kSetupTimeout), .endsOnError = true});
    if (answer.outcome == ModemAnswer::Outcome::Refused)
        m_link.SetError("ERROR");
    return bool(answer);
}

SendOutcome ModemDialogue::SendSms(const SmsPdu& pdu)
{
    if (!BecomeReady())
        return SendOutcome::NotReady;
    LogRegistration();
    if (!EnterPduMode())
        return SendOutcome::NotReady;

    const auto invitation = Exchange({.text = "AT+CMGS=" + QByteArray::number(pdu.length) + '\r',
                                      .patterns = {"^(> )"},
                                      .timeout = kPromptTimeout,
                                      .prompt = "> ",
                                      .endsOnError = true});
    if (!invitation) {
        m_link.Log("no invite symbol");
        return invitation.outcome == ModemAnswer::Outcome::Interrupted ? SendOutcome::NotReady : SendOutcome::Refused;
    }

    const auto answer = Exchange({.text = pdu.hex + kCtrlZ,
                                  .patterns = {R"((\+CMGS: \d+))", kOk},
                                  .timeout = kSmsTimeout,
                                  .sendAsIs = true,
                                  .endsOnError = true,
                                  .reportsTimeout = true});
    m_link.Log(answer ? "--- sms sent! ---" : "cant send CMGS pack");
    if (answer) {
        m_link.errorFlag = false;
        return SendOutcome::Sent;
    }
    if (answer.outcome == ModemAnswer::Outcome::Refused)
        m_link.SetError("ERROR");
    return IsRefusal(answer) && !IsNetworkTimeout(answer.errorLine) ? SendOutcome::Refused : SendOutcome::Doubtful;
}

std::optional<QString> ModemDialogue::AskUssd(const ModemRequest& request)
{
    m_link.Log(FormatText("ask balans, try %u", request.tries + 1));
    const auto service = UssdService(request.text);
    if (!BecomeReady() || !service)
        return std::nullopt;
    const auto answer = Exchange({"AT+CUSD=1,\"" + *service + "*1#\",15\r\n",
                                  {kOk, R"re(\+CUSD: (\d+),"([0-9a-fA-F]+)",(\d+))re"},
                                  kNetworkTimeout});
    return answer ? std::optional(Ucs2HexToCyrText(answer.Group(1, 1))) : std::nullopt;
}

CallOutcome ModemDialogue::Ring(const ModemRequest& request)
{
    m_link.Log(FormatText("calling, try %u", request.tries + 1));
    if (!HangUp())
        return GiveUpCall();
    if (!IsPhoneNumber(request.text)) {
        m_link.Log("----Bad call number '" + request.text + "'");
        return CallOutcome::BadNumber;
    }
    if (!Exchange({"ATD " + request.text.toLatin1() + ";\r\n", {kOk}, kNetworkTimeout}))
        return GiveUpCall();
    if (!HangUp())
        m_link.Log("cant hang up the call (1)");
    return CallOutcome::Dialled;
}

CallOutcome ModemDialogue::GiveUpCall()
{
    m_link.Log("cant call (1)");
    HangUp();
    return CallOutcome::Failed;
}
