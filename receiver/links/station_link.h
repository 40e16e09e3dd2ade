#pragma once

#include "receiver/links/link_client_thread.h"
#include "receiver/links/piece_joiner.h"

class s_device_sessions;
class s_shared_state;

/// The link to the station: sends the station queue in order, and passes the station's commands on to the devices.
/// Give it the station's address with SetEndpoint. `shared` and `sessions` must outlive it.
class CZorvan3plusClientThread : public CLinkClientThread {
public:
    CZorvan3plusClientThread(s_shared_state& shared, const s_device_sessions& sessions, QObject* parent = nullptr);
    ~CZorvan3plusClientThread() override;

private:
    void OnConnected() override;
    void OnLoopStep() override;
    void OnRunDone() override;
    bool SendOldest() override;

    void ReadFrames();
    void ProcessStationFrame(const s_link_frame& frame);
    void PassCommandToDevice(const s_link_frame& frame);
    void SendStatus();
    bool WriteFrame(LinkPayload kind, const QByteArray& payload);

    s_shared_state& m_shared;
    const s_device_sessions& m_sessions;

    QByteArray m_linkKey;
    LinkFrameReader m_reader{kMaxFrameToReceiver};
    PieceJoiner m_headersTable;
    s_TickTimer m_statusTimer;
};
