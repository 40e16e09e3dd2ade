#include "station/objects/lamps/lamp_sync.h"

#include "common/bytes/byte_io.h"
#include "station/core/codec/lz.h"
#include "station/core/rights/workstation_number.h"
#include "station/objects/objects_list.h"
#include "station/objects/reference/object_groups.h"

namespace {

constexpr int kMaxListSize = 16 << 20;

enum StateBit : quint16 {
    kTestDue = 0x001,
    kTestEnabled = 0x002,
    kProtectionDue = 0x004,
    kProtectionEnabled = 0x008,
    kDisarmDelayDue = 0x010,
    kMaintenance = 0x020,
    kArmed = 0x040,
    kDebtor = 0x080,
    kIgnored = 0x100,
    kTimeTableAlarm = 0x200,
};

/// In the order of the item, which carries the low 16 bits of each.
constexpr quint32 s_ObjLampState::*kMasks[] = {&s_ObjLampState::ma_BZM, &s_ObjLampState::ma_AZM,
                                               &s_ObjLampState::ma_GZM, &s_ObjLampState::pm_b,
                                               &s_ObjLampState::pm_a,   &s_ObjLampState::pm_g};

quint16 StateWord(const CObjectCondition& object, const s_ObjTimers& timers)
{
    const std::pair<StateBit, bool> bits[] = {
        {kTestDue, timers.test.IsDue()},
        {kTestEnabled, timers.test.IsEnabled()},
        {kProtectionDue, timers.protection.IsDue()},
        {kProtectionEnabled, timers.protection.IsEnabled()},
        {kDisarmDelayDue, object.Has(ObjectLiveFlag::DisarmDelay) && timers.access.IsDue()},
        {kMaintenance, timers.reglament.IsEnabled()},
        {kArmed, object.m_bIsArmed},
        {kDebtor, object.Has(ObjectOption::Debtor)},
        {kIgnored, object.bObjectIsIgnored},
        {kTimeTableAlarm, object.m_bTimeTableAlarm},
    };
    quint16 word = 0;
    for (const auto& [bit, set] : bits)
        word |= set ? bit : 0;
    return word;
}

/// The bit tells only of a delay that has run out. One that still runs is the client's own, begun by the same message
/// as the server's, and is left alone unless the client has missed an arming or a disarming.
void ApplyDisarmDelay(quint16 word, CObjectCondition& object, s_IntervalAccess& access)
{
    const bool isOver = word & kDisarmDelayDue;
    if (isOver || access.IsDue() || object.m_bIsArmed != bool(word & kArmed))
        object.Set(ObjectLiveFlag::DisarmDelay, isOver);
    access.CheckDueOrForce(isOver, true);
}

void ApplyStateWord(quint16 word, CObjectCondition& object, s_ObjTimers& timers)
{
    timers.test.SetEnabled(word & kTestEnabled);
    timers.test.CheckDueOrForce(word & kTestDue, true);
    timers.protection.SetEnabled(word & kProtectionEnabled);
    timers.protection.CheckDueOrForce(word & kProtectionDue, true);
    ApplyDisarmDelay(word, object, timers.access);
    timers.reglament.SetEnabled(word & kMaintenance);
    object.m_bIsArmed = word & kArmed;
    object.Set(ObjectOption::Debtor, word & kDebtor);
    object.bObjectIsIgnored = word & kIgnored;
    object.m_bTimeTableAlarm = word & kTimeTableAlarm;
}

void WriteItem(ByteWriter& list, s_ObjAddr key, const CObjectCondition& object, const s_ObjTimers& timers)
{
    list.U16(key.NOMER).U8(key.RAZDEL).U16(StateWord(object, timers));
    for (const auto mask : kMasks)
        list.U16(quint16(object.*mask));
    list.U8(quint8(object.m_LampFlags & ~LampFlags(LampFlag::NotAcknowledged)));
}

void SetLampFlags(CObjectCondition& object, LampFlags received)
{
    received.setFlag(LampFlag::NotAcknowledged, object.Has(LampFlag::NotAcknowledged));
    object.m_LampFlags = received;
}

void ApplyItem(ByteReader item, CZV3ObjectsList& objects, const std::set<s_ObjAddr>& newerHere)
{
    const s_ObjAddr key{item.U16(), item.U8()};
    CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key);
    if (!object || newerHere.contains(key))
        return;
    ApplyStateWord(item.U16(), *object, *objects.m_a_ObjTimers_GetRawPtr(key));
    for (const auto mask : kMasks)
        object->*mask = item.U16();
    SetLampFlags(*object, LampFlag(item.U8()));
}

