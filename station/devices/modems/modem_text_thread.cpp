#include "station/devices/modems/modem_text_thread.h"

#include "common/text/format_text.h"
#include "station/core/codec/sms_pdu.h"
#include "station/devices/modems/modem_port_thread.h"
#include "station/devices/serial_port.h"

namespace {

constexpr auto kAliveInterval = 20000ms;
constexpr auto kAlmostLost = kAliveInterval * 80 / 100;
constexpr auto kSmsPeriod = 2s;
constexpr auto kProbePeriod = 2s;
constexpr auto kSignalPeriod = 5s;
constexpr auto kSignalValidity = 10s;
constexpr auto kPortSettleTime = 50ms;

} // namespace

CModemTextExchange_Thread::CModemTextExchange_Thread(s_ModemLinkState& link, CModemRawWork_Thread& port,
                                                     ModemOptions options)
    : m_link(link), m_port(port), m_options(std::move(options)), m_dialogue(link, m_quit, m_options.timeoutScale)
{
    const auto wake = [&link] { link.exchangeWakeup.Wake(); };
    m_sms.Waiting().SetOnPush(wake);
    m_ussdCodes.SetOnPush(wake);
    m_calls.SetOnPush(wake);
    m_searches.SetOnPush(wake);
}

void CModemTextExchange_Thread::Start()
{
    Stop();
    m_quit = false;
    m_smsPacing.Start(kSmsPeriod);
    m_probePacing.Start(kProbePeriod);
    m_signalPoll.Start(kSignalPeriod);
    m_signalValidity = s_TickTimer::Expired(kSignalValidity);
    ResetAlive();
    m_thread = std::thread([this] { Run(); });
}

void CModemTextExchange_Thread::RequestQuit()
{
    m_quit = true;
    m_link.exchangeWakeup.Wake();
}

void CModemTextExchange_Thread::Stop()
{
    RequestQuit();
    if (m_thread.joinable())
        m_thread.join();
    for (SearchRequest& search : m_searches.Take())
        search.set_value({});
}

void CModemTextExchange_Thread::PushUssd(const QString& code, quint32 tries)
{
    m_ussdCodes.Push({code, tries}, WhenFull::Refuse);
}

void CModemTextExchange_Thread::PushCall(const QString& number, quint32 tries)
{
    m_calls.Push({number, tries}, WhenFull::Refuse);
}

std::future<std::vector<FoundModem>> CModemTextExchange_Thread::RequestSearch()
{
    SearchRequest request;
    auto found = request.get_future();
    if (IsRunning())
        m_searches.Push(std::move(request));
    else
        request.set_value({});
    return found;
}

void CModemTextExchange_Thread::Run()
{
    while (!m_quit) {
        RunCycle();
        if (!m_quit)
            m_link.exchangeWakeup.WaitFor(TimeToNextCycle());
    }
    m_link.Log("CModemTextExchange_Thread::run()  done\r\n");
}

void CModemTextExchange_Thread::RunCycle()
{
    if (m_signalValidity.RestartIfExpired())
        m_link.signalQuality.Set({});
    WatchForLoss();
    if (auto search = m_searches.TakeOldest())
        search->set_value(Search());

    bool contact = PollSignal();
    contact |= ServeUssd();
    contact |= ServeCall();
    contact |= ServeSms();
    if (contact || ProbeBeforeLoss())
        NoteContact();
}

std::chrono::milliseconds CModemTextExchange_Thread::TimeToNextCycle() const
{
    // The wake-up of a request may have been used up by an exchange.
    if (!m_searches.IsEmpty() || !m_ussdCodes.IsEmpty() || !m_calls.IsEmpty())
        return 0ms;
    const auto untilProbe = std::max(kAlmostLost + 1ms - m_alive.GetElapsed(), m_probePacing.TimeToExpiry());
    auto wait = std::min({m_signalPoll.TimeToExpiry(), m_signalValidity.TimeToExpiry(), untilProbe});
    if (!m_modemLost)
        wait = std::min(wait, m_alive.TimeToExpiry());
    return std::min(wait, std::max(m_sms.Waiting().TimeToNextDue(), m_smsPacing.TimeToExpiry()));
}

bool CModemTextExchange_Thread::PollSignal()
{
    if (!m_signalPoll.IsExpired())
        return false;
    const auto quality = m_dialogue.QuerySignal();
    if (quality) {
        m_signalValidity.Restart();
        m_link.signalQuality.Set(*quality);
    }
    m_signalPoll.Restart();
    return quality.has_value();
}

bool CModemTextExchange_Thread::ServeUssd()
{
    const auto code = m_ussdCodes.TakeOldest();
    if (!code)
        return false;
    m_link.ussdAnswer.Set({});
    const auto answer = m_dialogue.AskUssd(*code);
    if (answer)
        m_link.ussdAnswer.Set(*answer);
    return answer.has_value();
}

