#pragma once

#include "platform/result.h"

#include <algorithm>
#include <array>
#include <functional>

class OperatorInterface;
class Progress;
class StationState;

/// The boxes of the warning that comes before a structure update.
struct UpgradeConsent {
    std::array<bool, 3> confirmations{};
    /// Leave out the slow rebuild of the file.
    bool m_bSkipOptimization = false;

    /// The warning accepts OK only then.
    bool IsGiven() const { return std::ranges::all_of(confirmations, std::identity()); }
};

/// Shows the warning and returns its boxes, all clear when it was cancelled.
using AskUpgradeConsent = std::function<UpgradeConsent()>;

/// True on the server when the version mark is anything but this program's, or cannot be read.
bool DB_NeedsStructureUpdate(StationState& state);

enum class Rebuild { Run, Skip };

/// Rebuilds the server's database file through a backup and a restore, which is also the "optimise" command, and copies
/// it to "<file>_old", unless that is the original of an upgrade which has not succeeded yet.
/// Messages are held meanwhile, as the connection is closed and the event loop runs.
/// After a failure the data are intact, and the connection is open again or counts as lost.
Status DB_SafetyCopyBeforeUpgrade(StationState& state, OperatorInterface& ui, Rebuild rebuild = Rebuild::Run);

/// Brings the server's open database up to date; call it at every start. False, with the reason already shown, when the
/// station must not work with this database.
bool DB_UpdateStructure_Driver(StationState& state, OperatorInterface& ui, const AskUpgradeConsent& askConsent,
                               Progress* progress = nullptr);
