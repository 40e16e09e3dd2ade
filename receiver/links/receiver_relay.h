#pragma once

#include "receiver/links/link_client_thread.h"

class s_packet_queue;

/// The relay to another receiver: writes the packets of `buffer` to that receiver's TCP device port. It never resends.
/// Steer it with SetEndpoint and SetSwitch.
class CRetrToIpReceiver_thread : public CLinkClientThread {
public:
    explicit CRetrToIpReceiver_thread(s_packet_queue& buffer);
    ~CRetrToIpReceiver_thread() override;

private:
    void OnRunStart() override;
    void OnLoopStep() override;
    void OnRunDone() override;
    bool SendOldest() override;

    s_packet_queue& m_buffer;
    s_TickTimer m_waitingTimer;
};
