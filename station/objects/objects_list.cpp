#include "station/objects/objects_list.h"

#include <QScopeGuard>

#include <algorithm>

namespace {

constexpr std::size_t kLookAhead = 8;

/// The addresses that the object's JOINED_OBJECTZ names. Joined objects are always of partition 1.
std::vector<s_ObjAddr> ListedChildren(const CObjectCondition& parent)
{
    std::vector<s_ObjAddr> children;
    for (const quint32 number : ParseJoinedObjects(parent.JOINED_OBJECTZ)) {
        if (s_ObjAddr::IsValidObjectNumber(number))
            children.push_back({quint16(number), 1});
    }
    return children;
}

} // namespace

CZV3ObjectsList::Entry* CZV3ObjectsList::Find(s_ObjAddr key) const
{
    if (!key.IsValid() || m_a_ConditionsNP[key.RAZDEL].empty())
        return nullptr;
    return m_a_ConditionsNP[key.RAZDEL][key.NOMER].get();
}

std::shared_ptr<CObjectCondition> CZV3ObjectsList::m_a_ConditionsNP_GetShrPtr(s_ObjAddr key)
{
    Entry* entry = Find(key);
    if (!entry)
        return nullptr;
    return {m_a_ConditionsNP[key.RAZDEL][key.NOMER], &entry->object};
}

std::optional<s_ObjAddr> CZV3ObjectsList::FindObjectAddress(s_ObjAddr after, bool wantRegistered) const
{
    for (int partition = std::max<int>(after.RAZDEL, 1); partition <= s_ObjAddr::kMaxPartition; ++partition) {
        const int first = partition == after.RAZDEL ? after.NOMER + 1 : 1;
        for (int number = first; number <= s_ObjAddr::kMaxObjectNumber; ++number) {
            const s_ObjAddr key{quint16(number), quint8(partition)};
            if (m_a_ConditionsNP_contains(key) == wantRegistered)
                return key;
        }
    }
    return std::nullopt;
}

CObjectCondition* CZV3ObjectsList::m_a_ConditionsNP_GetRawPtr(s_ObjAddr key)
{
    Entry* entry = Find(key);
    return entry ? &entry->object : nullptr;
}

const CObjectCondition* CZV3ObjectsList::m_a_ConditionsNP_GetRawPtr(s_ObjAddr key) const
{
    return const_cast<CZV3ObjectsList*>(this)->m_a_ConditionsNP_GetRawPtr(key);
}

s_ObjTimers* CZV3ObjectsList::m_a_ObjTimers_GetRawPtr(s_ObjAddr key)
{
    Entry* entry = Find(key);
    return entry ? &entry->timers : nullptr;
}

const s_ObjTimers* CZV3ObjectsList::m_a_ObjTimers_GetRawPtr(s_ObjAddr key) const
{
    return const_cast<CZV3ObjectsList*>(this)->m_a_ObjTimers_GetRawPtr(key);
}

bool CZV3ObjectsList::m_a_ObjTimers_GetIsReglamentNow(s_ObjAddr key) const
{
    const Entry* entry = Find(key);
    return entry && entry->timers.reglament.IsRunning();
}

/// A walk is mostly waiting for memory: thousands of large records, of which it reads these few places.
void CZV3ObjectsList::Prefetch(const Entry& entry)
{
    const s_ObjTimers& timers = entry.timers;
    for (const void* place :
         std::initializer_list<const void*>{&entry.object.bObjectIsIgnored, &entry.object.m_bIsArmed, &timers.test,
                                            &timers.protection, &timers.access, &timers.reglament, &timers + 1})
        __builtin_prefetch(place);
}

void CZV3ObjectsList::VisitEntries(const Visitor& visit) const
{
    ++m_walks;
    const auto leave = qScopeGuard([this] {
        if (--m_walks == 0)
            m_droppedDuringWalk.clear();
    });
    for (quint8 partition = 1; partition <= s_ObjAddr::kMaxPartition; ++partition) {
        const auto& entries = m_a_ConditionsNP[partition];
        for (size_t number = 1; number < entries.size(); ++number) {
            if (number + kLookAhead < entries.size() && entries[number + kLookAhead])
                Prefetch(*entries[number + kLookAhead]);
            if (Entry* entry = entries[number].get())
                visit({static_cast<quint16>(number), partition}, entry->object, entry->timers);
        }
    }
}

