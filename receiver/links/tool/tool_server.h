#pragma once

#include "receiver/links/tool/tool_dispatcher.h"
#include "receiver/transport/sockets/tcp_threads.h"

/// The server through which the device-programming tool reaches devices on their TCP connections. The tool's protocol
/// has no login. `shared` and `sessions` must outlive it.
class CProgrAppServer_thread : public CTcpServerVyx_thread_SERVER {
public:
    static constexpr int kMaxConnections = 5;

    CProgrAppServer_thread(s_shared_state& shared, const s_device_sessions& sessions);
    ~CProgrAppServer_thread() override;

    /// A change closes every connection; with 0 nothing listens. From the owner's thread.
    void SetPort(quint16 port);

private:
    void OnLoopStep() override;
    void OnSocketsClosed(const SockUids& uids) override;
    void OnRunDone() override;

    void ServeConnection(SOCK_UID uid);
    void ForwardDeviceData();

    ToolDispatcher m_dispatcher;
    std::map<SOCK_UID, int> m_searched; ///< How much of an unfinished frame has been looked through.
};
