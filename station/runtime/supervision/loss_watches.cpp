#include "station/runtime/supervision/loss_watches.h"

#include "station/database/station_state.h"
#include "station/devices/modems/gsm_modem.h"
#include "station/devices/panelport/comport_shared.h"
#include "station/events/message_processor.h"
#include "station/network/receiverlink/receiver_presence.h"

namespace {

constexpr int kProbeEverySeconds = 25;
constexpr int kReopenAfterSeconds = 50;
/// The count of seconds without a message stops here, and goes one further once the operator has been told.
constexpr int kLongestQuiet = 0xFFFF;
constexpr int kQuietReported = kLongestQuiet + 1;

} // namespace

void PanelWatch::Tick()
{
    if (!m_station.state.IsServer())
        return;
    CountQuietSecond();
    if (m_port.activity.exchange(false) || m_port.Kind() == e_comport_none) {
        m_port.silentTicks = 0;
        m_due.erase(kSysPanelNotConnected);
    } else {
        CountSilentSecond();
    }

    if (!m_station.processor.AcceptsSystemEvents())
        return;
    for (const SystemEventCode event : std::exchange(m_due, {}))
        m_station.processor.ProMes_MakeSystemEvent(event, kControlPanelAddr);
}

void PanelWatch::CountQuietSecond()
{
    const s_ProgramSettings& settings = m_station.state.m_settings;
    if (m_port.ticksSinceActivity == kQuietReported)
        return;
    if (m_port.ticksSinceActivity < kLongestQuiet)
        ++m_port.ticksSinceActivity;
    m_due.erase(kSysNoMessages);
    if (settings.m_bCounterOfEfirIsOn && m_port.ticksSinceActivity >= settings.m_wCounterOfEfirTriggerValue) {
        m_port.ticksSinceActivity = kQuietReported;
        m_due.insert(kSysNoMessages);
    }
}

void PanelWatch::CountSilentSecond()
{
    const s_ProgramSettings& settings = m_station.state.m_settings;
    const int silent = ++m_port.silentTicks;
    if (silent == kReopenAfterSeconds)
        m_port.RequestReopen();

    const int repeat = settings.m_panelLostRepeatSeconds;
    const bool reportIsDue = silent == settings.m_wVPUlost_whenSayFirstTO || (repeat > 0 && silent % repeat == 0);
    if (reportIsDue && !settings.m_bDontShow_PULT_NE_PODKLU4EN) {
        m_due.insert(kSysPanelNotConnected);
        m_port.RequestReopen();
    }
    // Again and again, or a panel that is back would count as lost until it has a message.
    if (silent % kProbeEverySeconds == 0)
        m_port.RequestProbe();
}

void ModemWatch::Tick()
{
    if (!m_station.processor.AcceptsSystemEvents())
        return;
    ReportPresence();
    ReportError();
}

void ModemWatch::ReportPresence()
{
    CModemTextExchange_Thread& exchange = m_modem.Exchange();
    const bool disappeared = exchange.TakeDisappeared();
    const bool appeared = exchange.TakeAppeared();
    if (!m_station.state.m_settings.m_ModemDisappMessage || !m_station.state.IsServer())
        return;

    // When both have happened since the last look, the journal must end with the one that holds now.
    const bool isLost = exchange.IsModemLost();
    if (appeared && isLost)
        Report(kSysModemRestored);
    if (disappeared || (isLost && m_lossReported && m_lossRepeat.IsExpired()))
        Report(kSysModemLost);
    if (appeared && !isLost)
        Report(kSysModemRestored);
}

void ModemWatch::Report(SystemEventCode code)
{
    m_lossReported = code == kSysModemLost;
    m_lossRepeat.Restart();
    m_station.processor.ProMes_MakeSystemEvent(code);
}

void ModemWatch::ReportError()
{
    if (m_modem.Link().journalErrorNow.exchange(false))
        m_errorPause.ForceExpired();
    if (!m_errorPause.IsExpired())
        return;
    const QString error = m_modem.Link().journalError.Exchange({});
    if (error.isEmpty())
        return;
    m_errorPause.Restart();
    m_station.processor.ProMes_MakeSystemEventWithText(kSysModemError, {}, error);
}

void ReceiverWatch::Tick()
{
    if (!m_station.processor.AcceptsSystemEvents())
        return;
    if (!m_silence)
        m_silence.emplace(kSilence);
    const s_MutexedTriState::Report report = m_presence.LinkState().Poll(*m_silence);

    const StationState& state = m_station.state;
    if (!state.m_settings.m_IPRecieverDisappMessage || !state.IsServer()) {
        m_silence->Restart();
        m_lossRepeat.ForceExpired();
    } else if (report == s_MutexedTriState::Report::Restored) {
        m_lossRepeat.ForceExpired();
        m_station.processor.ProMes_MakeSystemEvent(kSysReceiverRestored, kControlPanelAddr);
    } else if (report == s_MutexedTriState::Report::Lost && m_lossRepeat.RestartIfExpired()) {
        m_station.processor.ProMes_MakeSystemEvent(kSysReceiverLost, kControlPanelAddr);
    }
}
