#pragma once

#include "common/bytes/byte_queue.h"
#include "common/threads/mutexed.h"
#include "platform/serial_ports.h"
#include "platform/time/wakeup.h"
#include "station/core/comport_stat.h"
#include "station/devices/change_notifier.h"

#include <atomic>

/// How the control panel is connected. The settings hold the enumerator's name.
enum e_comport {
    e_comport_none,
    e_comport_com_,         ///< A serial line or Ethernet.
    e_comport_usb_,         ///< Served by no worker.
    e_comport_libusbwin32_, ///< The line code over USB.
    e_comport_PKP_libusb,   ///< USB as a plain pipe, for programming the panel.
};

QString PortKindText(e_comport kind);
/// An unknown text is `e_comport_none`.
e_comport PortKindFromText(const QString& text);

struct PanelPortSettings {
    e_comport kind = e_comport_none;
    QString name = {};  ///< A serial port, or "интернет" and the TCP port to listen on.
    QString speed = {}; ///< Baud, as decimal text.

    bool operator==(const PanelPortSettings&) const = default;
};

/// Where the workers of the control-panel port meet the running station. Every member is safe on any thread.
struct s_comport_shared {
    static constexpr std::size_t kOutputBytes = 1024;
    static constexpr std::size_t kRingMessages = 59999;

    /// Takes effect at once. The same settings again do nothing.
    void Configure(const PanelPortSettings& settings);
    PanelPortSettings Settings() const { return m_settings.Get(); }
    e_comport Kind() const { return Settings().kind; }

    /// Has the port closed and opened again.
    void RequestReopen();
    /// Has an empty frame sent, which a living panel answers.
    void RequestProbe();
    /// Frames a packet and queues it for the panel.
    void SendPacket(const QByteArray& packet);
    /// A message has come, by whatever route. That says nothing of the panel.
    void NoteActivity() { ticksSinceActivity = 0; }
    /// The panel has sent a frame. An empty one shows that it is there, but does not end a time without messages.
    void NoteFrame(const QByteArray& message);
    /// The panel has sent these bytes. Its confirmation of a frame of ours, such as the probe, shows that it is there.
    void NoteBytes(const QByteArray& bytes);

    /// The statistics of the kind in use.
    s_comport_stat Statistics() const;
    /// For the settings page: the name, speed and state of a serial port, or the counters of the USB line.
    QString PortStatusShort() const;
    /// The kind and all of its statistics.
    QString PortStatusLong() const;

    /// The accepted messages of the serial and Ethernet lines, CRC included. A full ring refuses the newest.
    VyxLib::CSTLTypesRING<QByteArray> messages{kRingMessages};
    s_lockedbytequeue output{kOutputBytes};
    std::atomic<bool> openResult = false;
    /// What is sent now goes out to a panel. Over TCP, unlike `openResult`, only while one is connected.
    std::atomic<bool> reachesPanel = false;

    // The supervision of the line counts these once a second; the workers only call the functions above.
    std::atomic<bool> activity = true;       ///< Of the panel.
    std::atomic<int> silentTicks = 0;        ///< Since then.
    std::atomic<int> ticksSinceActivity = 0; ///< Since the last message by any route.

    /// The serial ports to offer the operator.
    std::function<QStringList()> listPorts = platform::ListSerialPorts;

    // The workers' side. Whichever of them serves the kind clears the requests.
    std::atomic<bool> reopenRequest = false;
    std::atomic<bool> probeRequest = false;
    s_MutexedValue<s_comport_stat> serialStatistics;
    s_MutexedValue<s_comport_stat> usbStatistics;
    ChangeNotifier serialChanges;
    platform::Wakeup usbWakeup;

private:
    void WakeWorkers();

    s_MutexedValue<PanelPortSettings> m_settings;
};
