#pragma once

#include "common/threads/tick_timer.h"
#include "platform/time/clock.h"
#include "station/objects/event_codes.h"
#include "station/runtime/station_context.h"

#include <optional>
#include <set>

class GsmModem;
class ReceiverPresence;
struct s_comport_shared;

// Each journals the loss and the return of one link, on the server, and is ticked once a second.
// An event that falls due while processing is held waits for the release.

/// The control panel, if there is one: probes and reopens its silent port. Also the messages themselves: whatever
/// brings them, a long silence is reported once.
class PanelWatch {
public:
    PanelWatch(const StationContext& station, s_comport_shared& port) : m_station(station), m_port(port) {}

    void Tick();

private:
    void CountQuietSecond();
    void CountSilentSecond();

    const StationContext m_station;
    s_comport_shared& m_port;
    std::set<SystemEventCode> m_due;
};

/// The GSM modem, and its errors: at most one an hour.
class ModemWatch {
public:
    ModemWatch(const StationContext& station, GsmModem& modem) : m_station(station), m_modem(modem) {}

    void Tick();

private:
    void ReportPresence();
    void Report(SystemEventCode code);
    void ReportError();

    const StationContext m_station;
    GsmModem& m_modem;
    bool m_lossReported = false;
    s_TickTimer m_lossRepeat{10min};
    s_TickTimer m_errorPause = s_TickTimer::Expired(1h);
};

/// The receiver program.
class ReceiverWatch {
public:
    ReceiverWatch(const StationContext& station, ReceiverPresence& presence) : m_station(station), m_presence(presence)
    {
    }

    void Tick();

private:
    static constexpr auto kSilence = 10s;

    const StationContext m_station;
    ReceiverPresence& m_presence;
    std::optional<s_TickTimer> m_silence; ///< Runs from the first tick that watches.
    s_TickTimer m_lossRepeat = s_TickTimer::Expired(5min);
};
