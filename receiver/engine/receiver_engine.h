#pragma once

#include "platform/time/timer.h"
#include "receiver/devices/device_sessions.h"
#include "receiver/engine/receiver_status.h"
#include "receiver/settings/settings.h"
#include "receiver/transport/message_list.h"

#include <QDateTime>

#include <memory>

class HandOver;
class s_shared_state;
struct ReceiverThreads;

/// The running receiver without its windows: the settings, the device servers, the links and the hand-over between
/// them. Use it from the thread that made it, whose event loop must run.
class ReceiverEngine : public QObject {
    Q_OBJECT

public:
    /// Reads config.json. A missing file gives the defaults; with one that cannot be read the receiver stays idle.
    ReceiverEngine();
    explicit ReceiverEngine(s_settings settings);
    /// Stops, without a signal.
    ~ReceiverEngine() override;

    /// Starts every thread. Whether a port opens or a link connects is up to the settings.
    void Start();
    /// Closes the device ports, hands over all that was acknowledged and lets the links that are up send it for as long
    /// as their peers take it, up to a minute. Returns how many messages were still waiting for the station after that.
    std::size_t Stop();

    /// The live settings. The threads follow a change by themselves within two seconds.
    s_settings& Settings() { return m_settings; }
    const s_settings& Settings() const { return m_settings; }
    /// Puts them in force too, if config.json could not be read.
    Status SaveSettings();
    /// Why config.json cannot be read; empty when all is well. Until the file is mended or new settings are saved, the
    /// receiver opens no port and calls nobody, so that the station reports it missing.
    const QString& SettingsFault() const { return m_settingsFault; }
    /// Why config.json cannot be read while a mended link key is awaited in it.
    const QString& LinkKeyFault() const { return m_linkKeyFault; }

    /// The received messages. The window pauses and filters them itself; that gives no signal.
    s_loader_items_store& Messages() { return m_messages; }
    const s_loader_items_store& Messages() const { return m_messages; }

    /// Whether the message is still held back because neither the station nor a relay is there to take it.
    bool IsPending(quint64 messageNumber) const;
    std::size_t PendingCount() const;

    /// The devices on TCP connections as of the last DevicesChanged, in the order of their identities.
    const std::vector<s_session_entry>& Devices() const { return m_devices; }

    s_receiver_status StatusSnapshot() const;

signals:
    /// Messages have come, gone or stopped being pending. At most once in 300 ms, and also while paused.
    void MessagesChanged();
    /// Every second.
    void DevicesChanged();
    /// Every 500 ms: time to paint the lamps.
    void StatusChanged();

private:
    void ReadSettings();
    void PublishSettings();
    void FollowLinkKey();
    bool IsShutOut() const;
    void RunHandOver();
    void RunEverySecond();

    s_settings m_settings;
    QString m_settingsFault;
    QDateTime m_linkKeyReadFrom; ///< The time of the file.
    QString m_linkKeyFault;
    s_loader_items_store m_messages;
    std::vector<s_session_entry> m_devices;

    // Each of these uses those above it.
    const std::unique_ptr<s_shared_state> m_shared;
    s_device_sessions m_sessions;
    const std::unique_ptr<ReceiverThreads> m_threads;
    const std::unique_ptr<HandOver> m_handOver;

    platform::Timer m_handOverTimer;
    platform::Timer m_settingsTimer;
    platform::Timer m_secondTimer;
};
