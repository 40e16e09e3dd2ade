#include "station/runtime/parts/links/receiver_link.h"

#include "common/alarm_json.h"
#include "common/bytes/aes.h"
#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/runtime/parts/message_intake.h"

#include <QDebug>

ReceiverLink::ReceiverLink(const StationContext& station, MessageIntake& intake) : StationPart(station)
{
    m_objectsTable.LoadFromFile(s_objects_table::StatisticsPath());
    station.processor.Outputs().receiverLink = &m_server;
    intake.AddQueue(m_queues.messages, [this](const QByteArray& json) { return Process(json); });
    station.hub.Every(1s, During::WorkOrLoader, [this] {
        m_portNotice.Check(m_server, QString::number(m_station.state.m_settings.m_25server_TCP_port));
    });
    station.hub.Every(5min, During::WorkOrLoader, [this] { SaveObjectsTable(); });
    station.hub.Every(1h, During::WorkOrLoader, [this] { m_objectsTable.PurgeExpired(); });
}

void ReceiverLink::ApplySettings()
{
    const StationState& state = m_station.state;
    m_server.SetPort(state.m_settings.m_25server_TCP_port);
    m_server.SetKey(CipherKeyFromText(state.m_settings.m_linkKey));
    m_server.SetServerWorkstation(state.IsServer());
    m_server.SetPaused(!state.m_settings.m_IPReceiv_On);
}

void ReceiverLink::BeginWork()
{
    // The receiver keeps its alarms for as long as nobody listens, so only a workstation that can process them does.
    const StationState& state = m_station.state;
    if (state.IsServer() && state.m_bDataLoaded && !state.m_settings.IsLocked(state.m_settings.m_linkKey))
        m_server.Start();
}

void ReceiverLink::EndWork()
{
    m_queues.deviceCommands.Clear();
    SaveObjectsTable();
}

bool ReceiverLink::Process(const QByteArray& json)
{
    const s_decoded_six_bytes alarm = FromJsonText(json, OnMistyped::ResetBlock);
    try {
        return !alarm.bIsCorrect || m_station.processor.ProMes_ProcessAlarmRecord(alarm);
    } catch (const std::exception& error) {
        // Offered again, it would stand in the way of every alarm behind it.
        qWarning() << "An alarm record could not be processed:" << error.what();
        return true;
    }
}

void ReceiverLink::SaveObjectsTable()
{
    if (const Status saved = m_objectsTable.SaveToFile(s_objects_table::StatisticsPath()); !saved)
        qWarning().noquote() << "The objects' statistics were not saved:" << saved.Reason();
}
