#pragma once

#include "receiver/links/link_client_thread.h"
#include "receiver/links/piece_joiner.h"

#include <QUuid>

class s_device_sessions;
class s_shared_state;

/// The link to the station: sends the station queue in order, and passes the station's commands on to the devices.
/// Give it the station's address with SetEndpoint. `shared` and `sessions` must outlive it.
class CZorvan3plusClientThread : public CLinkClientThread {
public:
    CZorvan3plusClientThread(s_shared_state& shared, const s_device_sessions& sessions);
    ~CZorvan3plusClientThread() override;

    // From any thread. Whoever has not said a word, or could read no alarm, gets none.
    bool HasStation() const { return IsConnected() && m_hasSpoken && !m_hasOtherKey; }
    bool HasOtherKey() const { return m_hasOtherKey; }

private:
    void OnConnected() override;
    void OnLoopStep() override;
    void OnSocketsClosed(const SockUids& closed) override;
    void OnRunDone() override;
    bool SendOldest() override;

    void ReadFrames();
    void ProcessStationFrame(const s_link_frame& frame);
    void PassCommandToDevice(const s_link_frame& frame);
    void SendStatus();
    void PopOldestIfTaken();
    bool WriteFrame(LinkPayload kind, const QByteArray& payload);

    s_shared_state& m_shared;
    const s_device_sessions& m_sessions;

    QByteArray m_linkKey;
    LinkFrameReader m_reader{kMaxFrameToReceiver};
    PieceJoiner m_headersTable;
    s_TickTimer m_statusTimer;
    /// The station speaks first, and every 10 s. Another program that has its port would swallow the alarms.
    std::atomic<bool> m_hasSpoken = false;
    /// Whether we could read its last frame shows whether it can read ours.
    std::atomic<bool> m_hasOtherKey = false;

    /// While the frame of the oldest record is being written: the byte of the connection at which it ends.
    std::optional<quint64> m_oldestEndsAt;
    /// From these two the station counts what a broken connection has lost.
    const QString m_runId = QUuid::createUuid().toString(QUuid::WithoutBraces);
    quint64 m_alarmsSent = 0;
};
