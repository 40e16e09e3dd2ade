#pragma once

#include "common/default_keys.h"
#include "common/link_envelope.h"
#include "common/threads/locked_queue.h"
#include "station/events/event_outputs.h"
#include "station/network/engine/link_thread.h"
#include "station/network/receiverlink/alarm_tally.h"
#include "station/network/receiverlink/receiver_presence.h"
#include "station/objects/exchange/waiting_command.h"

class s_objects_table;

/// What passes between the receiver link and the GUI thread. A full queue loses its oldest items.
struct ReceiverLinkQueues {
    static constexpr std::size_t kMaxItems = 1024 * 1024;

    s_LockedQueue<QByteArray> messages{kMaxItems};           ///< From the receiver: alarm records as JSON.
    s_LockedQueue<WaitingCommand> deviceCommands{kMaxItems}; ///< To the receiver: whole frames.
};

/// The station's end of the link on which the receiver program delivers alarms. It serves one receiver at a time.
/// The setters are for the GUI thread, and cost nothing when the value stays the same.
class CThread_25server final : public CThread_link, public ReceiverLinkObserver {
public:
    CThread_25server(ReceiverLinkQueues& queues, s_objects_table& objectsTable);
    ~CThread_25server() override;

    /// The link begins paused. However short the pause, the receiver is dropped.
    void SetPaused(bool paused) { Change(&Settings::paused, paused); }
    /// Another port or key drops the receiver.
    void SetPort(quint16 port) { Change(&Settings::port, port); }
    void SetKey(const QByteArray& key) { Change(&Settings::key, key); }
    /// Only the server workstation watches the receiver's status objects. False at first.
    void SetServerWorkstation(bool isServer) { Change(&Settings::isServerWorkstation, isServer); }

    ReceiverPresence& Presence() { return m_presence; }

    void NoteAlarmRecord() override { m_presence.NoteAlive(); }
    void UpdateObject(const DecodedMessage& message) override;

private:
    /// A receiver says something every 3 s.
    static constexpr std::chrono::milliseconds kReceiverSilence{6000};

    struct Settings {
        bool paused = true;
        quint16 port = 4461;
        QByteArray key = kDefaultLinkKey;
        bool isServerWorkstation = false;
    };

    /// The connected receiver.
    struct Peer {
        s_native_conn_key connection = kNoConnection;
        LinkFrameReader reader{kMaxFrameToStation};
        bool knowsKey = false; ///< Device commands carry passwords, so they wait for this.
        s_TickTimer headersDue{};
        std::vector<WaitingCommand> unconfirmed; ///< Written, but perhaps to a pulled cable.
    };

    template <typename T>
    void Change(T Settings::*setting, const T& value)
    {
        const bool changed =
            m_wanted.Update([&](Settings& all) { return std::exchange(all.*setting, value) != value; });
        if (changed)
            Post([this, settings = m_wanted.Get()] { Apply(settings); });
    }

    void Run() override;
    void Finish() override;
    void Apply(const Settings& settings);
    void DismissReceiver();
    void OnOpened(s_native_conn_key connection);
    void OnClosed();
    void OnReceived(const QByteArray& bytes);
    void TakeFrame(const s_link_frame& frame);
    void TakeStatus(const QByteArray& json);
    void NoteConfirmedCommands();
    void OnChecked();
    void SendHeadersTable();
    void SendDeviceCommands();

    ReceiverLinkQueues& m_queues;
    s_objects_table& m_objectsTable;
    ReceiverPresence m_presence;
    s_MutexedValue<Settings> m_wanted;

    // For the link's thread only.
    Settings m_settings;
    Peer m_peer;
    AlarmTally m_tally;
    s_TickTimer m_silence = s_TickTimer::Expired(kReceiverSilence); ///< Also across connections.
    quint64 m_unreadableFrames = 0;
    s_TickTimer m_unreadableReportPause;
    std::uint32_t m_lastSeriesId = 0;
};
