#pragma once

#include <QString>

#include <chrono>
#include <optional>

/// The numbers are those that the server publishes for its clients.
enum class IndicatorState : qint32 {
    Fault = 0,   ///< Red.
    Working = 1, ///< Green.
    NotSet = 2,  ///< Not drawn.
    Busy = 3,    ///< Dark yellow; of the modem only.
};

/// What the status bar, the clock and the two gauges show.
struct Indicators {
    IndicatorState receiver = IndicatorState::NotSet;
    IndicatorState cabinet = IndicatorState::NotSet; ///< Never a fault: a cabinet that is away is not drawn.
    IndicatorState modem = IndicatorState::NotSet;
    IndicatorState fireMonitoring = IndicatorState::NotSet;

    std::optional<QString> serverPort = {};         ///< While the station server runs.
    IndicatorState client = IndicatorState::NotSet; ///< A fault while a client has no server.
    std::chrono::milliseconds clockDifference{0};   ///< Of a client, from its server.

    int messageRate = 0;    ///< Of the control panel, per second.
    int journalRows = 0;    ///< In memory.
    int journalSavedAt = 0; ///< The row count at which the journal is saved.

    bool operator==(const Indicators&) const = default;
};
