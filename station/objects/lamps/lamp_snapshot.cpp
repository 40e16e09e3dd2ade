#include "station/objects/lamps/lamp_snapshot.h"

#include "common/bytes/byte_io.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/json.h"
#include "station/core/rights/workstation_number.h"
#include "station/database/connection.h"
#include "station/objects/objects_list.h"

namespace {

using Entry = s_LampSnapshotEntry;

constexpr auto kFileName = "snap_shot.json";
constexpr auto kOldFileName = "snapshot.sso";
constexpr auto kBurningZonesKey = "burning";
constexpr int kOldHeaderSize = 5;
constexpr int kOldEntriesSize = ObjectNumbering::kSlots * 26;

constexpr std::pair<Entry::Flag, const char*> kFlagKeys[] = {
    {Entry::Armed, "f_IsZv"},         {Entry::TestLost, "f_TestA"},   {Entry::ProtectionLost, "f_ZrvA"},
    {Entry::Fire, "f_Fire1"},         {Entry::MainsDown, "f_220D"},   {Entry::BatteryDown, "f_AccD"},
    {Entry::TimeTableAlarm, "f_TTA"}, {Entry::EntryDelay, "f_Entry"}, {Entry::LossIsOld, "f_OldLoss"},
};

constexpr std::pair<Entry::Flag, LampFlag> kLampFlags[] = {
    {Entry::Fire, LampFlag::Fire},
    {Entry::MainsDown, LampFlag::MainsDown},
    {Entry::BatteryDown, LampFlag::BatteryDown},
};

struct Mask {
    const char* key;
    quint32 Entry::*saved;
    quint32 s_ObjLampState::*live;
};

/// In the order of the binary file.
constexpr Mask kMasks[] = {
    {"ma_BZM", &Entry::ma_BZM, &s_ObjLampState::ma_BZM}, {"ma_AZM", &Entry::ma_AZM, &s_ObjLampState::ma_AZM},
    {"ma_GZM", &Entry::ma_GZM, &s_ObjLampState::ma_GZM}, {"pm_g", &Entry::pm_g, &s_ObjLampState::pm_g},
    {"pm_a", &Entry::pm_a, &s_ObjLampState::pm_a},       {"pm_b", &Entry::pm_b, &s_ObjLampState::pm_b},
};

Json::Value EntryToJson(s_ObjAddr key, const Entry& entry)
{
    Json::Value json;
    json["n"] = int{key.NOMER};
    json["p"] = int{key.RAZDEL};
    for (const auto& [flag, name] : kFlagKeys) {
        if (entry.flags & flag)
            json[name] = 1;
    }
    for (const Mask& mask : kMasks) {
        if (entry.*mask.saved != 0)
            json[mask.key] = entry.*mask.saved;
    }
    for (std::size_t zone = 0; zone < entry.burningZones.size(); ++zone) {
        if (entry.burningZones[zone])
            json[kBurningZonesKey].append(Json::UInt(zone));
    }
    return json;
}

Entry EntryFromJson(const Json::Value& json)
{
    Entry entry;
    for (const auto& [flag, name] : kFlagKeys)
        entry.flags |= json[name].asUInt() != 0 ? flag : 0;
    for (const Mask& mask : kMasks)
        entry.*mask.saved = json[mask.key].asUInt();
    for (const Json::Value& zone : json[kBurningZonesKey])
        entry.burningZones.set(quint8(zone.asUInt()));
    return entry;
}

Result<LampSnapshot> ReadSnapshotFile()
{
    LampSnapshot snapshot;
    const QString path = platform::InstallationPath(kFileName);
    const auto text = platform::ReadFile(path);
    const auto root = text ? ReadJson(*text) : std::nullopt;
    if (!root || !root->isArray())
        return Failure{path};
    try {
        for (const Json::Value& element : *root) {
            const s_ObjAddr key{quint16(element["n"].asUInt()), quint8(element["p"].asUInt())};
            if (!key.IsNull())
                snapshot[key] = EntryFromJson(element);
        }
    } catch (const Json::Exception&) {
        return Failure{path};
    }
    return snapshot;
}

std::optional<LampSnapshot> TakeOldSnapshotFile(ObjectNumbering numbering)
{
    const QString path = platform::InstallationPath(kOldFileName);
    const auto bytes = platform::ReadFile(path);
    if (!bytes || bytes->size() < kOldHeaderSize + kOldEntriesSize)
        return std::nullopt;
    ByteReader reader(*bytes);
    if (reader.U8() == 0 || reader.U32() != kOldEntriesSize)
        return std::nullopt;

    LampSnapshot snapshot;
    for (int slot = 0; slot < ObjectNumbering::kSlots; ++slot) {
        Entry entry{reader.U16()};
        for (const Mask& mask : kMasks)
            entry.*mask.saved = reader.U32();
        if (entry != Entry{})
            snapshot[numbering.AddressOfSlot(slot)] = entry;
    }
    // Should the renaming fail, the JSON file takes over at the first save anyway.
    (void)platform::RenameOver(path, path + '-');
    return snapshot;
}

} // namespace

