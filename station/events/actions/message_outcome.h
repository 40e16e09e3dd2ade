#pragma once

#include "common/obj_addr.h"
#include "station/events/event_outputs.h"
#include "station/events/journal/insert_record.h"

#include <optional>

/// What becomes of one message. The journal writer presets the first five members from the message and its type;
/// the actions change them and fill the rest.
struct s_MessOutcome {
    s_ObjAddr ObjAddr = {};
    quint16 ZoneOrUser = 0; ///< A zone or user number, or a mask of zones or partitions.
    quint8 colorIndex = 0;
    bool needsQuit = false; ///< The row waits for acknowledgement.
    bool bAlarmSound = false;

    bool bNotJournaled = false;
    bool bNotShownHere = false; ///< The object belongs to other workstations.
    bool bArmingEvent = false;
    bool bZoneEvent = false; ///< The message goes to the bottom table.
    s_FireMonMark fireMark = {};

    // To be sent after the write.
    std::optional<quint8> FollowUpCommand = {};        ///< To the object's panel.
    std::optional<s_SendQueueItem> alarmKindText = {}; ///< To the emergency service.

    /// Neither sounds nor waits for acknowledgement.
    void Calm() { needsQuit = bAlarmSound = false; }
    void Alarm() { needsQuit = bAlarmSound = true; }
};