void CZV3ObjectsList::ForEach(const Visitor& visit)
{
    VisitEntries(visit);
}

void CZV3ObjectsList::ForEach(const ConstVisitor& visit) const
{
    VisitEntries(visit);
}

std::vector<s_ObjAddr> CZV3ObjectsList::m_a_ConditionsNP_GetSortedNPs_notfast() const
{
    std::vector<s_ObjAddr> keys;
    ForEach([&](s_ObjAddr key, const CObjectCondition&, const s_ObjTimers&) { keys.push_back(key); });
    std::ranges::sort(keys);
    return keys;
}

std::set<qint16> CZV3ObjectsList::ObjectTypesInUse() const
{
    std::set<qint16> types;
    ForEach([&](s_ObjAddr, const CObjectCondition& object, const s_ObjTimers&) { types.insert(object.OBJECT_TYPE); });
    return types;
}

CObjectCondition* CZV3ObjectsList::m_a_ConditionsNP_EnsureObjectToBeInArrays(s_ObjAddr key, bool deleteFirst)
{
    if (deleteFirst)
        m_a_ConditionsNP_deleteObjectAndLamp(key, true);
    if (!key.IsValid())
        return nullptr;
    m_a_ConditionsNP[key.RAZDEL].resize(s_ObjAddr::kMaxObjectNumber + 1);
    std::shared_ptr<Entry>& entry = m_a_ConditionsNP[key.RAZDEL][key.NOMER];
    if (!entry) {
        entry = std::make_shared<Entry>();
        ++m_count;
    }
    return &entry->object;
}

void CZV3ObjectsList::m_a_ConditionsNP_deleteObjectAndLamp(s_ObjAddr key, bool alsoSnapshot)
{
    if (alsoSnapshot)
        m_a_SnapShot.erase(key);
    if (Remove(key))
        emit ObjectMoved(key, {});
}

bool CZV3ObjectsList::Remove(s_ObjAddr key)
{
    Entry* entry = Find(key);
    if (!entry)
        return false;
    if (Entry* parent = Find(entry->object.m_ParentObject))
        parent->object.m_JoinedChildren.erase(key);
    UnlinkChildren(key, entry->object);
    Drop(std::move(m_a_ConditionsNP[key.RAZDEL][key.NOMER]));
    --m_count;
    return true;
}

/// A visitor may delete the object that it holds. Counting a reference for each visit would make idling a tenth dearer.
void CZV3ObjectsList::Drop(std::shared_ptr<Entry> entry)
{
    if (entry && m_walks > 0)
        m_droppedDuringWalk.push_back(std::move(entry));
}

void CZV3ObjectsList::m_a_ConditionsNP_clear_objects_and_lamps_too()
{
    for (auto& entries : std::exchange(m_a_ConditionsNP, {})) {
        for (auto& entry : entries)
            Drop(std::move(entry));
    }
    m_count = 0;
}

bool CZV3ObjectsList::Renumber(s_ObjAddr from, s_ObjAddr to)
{
    const Entry* source = Find(from);
    Entry* target = Find(to);
    if (!source || !target || source == target)
        return false;
    target->object.Live() = source->object.Live();
    if (source->object.Has(ObjectLiveFlag::HasReceivedCoordinates)) {
        target->object.CRD_LAT = source->object.CRD_LAT;
        target->object.CRD_LON = source->object.CRD_LON;
    }
    target->object.m_ParentObject = {};
    target->object.m_JoinedChildren.clear();
    const ObjectIntervals configured = target->timers.Intervals();
    target->timers = source->timers;
    target->timers.SetIntervals(configured, true);
    m_a_SnapShot.erase(from);
    Remove(from);

    // A reload does not see the deletion of an object whose address has been taken again since.
    emit ObjectMoved(to, {});
    emit ObjectMoved(from, to);
    return true;
}

