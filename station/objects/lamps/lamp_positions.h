#pragma once

#include "common/obj_addr.h"
#include "platform/result.h"
#include "station/core/time_key.h"
#include "station/objects/lamps/lamp_snapshot.h"

#include <map>
#include <optional>
#include <set>

class Database;
class ReferenceData;
class StationState;

// Every workstation keeps its own slot on the lamp panel for each object, shown there or not: WS_LAM_POS in the
// database, `LAMPOS` in memory. The operations change both; the caller repaints, and tells the operator of a failure.
// The slot of an object that is not shown counts as free: that object makes way.

using LampPositions = std::map<s_ObjAddr, quint16>;

/// The first free slot from `start`, going on from 0 after the last; nothing when all are taken.
std::optional<quint16> CNewLampDialog_GetFstEmptyLampPosFromX__notfast(const ReferenceData& data, quint8 workstation,
                                                                       quint16 start);

/// Moves a lamp to `target` or to the first free slot after it; without `save` only in memory.
Status m_a_LampPoses_SetObjectPos(ReferenceData& data, StationState& state, s_ObjAddr address, quint16 target,
                                  bool save = true);
/// Exchanges the lamps of two slots, one of which may be empty.
Status LampsMenu_ExchangeLampsPoses(ReferenceData& data, StationState& state, quint16 first, quint16 second);
/// Gives this workstation's objects the slots 0, 1, 2... by number and partition.
Status CNewLampDialog_SortLampPosesAscending(ReferenceData& data, StationState& state);
/// Takes over the server's arrangement. Does nothing on the server.
Status LampsMenu_AskLampsPositionsFromServer(ReferenceData& data, StationState& state);

/// What one reload has read.
struct ReloadedLamps {
    LampPositions positions;
    std::set<s_ObjAddr> deletedPositions;
    std::set<s_ObjAddr> renumberedObjects; ///< New addresses, whose slots so far are only in memory.
    bool anyObjectDeleted = false;
};

/// Applies it, and gives every object that is left without a slot the first free one. Such an object has its lamp
/// even when the slot cannot be stored.
Status m_a_LampPoses_SetNewDataLoadedFromDB_correctPoses(ReferenceData& data, StationState& state,
                                                         const ReloadedLamps& loaded);

/// Stores one position. Another object's row on that slot is removed with `replace`; without it nothing changes and
/// the result is false. Throws DatabaseError.
bool CNewLampDialog_SaveObjectLAMPOS_to_base__notrans_THROWS(Database& db, TimeKey changeTime, s_ObjAddr address,
                                                             quint8 workstation, quint16 position, bool replace);
/// Stores them all or none, replacing what stood on their slots.
Status SaveLampPositionsInTransaction(Database& db, quint8 workstation, const LampPositions& positions,
                                      TimeKey changeTime = GetUtcNowTimeKey());

/// The positions that the oldest versions kept in lampposes.sso; none when the file is missing or damaged.
LampPositions m_a_LampPoses_FrFileOld(ObjectNumbering numbering);
