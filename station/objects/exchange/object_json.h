#pragma once

#include "common/obj_addr.h"
#include "station/objects/record/object_config.h"
#include "station/objects/record/object_timers.h"

#include <json/value.h>

#include <optional>

class CZV3ObjectsList;

/// One element of an *.obj_json file.
struct ObjectDocument {
    s_ObjAddr address;
    ObjectConfig object;
    ObjectIntervals intervals; ///< The defaults when the document has none.
    bool deleted = false;      ///< Older files list deleted objects too; nothing else is read of them.
};

/// The document holds only what is not zero or empty.
Json::Value ObjectToJson(const ObjectDocument& document, bool withoutDescription = false);

/// A missing member reads as zero or empty, not as a new object's default. A recipient whose way is not in `ways` gets
/// the rule that chooses by the address. Nothing for an invalid address or a member of the wrong type.
std::optional<ObjectDocument> m_a_ConditionsNP_LoadFrJson(const Json::Value& json, const s_SendWaysSetts& ways);
/// Also gives the listed object `key` the document's configuration and intervals, in memory only; its alarms and its
/// lamp stay. Nothing when there is no such object. A document that is refused or marked deleted changes nothing.
std::optional<ObjectDocument> m_a_ConditionsNP_LoadFrJson(const Json::Value& json, const s_SendWaysSetts& ways,
                                                          CZV3ObjectsList& objects, s_ObjAddr key);
