#include "station/runtime/parts/links/cabinet_link.h"

#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"

CabinetLink::CabinetLink(const StationContext& station)
    : StationPart(station), m_server(m_queue, station.data.m_EventCodes)
{
    station.processor.Outputs().cabinet = &m_queue;
    station.hub.Every(1s, During::WorkOrLoader, [this] {
        const s_ProgramSettings& settings = m_station.state.m_settings;
        m_portNotice.Check(m_server, settings.m_cabinetPort, settings.m_Cabinet_ison);
    });
}

void CabinetLink::ApplySettings()
{
    m_server.SetPort(m_station.state.m_settings.m_cabinetPort);
    m_server.SetOn(m_station.state.IsServer());
}
