#pragma once

#include "receiver/transport/sockets/tcp_threads.h"

/// When the receiver exits, a link that is up goes on sending until its peer has taken nothing for this long...
constexpr auto kExitPatience = 5s;
/// ...and in any case no longer than this, since the device ports are already closed.
constexpr auto kExitTimeLimit = 60s;

/// A TCP client that empties a queue into its connection: the common ground of the station link and the relays.
class CLinkClientThread : public CTcpServerVyx_thread_CLIENT {
protected:
    CLinkClientThread(std::chrono::milliseconds connectTimeout, std::chrono::seconds silenceTimeout);

    /// Writes the oldest entry of the queue. False when there is none or the write failed.
    virtual bool SendOldest() = 0;

    /// Sends for as long as the peer answers and keeps up, leaving the rest in the queue. Call it on every pass.
    void SendQueued();
    /// For a peer that has nothing to tell us.
    void DiscardInput() { Connection().DropReceived(Connection().Uid()); }

    bool HasTarget() const;
    /// Logs `changed` when host or port have changed, and `invalid` every ten seconds while one of them is missing.
    void ReportTarget(const QString& changed, const QString& invalid);

    /// Sends what is left and waits for the peer to confirm it, within kExitPatience and kExitTimeLimit.
    void OnStopping() override;

private:
    /// Logs each change that lasts.
    bool PeerIsCutOff();
    /// Returns how many written bytes the peer has not confirmed.
    qint64 Drain();
    QString PeerName() const;

    s_tcp_endpoint m_reportedTarget;
    s_TickTimer m_warningTimer;
    s_TickTimer m_cutOffTimer; ///< Runs from the last answer.
    bool m_cutOffReported = false;
};
