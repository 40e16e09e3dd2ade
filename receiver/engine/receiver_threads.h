#pragma once

#include "receiver/devices/tcp_device_server.h"
#include "receiver/devices/udp_device_server.h"
#include "receiver/links/protocol_relay.h"
#include "receiver/links/receiver_relay.h"
#include "receiver/links/station_link.h"
#include "receiver/links/tool/tool_server.h"

struct s_settings;

/// Every worker of the receiver. They all exist and run, whatever the settings switch on.
struct ReceiverThreads {
    ReceiverThreads(s_shared_state& shared, s_device_sessions& sessions);

    /// The device servers are not fed from here: they follow the shared copy of the settings.
    void ApplyLinkSettings(const s_settings& settings);

    void Start();
    void StopDeviceServers();
    /// They send what they can side by side, so this takes no longer than kExitTimeLimit.
    void StopLinks();

    std::vector<std::unique_ptr<C_TCP_devices_server_thread>> tcpServers;
    std::vector<std::unique_ptr<C_UDP_devices_server_thread>> udpServers;
    CZorvan3plusClientThread stationLink;
    CProgrAppServer_thread progServer;
    CRetrToIpReceiver_thread relayToReceiver;
    CRetransCID_thread cidRelay;
    CRetransKYR2000_thread kyr2000Relay;

private:
    std::vector<CWorkerThread*> DeviceServers();
    std::vector<CWorkerThread*> Links();
};
