#pragma once

#include "common/obj_addr.h"
#include "station/objects/record/object_config.h"

#include <bitset>
#include <chrono>
#include <optional>
#include <set>

/// What an object's lamp shows. The masks bear the names of their snapshot keys.
struct s_ObjLampState {
    LampFlags m_LampFlags;
    quint32 ma_BZM = 0; ///< Faulty zones.
    quint32 ma_AZM = 0; ///< Zones in alarm.
    quint32 ma_GZM = 0; ///< Zones under protection.
    quint32 pm_g = 0;   ///< Partitions under protection.
    quint32 pm_a = 0;   ///< Partitions in alarm.
    quint32 pm_b = 0;   ///< Faulty partitions.

    bool operator==(const s_ObjLampState&) const = default;
};

/// An IPv4 address in host byte order, with a port.
struct DeviceEndpoint {
    quint32 ip = 0;
    quint16 port = 0;

    bool operator==(const DeviceEndpoint&) const = default;
};

/// How a message travelled.
struct LinkBlock {
    static constexpr quint8 kRadioChannel = 127;

    quint8 channelPri = 0;
    quint8 channelPer = kRadioChannel;
    quint8 repeaterLevel = 0; ///< "Р" in the journal.
    quint8 panelLevel = 0;    ///< "П".
    quint8 gsmLevel = 0;      ///< "G", or "W" on Wi-Fi.
    quint8 routePosition = 0; ///< Of the repeater on the route, from 1.
    DeviceEndpoint sender;

    bool operator==(const LinkBlock&) const = default;
};

/// Everything about an object that messages, timers and the lamp panel change. No save or reload replaces it.
struct ObjectLiveState : s_ObjLampState {
    bool m_bIsArmed = false;
    bool m_bTimeTableAlarm = false; ///< Disarmed although the schedule says it must be armed.
    bool m_bInArmedHours = true;    ///< At the last check of the schedules. True at first: nobody has seen them begin.
    ObjectLiveFlags m_LiveFlags;
    std::optional<quint16> LAMPOS; ///< The slot on this workstation's lamp panel.

    std::bitset<96> m_OffZones17to96; ///< Switched off from the lamp panel; zone n is bit n - 1.
    quint8 m_LastZoneNum = 0;
    std::bitset<256> m_BurningZones; ///< Zone n is bit n, also above 16; bit 0 is a fire without a zone.
    std::optional<std::chrono::milliseconds> m_dwLastBatteryLowTick; ///< On the monotonic clock.

    // Kept by the objects list from the objects' JOINED_OBJECTZ.
    std::set<s_ObjAddr> m_JoinedChildren;
    s_ObjAddr m_ParentObject;

    // What the device's last messages told about it; commands to it use these.
    bool m_bLastMessShser = false; ///< The new coding, whose objects are numbered without partitions.
    LinkBlock m_LastLink;
    std::optional<DeviceEndpoint> m_LearnedAddress;
    quint32 m_GroupId = 0;
    quint16 m_District = 0;
    quint32 m_AdminCode = 0; ///< Never shown or logged.

    bool Has(ObjectLiveFlag flag) const { return m_LiveFlags.testFlag(flag); }
    void Set(ObjectLiveFlag flag, bool on = true) { m_LiveFlags.setFlag(flag, on); }
    bool Has(LampFlag flag) const { return m_LampFlags.testFlag(flag); }
    void Set(LampFlag flag, bool on = true) { m_LampFlags.setFlag(flag, on); }

    bool operator==(const ObjectLiveState&) const = default;
};

/// One monitored object. Its address is its place in the objects list, which also holds its timers.
/// `object.Config() = edited` applies an edit without losing the alarms that arrived meanwhile.
class CObjectCondition : public ObjectConfig, public ObjectLiveState {
public:
    ObjectConfig& Config() { return *this; }
    const ObjectConfig& Config() const { return *this; }
    ObjectLiveState& Live() { return *this; }
    const ObjectLiveState& Live() const { return *this; }

    using ObjectConfig::Has;
    using ObjectConfig::Set;
    using ObjectLiveState::Has;
    using ObjectLiveState::Set;

    bool operator==(const CObjectCondition&) const = default;
};

/// Where commands over the internet go: the learned address, unless the card fixes one or none was learned.
DeviceEndpoint ObjCond_FbckEndpoint(const CObjectCondition& object);
/// Remembers where a message came from, unless the card fixes the address or the message names none.
void ObjCond_LearnAddress(CObjectCondition& object, DeviceEndpoint sender);

/// JOINED_OBJECTZ; empty for an object that is itself joined to another.
QString ObjCond_JoinedObjectsText(const CObjectCondition& object);

/// Turns the copy of an object into the template for a new one: the device, zones, schedule, "4+2" table and
/// additional events stay.
void ObjCond_ResetForNew(CObjectCondition& object);
