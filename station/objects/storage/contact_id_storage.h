#pragma once

// Changes to the Contact ID device types and their signals. Each goes to the database, all or nothing, with a change
// time by which the other workstations find it, and only then into memory.

#include "platform/result.h"
#include "station/objects/reference/device_type_file.h"

class Database;
class ReferenceData;

Status SaveContactIdSignal(Database& db, ReferenceData& data, quint16 deviceType, const s_EventCodeEntry& signal);
Status DeleteContactIdSignal(Database& db, ReferenceData& data, quint16 deviceType, const s_EventCodeEntry& signal);

/// `type.device` carries the new type's number and name.
Status AddUserDeviceType(Database& db, ReferenceData& data, const DeviceTypeFile& type);
/// Stores M_DECR_ZONE_NUM, the one property of a type that can be edited.
Status SaveUserDeviceTypeProperties(Database& db, ReferenceData& data, const s_DeviceTypeItem& device);
/// Without its type an object's signals have no meaning, so a type that some card names stays. The reason names them.
Status CheckDeviceTypeIsUnused(const ReferenceData& data, quint16 deviceType);
Status DeleteUserDeviceType(Database& db, ReferenceData& data, quint16 deviceType);

enum class DeviceFileFormat { Json, OldXml };

Status WriteDeviceTypeFile(const QString& path, const s_DeviceTypeItem& device, const CEventCodeDict& dictionary);
Result<DeviceTypeFile> ReadDeviceTypeFile(const QString& path, DeviceFileFormat format);
