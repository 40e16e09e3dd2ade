#pragma once

#include <QThread>

#include <atomic>
#include <chrono>

/// Devices that report numbered alarms over UDP, from 0 up, while the test does other things. Like real ones they
/// repeat a packet until it is acknowledged. No two alarms are alike, so none is taken for a repeat.
class AlarmStream : private QThread {
public:
    /// The alarms come from objects 1 to kObjects.
    static constexpr int kObjects = 100;
    static constexpr int kMostAlarms = kObjects * 256;
    static int NumberOf(int object, int zone) { return (zone - 1) * kObjects + object - 1; }

    explicit AlarmStream(quint16 port);
    ~AlarmStream() override;

    /// How long a packet waits for its answer before it is repeated; a second unless set.
    void SetPatience(std::chrono::milliseconds patience) { m_patience = patience; }

    /// Sends that many more as fast as they are taken. True once all are acknowledged.
    [[nodiscard]] bool Send(int count);
    /// Sends up to 500 a second until `Pause`.
    void Flow();
    /// True once nothing awaits its acknowledgement.
    [[nodiscard]] bool Pause();

    /// All alarms below this number have been acknowledged.
    int Acknowledged() const { return m_acknowledged; }

private:
    void run() override;
    bool Report(int first, int end);
    bool AwaitAcknowledgements() const;

    const quint16 m_port;
    std::atomic<std::chrono::milliseconds> m_patience{std::chrono::seconds(1)};
    std::atomic<bool> m_flowing = false;
    std::atomic<bool> m_reporting = false;
    std::atomic<int> m_wanted = 0;
    std::atomic<int> m_acknowledged = 0;
};
