#include "station/runtime/parts/outside_services.h"

#include "station/database/message_hold.h"
#include "station/devices/modems/gsm_modem.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "station/runtime/console_interface.h"

OutsideServices::OutsideServices(const StationContext& station, GsmModem& modem, bool withFireMonitoring)
    : StationPart(station), m_withFireMonitoring(withFireMonitoring),
      m_notifier(station.state, station.data.m_a_SendWays, station.ui),
      m_fireMonitoring(station.state, station.data, station.processor,
                       [this](quint8 workstation) { return IsClientConnected(workstation); })
{
    m_notifier.AttachModem(modem.Sms(), modem.Link().log);
    m_notifier.TellClientsBy([this](const QString& text) { TellClients(text); });
    station.processor.Outputs().notifications = &m_notifier;
    station.hub.Every(Hub::kTick, During::WorkOrLoader, [this] {
        m_notifier.SmsHttp_UpdateQueueRows();
        // An import, like a backup, has the objects to itself.
        if (!MessageHold::IsHeld(m_station.state) || !m_station.console.IsConfiguratorEditing())
            m_fireMonitoring.FireMon_SelectAndMarkSent();
        JournalRefusals();
    });
}

void OutsideServices::BeginWork()
{
    m_notifier.Start();
    m_fireMonitoring.Start(m_withFireMonitoring);
}

void OutsideServices::EndWork()
{
    m_notifier.Stop();
    m_fireMonitoring.Stop();
}

/// At the object's address, so that every workstation shows whose fire must be reported by telephone.
void OutsideServices::JournalRefusals()
{
    if (!m_station.processor.AcceptsSystemEvents())
        return;
    for (const FireMonRefusal& refusal : m_fireMonitoring.TakeRefusals()) {
        // After an import the service may refuse thousands of cards, and their rows would push the alarms out of sight.
        if (refusal.isFire || m_cardPause.RestartIfExpired())
            m_station.processor.ProMes_MakeSystemEvent(kSysFireMonitoringLost, refusal.object);
        else
            qWarning("Fire monitoring: the card of object %d/%d is refused", refusal.object.NOMER,
                     refusal.object.RAZDEL);
    }
}

bool OutsideServices::IsClientConnected(quint8 workstation) const
{
    const WorkstationCopies* network = m_station.processor.Outputs().workstations;
    return network && std::ranges::count(network->AuthorisedClients(), workstation) > 0;
}

void OutsideServices::TellClients(const QString& text) const
{
    if (WorkstationCopies* network = m_station.processor.Outputs().workstations)
        network->TellClients(text);
}
