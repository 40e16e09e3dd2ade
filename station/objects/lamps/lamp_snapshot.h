#pragma once

#include "common/obj_addr.h"
#include "platform/result.h"

#include <bitset>
#include <map>
#include <set>

class CObjectCondition;
class CZV3ObjectsList;
class Database;
struct s_ObjTimers;

// The server keeps the lamps in snap_shot.json, so that a restart shows them as they were.

struct s_LampSnapshotEntry {
    enum Flag : quint16 {
        Armed = 0x01,
        TestLost = 0x02,
        ProtectionLost = 0x04,
        Fire = 0x08,
        MainsDown = 0x10,
        BatteryDown = 0x20,
        TimeTableAlarm = 0x40,
        EntryDelay = 0x80, ///< Whoever has come in must still disarm, or nobody would hear of him.
        LossIsOld = 0x100, ///< Since the object was connected again, nobody has heard of its loss.
    };

    quint16 flags = 0;
    quint32 ma_BZM = 0;
    quint32 ma_AZM = 0;
    quint32 ma_GZM = 0;
    quint32 pm_g = 0;
    quint32 pm_a = 0;
    quint32 pm_b = 0;
    std::bitset<256> burningZones = {}; ///< The service must not hear of the end of a fire too early.

    bool operator==(const s_LampSnapshotEntry&) const = default;
};
using LampSnapshot = std::map<s_ObjAddr, s_LampSnapshotEntry>;

/// The older binary files hold one slot for every address of the station's numbering.
struct ObjectNumbering {
    static constexpr int kSlots = 64000;

    int partitions = 16; ///< 4000 numbers with 16 partitions, or 16000 with 4.

    static ObjectNumbering ForLargestNumber(int number) { return {number > 4000 ? 4 : 16}; }
    s_ObjAddr AddressOfSlot(int slot) const { return {quint16(slot / partitions + 1), quint8(slot % partitions + 1)}; }
};

/// Judged by the object numbers of the latest journal rows; 4000 by 16 when the database does not answer.
ObjectNumbering GetObjectNumberingLimits(Database& db);

s_LampSnapshotEntry LampSnapshotEntry_FromObject(const CObjectCondition& object, const s_ObjTimers& timers);
void LampSnapshotEntry_ToObject(const s_LampSnapshotEntry& entry, CObjectCondition& object, s_ObjTimers& timers);

/// Takes the state of all objects and replaces the file, unless there is no object but the control panel. Objects in
/// `unreportedViolations` are saved as keeping their schedule, so that the next start reports them.
Status m_a_SnapShot_ToFile(CZV3ObjectsList& objects, const std::set<s_ObjAddr>& unreportedViolations = {});
/// Reads the file into `m_a_SnapShot`. When it yields nothing the server reads the older snapshot.sso, once.
/// On the server it fails, with the file's path, when that leaves a damaged or missing file without a substitute.
Status m_a_SnapShot_FrFile(CZV3ObjectsList& objects, quint8 workstation, ObjectNumbering numbering);

/// On the server, gives an object the state of its entry. Only for the first load: later the entries are stale.
void m_a_SnapShot_Recompile_lampStates(CZV3ObjectsList& objects, quint8 workstation, s_ObjAddr key);
