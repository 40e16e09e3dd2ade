#pragma once

#include "common/bytes/byte_queue.h"

#include <QString>

#include <atomic>
#include <limits>
#include <thread>

struct s_comport_shared;

constexpr auto kLibUsbName = "libusb-0.1.so.4";

/// Bytes for the panel in the raw flavour, and which of the traffic holds passwords and must not be logged.
struct RawRequest {
    QByteArray bytes;
    int shownBytes = std::numeric_limits<int>::max(); ///< The rest of the request is masked.
    int hiddenAnswerBytes = 0;                        ///< So many of the bytes read next are masked.
};

/// The worker of the two USB kinds of the control-panel port. With `e_comport_libusbwin32_` it speaks the line code
/// and fills `messages`; with `e_comport_PKP_libusb` it is a plain pipe between `rawOutput` and `rawInput`.
/// Without the USB library it never finds a panel.
class CPKPUsbPort {
public:
    explicit CPKPUsbPort(s_comport_shared& shared, QString libraryName = kLibUsbName);
    ~CPKPUsbPort() { Stop(); }

    void Start();
    void SetQuit();
    void Stop();
    bool IsQuitting() const { return m_quit; }

    /// Writes to the traffic log, 16 bytes a line. Only the bytes `shownFrom` <= i < `shownTo` appear as they are.
    void HexDumpLine(const QString& prefix, const QByteArray& bytes, int shownFrom = 0,
                     int shownTo = std::numeric_limits<int>::max());
    void LogTraffic(const QString& text);
    /// Writes to both logs.
    void LogText(const QString& text);

    /// The accepted messages, CRC included. The oldest gives way.
    s_LockedQueue<QByteArray> messages{1024};
    /// Has the line-code flavour reset the panel and open it anew. Without a panel the request is dropped.
    std::atomic<bool> resetRequest = false;
    s_LockedQueue<RawRequest> rawOutput{1024};
    s_lockedbytequeue rawInput{2 * 1024 * 1024}; ///< Holds the largest map with its trailer.
    std::atomic<bool> rawDeviceOpen = false;
    s_LockedQueue<QString> trafficLog{100000};
    s_LockedQueue<QString> eventLog{1000};

private:
    void WorkerLoop();

    s_comport_shared& m_shared;
    const QString m_libraryName;
    std::atomic<bool> m_quit = false;
    std::thread m_thread;
};
