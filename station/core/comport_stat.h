#pragma once

#include <QString>

#include <chrono>
#include <cstdint>

/// What passed through a control-panel port. The port collects one such block per read and adds it to its statistics.
struct s_comport_counters {
    std::uint64_t bytesReceived = 0;
    std::uint64_t bytesSent = 0;
    std::uint64_t flags = 0;
    std::uint64_t unformatted = 0; ///< Bytes that belonged to no frame.
    std::uint64_t framesAccepted = 0;
    std::uint64_t framesRefused = 0;
    std::uint64_t badCrc1 = 0; ///< Frames refused for their tetrad sum.
    std::uint64_t badCrc2 = 0; ///< Frames refused for their CRC-16.

    // Kept by the USB port, once a second. They are not sums, so `Add` leaves them alone.
    std::uint64_t bytesPerSecond = 0;
    std::uint64_t maxBytesPerSecond = 0;
    std::uint64_t bytesAtLastSecond = 0;

    void Add(const s_comport_counters& batch);
    QString Text() const;
    QString ShortText() const;

    bool operator==(const s_comport_counters&) const = default;
};

/// Messages per second.
struct s_rate_meter {
    std::uint32_t count = 0; ///< Messages since the last update.
    std::uint8_t phase = 0;  ///< 0..7; moves the dot that shows the operator that the port's thread is alive.
    float rate = 0;
    float maxRate = 0;

    /// Closes a measuring period that lasted `elapsed`.
    void Update(std::chrono::milliseconds elapsed);
    float Rate() const { return rate; }

    bool operator==(const s_rate_meter&) const = default;
};

/// The traffic statistics of one control-panel port.
struct s_comport_stat {
    s_rate_meter messages;
    s_comport_counters counters;

    void AddBatch(const s_comport_counters& batch);
    QString RateText() const;
    QString ByteRateText() const;

    bool operator==(const s_comport_stat&) const = default;
};
