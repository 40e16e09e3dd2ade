#include "station/runtime/parts/links/modem_link.h"

#include "station/database/station_state.h"
#include "station/devices/panelport/comport_shared.h"

namespace {

QString BusyPort(const s_comport_shared& panel)
{
    const PanelPortSettings settings = panel.Settings();
    return settings.kind == e_comport_com_ ? settings.name : QString();
}

} // namespace

ModemLink::ModemLink(const StationContext& station, const s_comport_shared& panel, int timeoutScale)
    : StationPart(station), m_modem({.busyPort = [&panel] { return BusyPort(panel); }, .timeoutScale = timeoutScale})
{
}

void ModemLink::ApplySettings()
{
    m_modem.Link().SetConfiguredPort(m_station.state.m_settings.m_ModemsList.m_Modem_N0_COM);
}
