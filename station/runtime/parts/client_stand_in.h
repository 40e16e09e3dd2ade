#pragma once

#include "common/threads/tick_timer.h"
#include "station/core/rights/workstation_number.h"
#include "station/objects/reference/object_groups.h"
#include "station/runtime/hub.h"

#include <array>
#include <set>

class StationNetwork;

/// Shows at the server the groups of objects whose workstations are all away. They would be shown nowhere.
class ClientStandIn : public StationPart {
public:
    ClientStandIn(const StationContext& station, StationNetwork& network);

    void BeginWork() override;

private:
    void FollowClients();
    WorkstationSet AwayClients();
    void StandInFor(const WorkstationSet& away);
    std::set<int> GroupsTakenOver() const;

    StationNetwork& m_network;
    std::array<s_TickTimer, kLastWorkstation + 1> m_patience; ///< By number.
    WorkstationSet m_untold; ///< Who has not heard of the last groups that the server has taken over.
};
