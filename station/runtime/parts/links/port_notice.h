#pragma once

#include "common/threads/tick_timer.h"
#include "station/runtime/station_context.h"

#include <QString>

class CThread_link;

/// Tells the operator that a port of the station does not open: once, until it has been open again.
class PortNotice {
public:
    /// `loss` says what the station lacks meanwhile.
    PortNotice(const StationContext& station, QString loss) : m_station(station), m_loss(std::move(loss)) {}

    /// To be called once a second. A link that nobody needs may be without its port.
    void Check(const CThread_link& link, const QString& port, bool isNeeded = true);

private:
    /// The station itself may just have left it.
    static constexpr auto kPatience = 3s;

    const StationContext m_station;
    const QString m_loss;
    s_TickTimer m_refused{kPatience};
    bool m_told = false;
};
