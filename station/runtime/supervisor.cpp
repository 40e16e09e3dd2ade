#include "station/runtime/supervisor.h"

#include "station/database/station_state.h"
#include "station/devices/modems/gsm_modem.h"
#include "station/devices/panelport/comport_shared.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/object_supervision.h"
#include "station/objects/reference_data.h"
#include "station/runtime/parts/links/cabinet_link.h"
#include "station/runtime/parts/links/receiver_link.h"

namespace {

constexpr auto kReturnOfDevices = 2min;

/// A state that the server has published; one that this indicator does not have is not drawn.
IndicatorState Published(qint32 value, std::initializer_list<IndicatorState> known)
{
    const auto state = static_cast<IndicatorState>(value);
    return std::ranges::count(known, state) > 0 ? state : IndicatorState::NotSet;
}

IndicatorState WorkingIf(bool works)
{
    return works ? IndicatorState::Working : IndicatorState::Fault;
}

} // namespace

Supervisor::Supervisor(const StationContext& station, const SupervisedLinks& links, std::function<void()> remind)
    : m_station(station), m_links(links), m_remind(std::move(remind)), m_panelWatch(station, links.panel),
      m_modemWatch(station, links.modem), m_refresh([this] { RefreshIndicators(); })
{
    if (links.receiver)
        m_receiverWatch.emplace(station, links.receiver->Server().Presence());

    station.hub.Every(1s, During::WorkOrLoader, [this] {
        m_panelWatch.Tick();
        m_modemWatch.Tick();
        if (m_receiverWatch)
            m_receiverWatch->Tick();
        TickObjectTimers();
    });
    station.hub.Every(3s, During::Work, [this] {
        CheckSchedules();
        Remind();
    });
    m_refresh.StartOnBeat(400ms);
}

Indicators Supervisor::CurrentIndicators() const
{
    using enum IndicatorState;
    const StationState& state = m_station.state;
    // What the server has published last says nothing once it is out of reach.
    const bool followsServer =
        state.IsClient() && state.m_phase.IsStarted() && m_station.processor.Outputs().workstations->ReachesServer();
    const IndicatorsForClients states = state.IsServer() ? OwnStates()
                                        : followsServer  ? m_station.data.m_IndicForCli
                                                         : IndicatorsForClients{};
    Indicators indicators{.modem = Published(states.modemOn, {Fault, Working, Busy}),
                          .fireMonitoring = FireMonitoringState(),
                          .messageRate = static_cast<int>(m_links.panel.Statistics().messages.Rate()),
                          .journalRows = m_station.journal.Rows().TotalCount(),
                          .journalSavedAt = static_cast<int>(state.m_settings.m_dwdLogAutoSaveValue)};
    if (state.m_edition == Edition::Plus) {
        indicators.receiver = Published(states.ipReceiverOn, {Fault, Working});
        indicators.cabinet = Published(states.privCabinetOn, {Working});
    }
    for (const IndicatorSource& source : m_sources)
        source(indicators);
    return indicators;
}

IndicatorsForClients Supervisor::OwnStates() const
{
    IndicatorsForClients states{.modemOn = static_cast<qint32>(ModemState())};
    if (m_links.receiver) {
        const bool alive = !m_links.receiver->Server().Presence().AliveTimer().IsExpired();
        states.ipReceiverOn = static_cast<qint32>(WorkingIf(alive));
    }
    if (m_links.cabinet)
        states.privCabinetOn = static_cast<qint32>(WorkingIf(m_links.cabinet->IsPeerActive()));
    return states;
}

IndicatorState Supervisor::ModemState() const
{
    if (m_station.state.m_settings.m_ModemsList.m_Modem_N0_COM.isEmpty())
        return IndicatorState::NotSet;
    return m_links.modem.Link().errorFlag ? IndicatorState::Busy : WorkingIf(!m_links.modem.Exchange().IsModemLost());
}

IndicatorState Supervisor::FireMonitoringState() const
{
    const ReferenceData& data = m_station.data;
    if (!m_links.fireMonitoring || !data.m_FireMonConnSetts.Get().on)
        return IndicatorState::NotSet;
    return WorkingIf(data.m_FireMonConnected.Get());
}

void Supervisor::RefreshIndicators()
{
    if (m_station.state.IsServer())
        m_station.data.m_IndicForCli = OwnStates();
    emit IndicatorsRefreshed(CurrentIndicators());
}

void Supervisor::TickObjectTimers()
{
    MessageProcessor& processor = m_station.processor;
    if (!processor.AcceptsSystemEvents())
        return;
    // After an outage thousands of objects fall silent in the same second.
    const MessageProcessor::IntakePass pass(processor);
    CZorvanNView_ticktimers(m_station.data.m_Objects, m_station.state.m_settings, processor);
}

void Supervisor::CheckSchedules()
{
    if (!m_station.processor.AcceptsSystemEvents())
        return;
    ReferenceData& data = m_station.data;
    CZorvanNView_CheckTimeTableForAllObjects_retIfAnyAlarmed(data.m_Objects, data.m_a_Holidays,
                                                             data.m_NewlyViolatedSchedules);
    if (!m_devicesAreBack)
        AwaitLateArmings();
    if (m_devicesAreBack)
        ReportMissedSchedules();
    emit LampsChanged();
}

/// After an outage the armings of that time are still on their way.
void Supervisor::AwaitLateArmings()
{
    if (!m_devicesReturn)
        m_devicesReturn.emplace(kReturnOfDevices);
    ReferenceData& data = m_station.data;
    std::erase_if(data.m_NewlyViolatedSchedules, [&data](s_ObjAddr address) {
        const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
        return object && object->m_bIsArmed;
    });
    m_devicesAreBack = m_devicesReturn->IsExpired();
}

void Supervisor::ReportMissedSchedules()
{
    ReferenceData& data = m_station.data;
    MessageProcessor& processor = m_station.processor;
    const MessageProcessor::IntakePass pass(processor);
    data.m_Objects.m_ArmingIsUnsaved |= !data.m_NewlyViolatedSchedules.empty();
    for (const s_ObjAddr address : std::exchange(data.m_NewlyViolatedSchedules, {})) {
        const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
        if (m_station.state.IsServer() && object && !object->bObjectIsIgnored)
            processor.ProMes_MakeSystemEvent(kSysScheduleViolated, address);
    }
}

void Supervisor::Remind()
{
    const StationState& state = m_station.state;
    const bool muted = state.m_settings.m_bSoundOff || state.m_settings.m_bSoundOff_Remind;
    const bool alarmsWait = m_station.journal.Rows().UnquitedCount() > 0 || m_station.processor.HasUnwrittenAlarms();
    if (!muted && alarmsWait)
        m_remind();
}