bool CZV3ObjectsList::m_a_ConditionsNP_OLDNET_MsrvTSR_SetCoord(s_ObjAddr key, float latitude, float longitude)
{
    Entry* entry = Find(key);
    if (!entry)
        return false;
    entry->object.CRD_LAT = latitude;
    entry->object.CRD_LON = longitude;
    entry->object.Set(ObjectLiveFlag::HasReceivedCoordinates);
    return true;
}

void CZV3ObjectsList::m_a_LampsNP_SetIsNotQuited(s_ObjAddr key, bool notAcknowledged)
{
    if (Entry* entry = Find(key))
        entry->object.Set(LampFlag::NotAcknowledged, notAcknowledged);
}

void CZV3ObjectsList::CorrectRedOfNonquitedLampsByFlagOfDeletedRecords(
    const std::set<s_ObjAddr>& withUnacknowledgedMessages)
{
    ForEach([&](s_ObjAddr key, CObjectCondition& object, s_ObjTimers&) {
        object.Set(LampFlag::NotAcknowledged, withUnacknowledgedMessages.contains(key));
    });
}

void CZV3ObjectsList::ResolveJoinedObjects()
{
    // A child stays with the parent it has for as long as that one lists it, whoever else asks for it.
    ForEach([this](s_ObjAddr key, CObjectCondition& object, s_ObjTimers&) {
        object.m_JoinedChildren.clear();
        const Entry* parent = Find(object.m_ParentObject);
        if (!parent || !object.JOINED_OBJECTZ.isEmpty() || std::ranges::count(ListedChildren(parent->object), key) == 0)
            object.m_ParentObject = {};
    });
    ForEach([this](s_ObjAddr key, CObjectCondition& object, s_ObjTimers&) {
        if (!object.JOINED_OBJECTZ.isEmpty())
            LinkChildren(key, object);
    });
}

void CZV3ObjectsList::UnlinkChildren(s_ObjAddr key, CObjectCondition& parent)
{
    for (const s_ObjAddr childKey : std::exchange(parent.m_JoinedChildren, {})) {
        Entry* child = Find(childKey);
        if (child && child->object.m_ParentObject == key)
            child->object.m_ParentObject = {};
    }
}

void CZV3ObjectsList::LinkChildren(s_ObjAddr key, CObjectCondition& parent)
{
    for (const s_ObjAddr childKey : ListedChildren(parent)) {
        CObjectCondition* child = m_a_ConditionsNP_GetRawPtr(childKey);
        if (!child || !child->JOINED_OBJECTZ.isEmpty())
            continue;
        if (child->m_ParentObject.IsNull() || child->m_ParentObject == key) {
            child->m_ParentObject = key;
            parent.m_JoinedChildren.insert(childKey);
        }
    }
}

std::optional<s_ObjAddr> CZV3ObjectsList::m_a_ConditionsNP_SayToParentObjectThatThereWasSnatieFromChild(s_ObjAddr key)
{
    const Entry* child = Find(key);
    Entry* parent = child ? Find(child->object.m_ParentObject) : nullptr;
    if (!parent || (parent->object.ma_AZM & ~parent->object.JOINED_ZONEZ) != 0)
        return std::nullopt;
    parent->object.ma_AZM = 0;
    parent->object.Set(ObjectLiveFlag::DisarmDelay, false);
    RestartInterval(parent->timers.access);
    return parent->object.Has(ObjectLiveFlag::InBottomTable) ? std::optional(child->object.m_ParentObject)
                                                             : std::nullopt;
}

QString GetDisplayText(s_ObjAddr address, const CZV3ObjectsList& objects, const ObjAddrStyle& style)
{
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(address);
    return ObjAddrFormat(address, object && object->m_bLastMessShser, style);
}

QString GetDisplayTextForRec(s_ObjAddr address, const CObjectCondition& object, const ObjAddrStyle& style)
{
    return ObjAddrFormat(address, object.m_bLastMessShser, style);
}

QString ObjAddrDisplayTextForMess(const CZV3ObjectsList& objects, s_ObjAddr address, bool isDeviceMessage,
                                  bool rowIsNewCoding, const ObjAddrStyle& style)
{
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(address);
    const bool newCoding = object && !isDeviceMessage ? object->m_bLastMessShser : rowIsNewCoding;
    return ObjAddrFormat(address, newCoding && address.RAZDEL == 1, style);
}
