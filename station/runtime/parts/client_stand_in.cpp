#include "station/runtime/parts/client_stand_in.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/journal/journal.h"
#include "station/objects/reference_data.h"
#include "station/runtime/parts/links/station_network.h"

namespace {

/// Long enough for a client to restart.
constexpr auto kPatience = 1min;

} // namespace

ClientStandIn::ClientStandIn(const StationContext& station, StationNetwork& network)
    : StationPart(station), m_network(network)
{
    station.hub.Every(1s, During::Work, [this] {
        if (m_station.state.IsServer() && m_station.state.IsDataReady())
            FollowClients();
    });
}

void ClientStandIn::BeginWork()
{
    m_patience.fill(s_TickTimer(kPatience));
}

void ClientStandIn::FollowClients()
{
    ReferenceData& data = m_station.data;
    const WorkstationSet away = AwayClients();
    if (away == data.m_AwayWorkstations)
        return;
    const std::set<int> before = GroupsShown();
    data.m_AwayWorkstations = away;
    const std::set<int> now = GroupsShown();
    if (now == before)
        return;
    m_station.journal.Refilter();

    QStringList takenOver;
    for (const int group : now) {
        if (!before.contains(group))
            takenOver += QString::number(group);
    }
    if (takenOver.isEmpty())
        return;
    const QString notice =
        "Сервер показывает группы объектов: " + takenOver.join(", ") + ". Их рабочие станции не на связи.";
    m_station.ui.Notify({notice});
    // Nobody may sit at the server. Whoever logs in at one of the absent workstations must not find this in his way.
    for (const quint8 client : m_network.ClientsAtWork())
        m_network.TellClient(client, notice + "\n\nЧтобы видеть их тревоги и здесь, отожмите кнопку с воронкой.");
}

WorkstationSet ClientStandIn::AwayClients()
{
    // One that is connected but waits for its operator to log in shows nothing either.
    const std::set<quint8> atWork = m_network.ClientsAtWork();
    WorkstationSet away;
    for (quint8 client = kFirstClientWorkstation; client <= kLastWorkstation; ++client) {
        if (atWork.contains(client))
            m_patience[client].Restart();
        away[client] = m_patience[client].IsExpired();
    }
    return away;
}

std::set<int> ClientStandIn::GroupsShown() const
{
    const ReferenceData& data = m_station.data;
    std::set<int> groups;
    data.m_Objects.ForEach([&](s_ObjAddr address, const CObjectCondition& object, const s_ObjTimers&) {
        if (data.IsObjectOfWorkstation(address, kServerWorkstation))
            groups.insert(object.WORKSTATION);
    });
    return groups;
}
