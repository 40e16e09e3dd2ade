#pragma once

// Writes the rows of the small reference tables. Each function is one transaction, and changes the table in memory only
// after its commit. A deleted row leaves a marker, from which the other workstations learn of the deletion.

#include "platform/result.h"
#include "station/database/station_state.h"
#include "station/objects/reference_data.h"

constexpr int kLastObjectType = 255;
constexpr int kObjectTypeNameLength = 50;
constexpr int kKeyFobUserLength = 256;

/// The smallest number from 1 to `last` that is no key of the table.
template <typename Key, typename Item>
std::optional<Key> LowestFreeKey(const std::map<Key, Item>& table, int last)
{
    for (int number = 1; number <= last; ++number) {
        if (!table.contains(Key(number)))
            return Key(number);
    }
    return std::nullopt;
}

/// Also reaches the shift operator and the configurator operator of `state`, when the record is theirs.
Status SaveOperator(Database& db, ReferenceData& data, StationState& state, s_OperatorRecord record);
Status DeleteOperator(Database& db, ReferenceData& data, quint16 number);

Status SaveObjectType(Database& db, ReferenceData& data, qint16 type, const QString& name);
/// Refuses a type that some object has.
Status DeleteObjectType(Database& db, ReferenceData& data, qint16 type);

Status SaveKeyFob(Database& db, ReferenceData& data, quint16 id, const QString& user);
Status DeleteKeyFob(Database& db, ReferenceData& data, quint16 id);

Status SaveResponseTeam(Database& db, ReferenceData& data, s_GbrItem team);
Status DeleteResponseTeam(Database& db, ReferenceData& data, quint16 number);

Status SaveHoliday(Database& db, ReferenceData& data, Holiday holiday);
Status DeleteHoliday(Database& db, ReferenceData& data, Holiday holiday);

/// With `formerGroup`, the shift takes the place of that group's.
Status SaveNumberShift(Database& db, ReferenceData& data, const NumberShift& shift,
                       std::optional<qint16> formerGroup = {});
Status DeleteNumberShift(Database& db, ReferenceData& data, qint16 group);

// These two replace their whole table.
Status SaveObjectGroups(Database& db, ReferenceData& data, const s_ObjGroupsTable& groups);
Status SaveWorkstations(Database& db, StationState& state, const WorkstationTable& workstations);
