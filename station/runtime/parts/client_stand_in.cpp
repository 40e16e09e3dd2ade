#include "station/runtime/parts/client_stand_in.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/journal/journal.h"
#include "station/objects/reference_data.h"
#include "station/runtime/parts/links/station_network.h"

#include <algorithm>

namespace {

/// Long enough for a client to restart.
constexpr auto kPatience = 1min;

QString NoticeOf(const std::set<int>& groups)
{
    QStringList numbers;
    for (const int group : groups)
        numbers += QString::number(group);
    return "Сервер показывает группы объектов: " + numbers.join(", ") + ". Их рабочие станции не на связи.";
}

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
    if (const WorkstationSet away = AwayClients(); away != m_station.data.m_AwayWorkstations)
        StandInFor(away);
    // Nobody may sit at the server. Whoever has yet to log in hears of it then, and not over the password's window.
    for (const quint8 client : m_network.ClientsAtWork()) {
        if (!m_untold[client])
            continue;
        m_untold.reset(client);
        if (const std::set<int> groups = GroupsTakenOver(); !groups.empty())
            m_network.TellClient(client,
                                 NoticeOf(groups) + "\n\nЧтобы видеть их тревоги и здесь, отожмите кнопку с воронкой.");
    }
}

void ClientStandIn::StandInFor(const WorkstationSet& away)
{
    const std::set<int> before = GroupsTakenOver();
    m_station.data.m_AwayWorkstations = away;
    const std::set<int> now = GroupsTakenOver();
    if (now == before)
        return;
    m_station.journal.Refilter();
    if (std::ranges::includes(before, now))
        return;
    m_station.ui.Notify({NoticeOf(now)});
    m_untold.set();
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

std::set<int> ClientStandIn::GroupsTakenOver() const
{
    const ReferenceData& data = m_station.data;
    std::set<int> groups;
    data.m_Objects.ForEach([&](s_ObjAddr, const CObjectCondition& object, const s_ObjTimers&) {
        const auto isShown = [&](const WorkstationSet& away) {
            return data.m_a_ObjGroups.ObjGroups_IsShownAt(kServerWorkstation, object.WORKSTATION, away);
        };
        if (isShown(data.m_AwayWorkstations) && !isShown({}))
            groups.insert(object.WORKSTATION);
    });
    return groups;
}
