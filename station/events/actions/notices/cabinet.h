#pragma once

#include "station/events/journal/insert_record.h"

class CZV3ObjectsList;
struct Acknowledgement;
struct EventContext;

/// The bits of `ObjectStatusBlock::statusBits`.
enum ObjectStatusBit : quint32 {
    kStatusIgnored = 0x001, ///< Excludes all others.
    kStatusArmed = 0x002,
    kStatusAlarm = 0x004,
    kStatusTrouble = 0x008,
    kStatusMainsDown = 0x010,
    kStatusBatteryDown = 0x020,
    kStatusTestLost = 0x040,
    kStatusProtectionLost = 0x080,
    kStatusNotDisarmedInTime = 0x100,
    kStatusNotAcknowledged = 0x200,
    kStatusDebtor = 0x400,
};

/// Nothing when there is no such object.
std::optional<ObjectStatusBlock> InsertObjectStatusForJsonUsing(const CZV3ObjectsList& objects, s_ObjAddr address);

/// Queues the written row of a device message for the personal cabinet. The object's state is the one that the row was
/// prepared with, since the write may come several messages later.
void CZorvanNView_ProMes_SendMesToBaseLog_NAU__SendToPrivateCabinet(EventContext& context, const JournalInsert& row);
/// On the server only.
void SendToPrivateCabinet(EventContext& context, const Acknowledgement& acknowledgement);
