#pragma once

#include "station/core/records/event_code_dict.h"

class CXmlDocument;
namespace Json {
class Value;
}

// The signals of one device type as its exchange files hold them.

/// An array in key order.
Json::Value EventCodeMap_ToJson(const EventCodeMap& table);
/// Nothing when an element has a value of the wrong type.
std::optional<EventCodeMap> EventCodeMap_FromJson(const Json::Value& array);
/// Reads the next element "signals" of the document's current level; nothing when there is none.
std::optional<EventCodeMap> EventCodeMap_FromXml(CXmlDocument& xml);
