#include "receiver/engine/receiver_threads.h"

#include "receiver/settings/settings.h"

namespace {

void StopTogether(const std::vector<CWorkerThread*>& threads)
{
    for (CWorkerThread* thread : threads)
        thread->RequestStop();
    for (CWorkerThread* thread : threads)
        thread->wait();
}

} // namespace

ReceiverThreads::ReceiverThreads(s_shared_state& shared, s_device_sessions& sessions)
    : stationLink(shared, sessions), progServer(shared, sessions), relayToReceiver(shared.relayBuffer)
{
    for (int number = 1; number <= kTcpServerCount; ++number)
        tcpServers.push_back(std::make_unique<C_TCP_devices_server_thread>(shared, sessions, number));
    for (int number = 1; number <= kUdpServerCount; ++number)
        udpServers.push_back(std::make_unique<C_UDP_devices_server_thread>(shared, sessions, number));
}

void ReceiverThreads::ApplyLinkSettings(const s_settings& settings)
{
    const s_common_settings& common = settings.common;
    stationLink.SetEndpoint({settings.station.host, settings.station.port});
    progServer.SetPort(common.fendix4tech_port);
    relayToReceiver.SetEndpoint({common.RetrToIpReceiver_host, common.RetrToIpReceiver_port});
    relayToReceiver.SetSwitch(common.RetrToIpReceiver_ison);
    cidRelay.SetLink(settings.cidLink, std::chrono::milliseconds(settings.cidLink.com_send_int_ms));
    kyr2000Relay.SetLink(settings.kyr2000Link);
}

void ReceiverThreads::Start()
{
    for (CWorkerThread* server : DeviceServers())
        server->start();
    for (CWorkerThread* link : Links())
        link->start();
}

void ReceiverThreads::StopDeviceServers()
{
    StopTogether(DeviceServers());
}

void ReceiverThreads::StopLinks()
{
    StopTogether(Links());
}

std::vector<CWorkerThread*> ReceiverThreads::DeviceServers()
{
    std::vector<CWorkerThread*> servers;
    for (const auto& server : tcpServers)
        servers.push_back(server.get());
    for (const auto& server : udpServers)
        servers.push_back(server.get());
    return servers;
}

std::vector<CWorkerThread*> ReceiverThreads::Links()
{
    return {&stationLink, &progServer, &relayToReceiver, &cidRelay, &kyr2000Relay};
}
