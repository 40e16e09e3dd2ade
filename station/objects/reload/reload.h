#pragma once

#include "station/objects/lamps/lamp_sync.h"

#include <chrono>
#include <optional>

class OperatorInterface;
class Progress;
class ReferenceData;
class StationState;

/// Reads what has changed in the tables that `data.m_db_changes_list` marks, or everything when it asks for a full
/// reload. `state.m_bDataLoaded` is clear while it runs, and afterwards only if nothing has been loaded yet.
///
/// False when the database is closed or a step failed; the marks then stay, so that the next call reads the same rows
/// again. A call from inside a running reload (`progress` runs the event loop) is false and does nothing.
bool ReloadAllNewActualDataFromDBase__func_is_not_trd_safe(ReferenceData& data, StationState& state,
                                                           OperatorInterface& ui, Progress* progress = nullptr);

/// The first load after connecting. The server's lamps get the state of the snapshot, so read that first.
bool LoadAllReferenceData(ReferenceData& data, StationState& state, OperatorInterface& ui,
                          Progress* progress = nullptr);

/// Polls the tables and reloads those that have changed. True also when none has.
bool PollAndReloadTables(ReferenceData& data, StationState& state, OperatorInterface& ui, Progress* progress = nullptr);

/// The digest of its lamps that a client sends to the server; nothing unless this is a working client with its data.
std::optional<LampSyncFingerprint> BaseDigestForServer(const ReferenceData& data, const StationState& state);
/// About 20 s, spread at random so that the clients do not all report at once.
std::chrono::milliseconds NextBaseDigestPeriod();
