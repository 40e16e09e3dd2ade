#pragma once

#include "receiver/settings/common_settings.h"

struct s_device_server_status {
    bool running = false;   ///< Its thread runs, which it does also while its port is switched off.
    bool listening = false; ///< For UDP: bound.
    bool refused = false;   ///< The port is switched on and could not be opened.
    quint16 port = 0;       ///< As configured, whether switched on or not.
    int aliveCounter = 0;   ///< Grows every second while its loop turns.
    int socketCount = 0;    ///< TCP only.
    int unidentifiedCount = 0;
};

struct s_object_count {
    quint32 count = 0;
    quint32 capacity = 0;
};

/// What the lamps show, at one moment. Hosts, ports and modes of the links are in the settings.
struct s_receiver_status {
    /// Device server number n is element n - 1.
    std::array<s_device_server_status, kTcpServerCount> tcp;
    std::array<s_device_server_status, kUdpServerCount> udp;

    bool stationConnected = false;
    bool stationHasOtherKey = false; ///< Then it counts as not connected.
    bool otherReceiverConnected = false;
    /// Connected in TCP mode, its port open in serial mode.
    bool cidRelayUp = false;
    bool kyr2000RelayUp = false;

    s_object_count stationObjects; ///< As the station last reported them.
    s_object_count ownObjects;     ///< Those that this receiver has heard from.
};