bool CModemTextExchange_Thread::ServeCall()
{
    const auto call = m_calls.TakeOldest();
    if (!call)
        return false;
    const CallOutcome outcome = m_dialogue.Ring(*call);
    if (outcome == CallOutcome::Failed && call->tries == kSpareTry)
        PushCall(call->text);
    return outcome == CallOutcome::Dialled;
}

bool CModemTextExchange_Thread::ServeSms()
{
    if (m_quit || !m_smsPacing.IsExpired())
        return false;
    auto sms = m_sms.Waiting().TakeDue();
    if (!sms)
        return false;
    m_smsPacing.Restart();
    m_link.Log(FormatText("make sms, try %u", sms->history.Attempts() + 1));
    s_modem_sms_request& request = sms->message;
    const QString text = request.isEmergency ? request.text : BeginningForOneSms(request.text);
    const std::vector<SmsPdu> pdus = SmsPdusBuildUcs2(request.number, text);
    if (pdus.empty())
        m_link.Log("cant make CMGS packet (1)");

    SendOutcome outcome = SendOutcome::Unsendable;
    while (request.partsSent < pdus.size()) {
        outcome = m_dialogue.SendSms(pdus[request.partsSent]);
        if (outcome != SendOutcome::Sent)
            break;
        ++request.partsSent;
        sms->history.BeginNextPart();
    }
    // A telephone shows nothing until it has all parts, and a modem or network may not take them at all. Then the
    // beginning is better than nothing. In an outage it is refused as well, and the next attempt goes on with the
    // parts.
    const bool wasTried = outcome == SendOutcome::Refused || outcome == SendOutcome::Doubtful;
    if (wasTried && pdus.size() > 1 && sms->history.Attempts() > 0)
        outcome = m_dialogue.SendSms(SmsPdusBuildUcs2(request.number, BeginningForOneSms(request.text)).front());
    m_sms.Settle(std::move(*sms), outcome);
    return outcome == SendOutcome::Sent;
}

bool CModemTextExchange_Thread::ProbeBeforeLoss()
{
    if (m_alive.GetElapsed() <= kAlmostLost || !m_probePacing.RestartIfExpired())
        return false;
    m_link.Log("modem almost lost (80% of interval)");
    if (!m_dialogue.QueryIdentity().isEmpty())
        return true;
    if (!m_alive.IsExpired()) {
        m_link.Log("-modem_reconnect_before_lost-");
        m_link.RequestReopen();
    }
    return false;
}

void CModemTextExchange_Thread::WatchForLoss()
{
    // A station without a modem cannot lose it, and a modem that was just named gets the whole interval.
    const bool hasPort = !m_link.ConfiguredPort().isEmpty();
    if (!std::exchange(m_hadPort, hasPort) || !hasPort)
        ResetAlive();
    if (m_modemLost || !m_alive.IsExpired())
        return;
    m_link.Log("MODEM DISAPPEARED");
    m_link.Log("-modem_lost-");
    m_lossAnnounced = true;
    m_modemLost = true;
    m_disappeared = true;
    m_link.RequestReopen();
}

void CModemTextExchange_Thread::NoteContact()
{
    ResetAlive();
    if (std::exchange(m_lossAnnounced, false) && m_hadPort) {
        m_link.Log("MODEM APPEARED");
        m_appeared = true;
    }
}

void CModemTextExchange_Thread::ResetAlive()
{
    m_alive.Start(kAliveInterval);
    m_modemLost = false;
}

std::vector<FoundModem> CModemTextExchange_Thread::Search()
{
    const auto silence = m_alive.GetElapsed();
    m_link.signalQuality.Set({});
    m_port.SwitchMode(e_thr_mode_search);
    m_link.Log("<----- поиск модемов, начало ----->");

    std::vector<FoundModem> found;
    for (const QString& name : SearchablePorts()) {
        if (m_quit || IsSameSerialPort(name, m_options.busyPort()) || !m_port.SwitchPort(name))
            continue;
        m_dialogue.Pause(kPortSettleTime);
        if (const QString imei = m_dialogue.IdentifyIdleModem(); !imei.isEmpty())
            found.push_back({name, imei});
    }

    for (const FoundModem& modem : found)
        m_link.Log(modem.port + ", " + modem.imei);
    if (found.empty())
        m_link.Log("<не найдено ни одного модема>");
    m_link.Log("<----- поиск модемов, конец ----->");
    m_port.SwitchMode(e_thr_mode_usual);
    // The configured modem was not asked during the search, so that time is no silence of its own.
    m_alive.RestartWithElapsed(silence);
    return found;
}

QStringList CModemTextExchange_Thread::SearchablePorts() const
{
    QStringList names = m_options.listPorts();
    const QString configured = m_link.ConfiguredPort();
    const auto isConfigured = [&](const QString& name) { return IsSameSerialPort(name, configured); };
    if (platform::SerialPortExists(configured) && std::ranges::none_of(names, isConfigured))
        names << configured;
    return names;
}
