#pragma once

#include "common/obj_addr.h"
#include "station/objects/lamps/lamp_snapshot.h"
#include "station/objects/record/object_condition.h"
#include "station/objects/record/object_timers.h"

#include <QObject>

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <vector>

/// Every monitored object with its timers, by address. For the GUI thread only.
/// A raw pointer is good until the object is deleted, so do not keep one while the event loop runs.
class CZV3ObjectsList : public QObject {
    Q_OBJECT

public:
    using Visitor = std::function<void(s_ObjAddr, CObjectCondition&, s_ObjTimers&)>;
    using ConstVisitor = std::function<void(s_ObjAddr, const CObjectCondition&, const s_ObjTimers&)>;

    // Any address may be looked up; one without an object gives null or nothing.
    CObjectCondition* m_a_ConditionsNP_GetRawPtr(s_ObjAddr key);
    const CObjectCondition* m_a_ConditionsNP_GetRawPtr(s_ObjAddr key) const;
    /// Keeps the record alive after the object has been deleted.
    std::shared_ptr<CObjectCondition> m_a_ConditionsNP_GetShrPtr(s_ObjAddr key);
    bool m_a_ConditionsNP_contains(s_ObjAddr key) const { return Find(key) != nullptr; }
    int m_a_ConditionsNP_size() const { return m_count; }

    /// Every object has timers.
    s_ObjTimers* m_a_ObjTimers_GetRawPtr(s_ObjAddr key);
    const s_ObjTimers* m_a_ObjTimers_GetRawPtr(s_ObjAddr key) const;
    bool m_a_ObjTimers_GetIsReglamentNow(s_ObjAddr key) const;

    /// In list order: by partition, then by number. The visitor may add and delete objects.
    void ForEach(const Visitor& visit);
    void ForEach(const ConstVisitor& visit) const;
    /// By number, then by partition.
    std::vector<s_ObjAddr> m_a_ConditionsNP_GetSortedNPs_notfast() const;
    /// The next address in list order that has an object or, without `wantRegistered`, that is free.
    /// A number or a partition of 0 stands before the first.
    std::optional<s_ObjAddr> FindObjectAddress(s_ObjAddr after, bool wantRegistered) const;
    /// The values of OBJECT_TYPE that some object has.
    std::set<qint16> ObjectTypesInUse() const;

    /// The object of that address, made with defaults when it is missing. Null for an invalid address.
    CObjectCondition* m_a_ConditionsNP_EnsureObjectToBeInArrays(s_ObjAddr key, bool deleteFirst = false);
    /// Also unlinks it from its parent and its children.
    void m_a_ConditionsNP_deleteObjectAndLamp(s_ObjAddr key, bool alsoSnapshot);
    void m_a_ConditionsNP_clear_objects_and_lamps_too();
    /// Gives the object `to`, which has its configuration already, the alarms, lamp and timers of `from`, and deletes
    /// that one. The links of joined objects are left to `ResolveJoinedObjects`. False when either object is missing.
    bool Renumber(s_ObjAddr from, s_ObjAddr to);

    /// False when there is no such object.
    bool m_a_ConditionsNP_OLDNET_MsrvTSR_SetCoord(s_ObjAddr key, float latitude, float longitude);
    void m_a_LampsNP_SetIsNotQuited(s_ObjAddr key, bool notAcknowledged);
    /// After rows have left the journal: exactly the given objects keep the red lamp.
    void CorrectRedOfNonquitedLampsByFlagOfDeletedRecords(const std::set<s_ObjAddr>& withUnacknowledgedMessages);

    /// Brings all parent and child links into line with the objects' JOINED_OBJECTZ. Call it once after a batch of
    /// configurations has changed, since a child may be loaded after its parent.
    void ResolveJoinedObjects();
    /// A joined object was disarmed, which ends its parent's entry delay unless a zone of the parent's own is in alarm.
    /// Returns the parent when its messages are now to leave the journal's bottom table.
    [[nodiscard]] std::optional<s_ObjAddr> m_a_ConditionsNP_SayToParentObjectThatThereWasSnatieFromChild(s_ObjAddr key);

    LampSnapshot m_a_SnapShot; ///< As last loaded or saved; see lamps/lamp_snapshot.h.
    /// A message or an operator has armed or disarmed an object since the snapshot was saved, a missed arming has been
    /// reported, or an object has moved.
    bool m_ArmingIsUnsaved = false;

signals:
    /// An object has got another address, or with the null address has been deleted, here or at another workstation.
    /// Whoever keeps something under an object's address follows this. It may come in the middle of a reload.
    void ObjectMoved(s_ObjAddr from, s_ObjAddr to);

private:
    struct Entry {
        CObjectCondition object;
        s_ObjTimers timers;
    };

    Entry* Find(s_ObjAddr key) const;
    static void Prefetch(const Entry& entry);
    bool Remove(s_ObjAddr key);
    void Drop(std::shared_ptr<Entry> entry);
    void VisitEntries(const Visitor& visit) const;
    void UnlinkChildren(s_ObjAddr key, CObjectCondition& parent);
    void LinkChildren(s_ObjAddr key, CObjectCondition& parent);

    /// By partition and number. A partition gets all its slots with its first object.
    std::array<std::vector<std::shared_ptr<Entry>>, s_ObjAddr::kMaxPartition + 1> m_a_ConditionsNP;
    int m_count = 0;
    mutable int m_walks = 0;
    mutable std::vector<std::shared_ptr<Entry>> m_droppedDuringWalk;
};

/// The address as operators see it: an object of the new coding is shown without its partition.
QString GetDisplayText(s_ObjAddr address, const CZV3ObjectsList& objects,
                       const ObjAddrStyle& style = ObjAddrStyle::Usual());
QString GetDisplayTextForRec(s_ObjAddr address, const CObjectCondition& object,
                             const ObjAddrStyle& style = ObjAddrStyle::Usual());
/// For a journal row. A device's message, and a row of an unknown object, go by the row's own new-coding mark.
QString ObjAddrDisplayTextForMess(const CZV3ObjectsList& objects, s_ObjAddr address, bool isDeviceMessage,
                                  bool rowIsNewCoding, const ObjAddrStyle& style = ObjAddrStyle::Usual());
