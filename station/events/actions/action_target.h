#pragma once

#include "station/events/actions/message_outcome.h"
#include "station/objects/record/object_condition.h"
#include "station/objects/record/object_timers.h"

struct EventContext;
struct s_DevTimeStamp;
struct s_ProgramSettings;

/// One object under one message, with the steps that the actions of all kinds of device, and the operator's, share.
struct ActionTarget {
    EventContext& context;
    const s_ProgramSettings& settings;
    s_ObjAddr address;
    CObjectCondition& object;
    s_ObjTimers& timers;
    s_MessOutcome& outcome;

    /// Nothing when there is no such object.
    static std::optional<ActionTarget> Find(EventContext& context, s_ObjAddr address, s_MessOutcome& outcome);

    /// Also ends the entry delay.
    void SetArmed(bool armed);
    /// The first entry zone starts the delay; further ones do not prolong it.
    void StartEntryDelay();
    void EndEntryDelay();
    /// An entry zone always is, a passage zone only while the entry delay runs.
    bool IsOnTheWayIn(quint32 zones) const;
    /// After a disarming: one inside the armed hours is a new violation, even when the last one was never ended.
    void CheckScheduleAfresh(const s_DevTimeStamp& disarmed);
    /// After an arming: maintenance must not silence an object during its armed hours.
    void EndMaintenanceUnlessAllowed();

    /// These zones are in order and under protection.
    void RestoreZones(quint32 zones);
    /// These zones are in order, and they alone are under protection.
    void ProtectOnlyZones(quint32 zones);
    /// These zones are neither protected, nor in alarm, nor faulty.
    void ReleaseZones(quint32 zones);
    /// Takes an object whose zones are all in order out of the bottom table, if the settings ask for that.
    void LeaveBottomTableIfQuiet();

    void LoseMains();
    /// Only the first report of a flat battery is an alarm.
    void DischargeBattery();
    void MarkForFireService(s_FireMonMark mark);

    bool ShowsProtectionPeriodics() const;
    bool ShowsTests() const;
};

/// A bit for each partition that the object has.
quint16 PartitionsMask(const s_ObjSimplVars& object);
