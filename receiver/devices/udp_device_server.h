#pragma once

#include "receiver/devices/device_intake.h"
#include "receiver/transport/worker_thread.h"

class QUdpSocket;

/// UDP device server 1..4. It follows its entry of the published settings by itself, and idles while that is off.
/// `shared` and `sessions` must outlive it.
class C_UDP_devices_server_thread : public CWorkerThread {
public:
    C_UDP_devices_server_thread(s_shared_state& shared, s_device_sessions& sessions, int index);
    ~C_UDP_devices_server_thread() override;

    // From any thread.
    bool IsBound() const { return m_bound; }
    bool IsPortRefused() const { return m_portRefused; }
    int AliveCounter() const { return m_intake.AliveCounter(); }

private:
    void run() override;
    void Bind();
    void Unbind();
    void ReadDatagrams();
    void DecodeDatagram(std::string_view datagram, const PacketOrigin& origin);

    const int m_index;
    DeviceIntake m_intake;
    std::unique_ptr<QUdpSocket> m_socket; ///< Exists only while it is bound.
    QByteArray m_readBuffer;
    std::atomic<bool> m_bound = false;
    std::atomic<bool> m_portRefused = false;
};