ObjectNumbering GetObjectNumberingLimits(Database& db)
{
    constexpr auto kLargestRecentNumber = "select max(NOMER) from (select first 3600 NOMER from MESS_LOG "
                                          "where NOMER > 0 and RAZDEL > 0 order by MESSAGE_ID desc)";
    try {
        return db.IsOpen() ? ObjectNumbering::ForLargestNumber(int(db.QueryInt(kLargestRecentNumber)))
                           : ObjectNumbering{};
    } catch (const DatabaseError&) {
        return {};
    }
}

s_LampSnapshotEntry LampSnapshotEntry_FromObject(const CObjectCondition& object, const s_ObjTimers& timers)
{
    Entry entry;
    entry.flags = (object.m_bIsArmed ? Entry::Armed : 0) | (object.m_bTimeTableAlarm ? Entry::TimeTableAlarm : 0) |
                  (timers.test.IsDue() ? Entry::TestLost : 0) |
                  (timers.protection.IsDue() ? Entry::ProtectionLost : 0) |
                  (object.Has(ObjectLiveFlag::DisarmDelay) ? Entry::EntryDelay : 0) |
                  (object.Has(ObjectLiveFlag::LossIsOld) ? Entry::LossIsOld : 0);
    for (const auto& [flag, lampFlag] : kLampFlags)
        entry.flags |= object.Has(lampFlag) ? flag : 0;
    for (const Mask& mask : kMasks)
        entry.*mask.saved = object.*mask.live;
    entry.burningZones = object.m_BurningZones;
    return entry;
}

void LampSnapshotEntry_ToObject(const s_LampSnapshotEntry& entry, CObjectCondition& object, s_ObjTimers& timers)
{
    object.m_bIsArmed = entry.flags & Entry::Armed;
    object.m_bTimeTableAlarm = entry.flags & Entry::TimeTableAlarm;
    object.Set(ObjectLiveFlag::DisarmDelay, entry.flags & Entry::EntryDelay);
    object.Set(ObjectLiveFlag::LossIsOld, entry.flags & Entry::LossIsOld);
    for (const auto& [flag, lampFlag] : kLampFlags)
        object.Set(lampFlag, entry.flags & flag);
    for (const Mask& mask : kMasks)
        object.*mask.live = entry.*mask.saved;
    object.m_BurningZones = entry.burningZones;
    timers.test.CheckDueOrForce(entry.flags & Entry::TestLost, false);
    timers.protection.CheckDueOrForce(entry.flags & Entry::ProtectionLost, false);
}

Status m_a_SnapShot_ToFile(CZV3ObjectsList& objects, const std::set<s_ObjAddr>& unreportedViolations)
{
    // A station that moves in brings the file before its database is restored.
    if (objects.m_a_ConditionsNP_size() == int(objects.m_a_ConditionsNP_contains(kControlPanelAddr)))
        return {};
    objects.ForEach([&](s_ObjAddr key, const CObjectCondition& object, const s_ObjTimers& timers) {
        Entry& entry = objects.m_a_SnapShot[key] = LampSnapshotEntry_FromObject(object, timers);
        // The next start would take it for reported.
        if (unreportedViolations.contains(key))
            entry.flags &= ~Entry::TimeTableAlarm;
    });
    // Those of objects that are still to come are kept too: the station may have been tried with an object of its own.
    Json::Value root(Json::arrayValue);
    for (const auto& [key, entry] : objects.m_a_SnapShot) {
        if (entry != Entry{})
            root.append(EntryToJson(key, entry));
    }
    const QString path = platform::InstallationPath(kFileName);
    const Status replaced = platform::ReplaceFile(path, WriteJson(root));
    // Or a power cut could bring the earlier file back.
    return replaced ? platform::FlushToDisk(path) : replaced;
}

Status m_a_SnapShot_FrFile(CZV3ObjectsList& objects, quint8 workstation, ObjectNumbering numbering)
{
    const auto snapshot = ReadSnapshotFile();
    objects.m_a_SnapShot = snapshot ? *snapshot : LampSnapshot();
    // A client gets the states from the server.
    if (!WsNum_IsServer(workstation))
        return {};
    const auto old = objects.m_a_SnapShot.empty() ? TakeOldSnapshotFile(numbering) : std::nullopt;
    if (old)
        objects.m_a_SnapShot = *old;
    // Where all objects are disarmed and well, the file of a station that moves in yields nothing either.
    return snapshot || old ? Status() : Failure{snapshot.Reason()};
}

void m_a_SnapShot_Recompile_lampStates(CZV3ObjectsList& objects, quint8 workstation, s_ObjAddr key)
{
    const auto entry = objects.m_a_SnapShot.find(key);
    CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key);
    if (WsNum_IsServer(workstation) && object && entry != objects.m_a_SnapShot.end())
        LampSnapshotEntry_ToObject(entry->second, *object, *objects.m_a_ObjTimers_GetRawPtr(key));
}