void ClearItem(CObjectCondition& object, s_ObjTimers& timers)
{
    ApplyStateWord(object.bObjectIsIgnored ? kIgnored : 0, object, timers);
    RestartInterval(timers.test);
    RestartInterval(timers.protection);
    RestartInterval(timers.access);
    object.Set(ObjectLiveFlag::DisarmDelay, false);
    for (const auto mask : kMasks)
        object.*mask = 0;
    SetLampFlags(object, {});
}

} // namespace

QByteArray m_a_ConditionsNP_lampsyncro_bin_MakeObjectsList(const CZV3ObjectsList& objects,
                                                           const s_ObjGroupsTable& groups, quint8 client)
{
    if (!WsNum_IsClient(client))
        return {};
    ByteWriter list;
    objects.ForEach([&](s_ObjAddr key, const CObjectCondition& object, const s_ObjTimers& timers) {
        if (!groups.ObjGroups_IsSilenced(object.WORKSTATION))
            WriteItem(list, key, object, timers);
    });
    return list.Data();
}

std::optional<LampSyncFingerprint> m_a_ConditionsNP_lampsyncro_bin_Make_CRC_list(const CZV3ObjectsList& objects,
                                                                                 const s_ObjGroupsTable& groups,
                                                                                 quint8 client)
{
    if (!WsNum_IsClient(client))
        return std::nullopt;
    const QByteArray list = m_a_ConditionsNP_lampsyncro_bin_MakeObjectsList(objects, groups, client);
    auto fingerprint = LampSyncFingerprint::Compute(list);
    fingerprint.count = list.size() / kLampSyncItemSize;
    return fingerprint;
}

bool m_a_ConditionsNP_lampsyncro_bin_ParseObjectsListAndSetToLamps(CZV3ObjectsList& objects, quint8 workstation,
                                                                   const QByteArray& list,
                                                                   const std::set<s_ObjAddr>& newerHere)
{
    if (WsNum_IsServer(workstation) || list.size() % kLampSyncItemSize != 0)
        return false;
    for (int position = 0; position < list.size(); position += kLampSyncItemSize)
        ApplyItem(ByteReader(list, position), objects, newerHere);
    return true;
}

bool ApplyPackedLampStates(CZV3ObjectsList& objects, quint8 workstation, const QByteArray& packed,
                           const std::set<s_ObjAddr>& newerHere)
{
    const auto list = ARCH::LZ::DecompressVector(packed, kMaxListSize);
    return list &&
           m_a_ConditionsNP_lampsyncro_bin_ParseObjectsListAndSetToLamps(objects, workstation, *list, newerHere);
}

void m_a_ConditionsNP_lampsyncro_ClearLampVisualForDebug(CZV3ObjectsList& objects, quint8 workstation, s_ObjAddr key)
{
    CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key);
    if (object && WsNum_IsClient(workstation))
        ClearItem(*object, *objects.m_a_ObjTimers_GetRawPtr(key));
}

void m_a_ConditionsNP_lampsyncro_ClearLampVisualForDebug__for_all(CZV3ObjectsList& objects, quint8 workstation)
{
    if (!WsNum_IsClient(workstation))
        return;
    objects.ForEach([](s_ObjAddr, CObjectCondition& object, s_ObjTimers& timers) { ClearItem(object, timers); });
}
