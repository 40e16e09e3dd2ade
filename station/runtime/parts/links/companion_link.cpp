#include "station/runtime/parts/links/companion_link.h"

#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"

#include <QDebug>

CompanionLink::CompanionLink(const StationContext& station)
    : StationPart(station), m_channel(station.data.m_Objects, station.state.m_settings)
{
    station.processor.Outputs().messageService = &m_channel;
}

void CompanionLink::BeginWork()
{
    // Most stations have no companion, so a port that another station on this computer holds is no news for anyone.
    if (const Status opened = m_channel.Open(m_station.state.m_settings.m_messageServicePort); !opened)
        qInfo().noquote() << "The companion's channel stays off:" << opened.Reason();
}
