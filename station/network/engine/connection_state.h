#pragma once

#include "common/threads/tick_timer.h"

#include <QString>

#include <chrono>
#include <cstdint>
#include <map>

/// Names one connection. Keys rise from 1 across all links of the process and are never used again.
using s_native_conn_key = std::uint64_t;
constexpr s_native_conn_key kNoConnection = 0;

struct s_native_conn_info {
    std::uint64_t bytesReceived = 0;
    std::uint64_t bytesSent = 0; ///< Handed to the system, not merely queued.
    QString hostName;            ///< Empty until the look-up answers, and when it fails.
    QString address;
    quint16 port = 0;
};

/// The periods of a connection's two idle timers.
struct s_link_periods {
    std::chrono::seconds tail{5};
    std::chrono::seconds traf{30};
};

struct s_native_idle_timers {
    s_TickTimer tail; ///< How long a packet has been incomplete. The link restarts it; it is only shown.
    s_TickTimer traf; ///< How long the peer has been silent.
};

enum class TrafficDirection { Received, Sent };

/// Everything that the connections window shows of one connection. The timers keep running in a copy.
struct ConnectionState {
    static constexpr std::chrono::milliseconds kActivityPeriod{1500};

    s_native_conn_key key = kNoConnection;
    s_native_conn_info info;
    s_TickTimer receiveActivity = s_TickTimer::Expired(kActivityPeriod);
    s_TickTimer sendActivity = s_TickTimer::Expired(kActivityPeriod);
    s_native_idle_timers idle;

    QString ConnectionText() const;
    QString TrafficText() const;
    /// Both idle timers, with a blank between them.
    QString TimerText() const;
    /// The colour of a traffic lamp as 0x00BBGGRR: green for received and red for sent bytes, fading after the last.
    std::uint32_t RateToColour(TrafficDirection direction) const;
};

/// The connections of one link at one moment, oldest first.
using s_InOutIndicatorMaps = std::map<s_native_conn_key, ConnectionState>;
