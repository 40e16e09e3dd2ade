#pragma once

#include "station/events/journal/insert_record.h"
#include "station/network/engine/link_thread.h"

class CEventCodeDict;

/// Feeds the personal-cabinet service with journal rows, one line of UTF-8 JSON each. It serves one peer, whose
/// bytes only show that it is alive. While no peer is connected the rows of the last hour wait, and so do those that a
/// broken connection has not confirmed.
class CThread_server_of_Cabinet final : public CThread_link {
public:
    /// `signalTable` gives the texts of Contact ID events.
    CThread_server_of_Cabinet(CabinetQueue& queue, const CEventCodeDict& signalTable);
    ~CThread_server_of_Cabinet() override { Stop(); }

    /// Off at first.
    void SetOn(bool on);
    /// Another port drops the peer.
    void SetPort(const QString& portText);

    /// Whether a peer is connected and has sent something within the last 30 s.
    bool IsPeerActive() const { return m_peerActive; }

private:
    void Run() override;
    void ApplySettings();
    void SendQueued();

    CabinetQueue& m_queue;
    const CEventCodeDict& m_signalTable;
    std::atomic<bool> m_on{false};
    std::atomic<quint16> m_port{7777};
    std::atomic<bool> m_peerActive{false};

    // For the thread alone.
    s_native_conn_key m_peer = kNoConnection; ///< To which rows were last sent.
    std::vector<JournalInsert> m_unconfirmed; ///< Those that may not have arrived there.
};
