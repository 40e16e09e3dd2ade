#pragma once

#include "station/objects/record/item_lists.h"

namespace Json {
class Value;
}

// The lists inside an object's JSON document. An empty list is written as null. The readers throw Json::Exception for
// a value of the wrong type, except inside one half of an additional event, which then gets its defaults.

Json::Value ObjAddEventsList_ToJson(const ObjAddEventsList& list);
ObjAddEventsList ObjAddEventsList_FromJson(const Json::Value& json);

Json::Value ObjUsersList_ToJson(const s_RespPersonList& list);
s_RespPersonList ObjUsersList_FromJson(const Json::Value& json);

Json::Value ObjImeiList_ToJson(const ObjImeiList& list);
/// Takes the first 100 IMEIs.
ObjImeiList ObjImeiList_FromJson(const Json::Value& json);

/// The packed text that older documents hold under "UserName".
s_RespPersonList ObjUsersList_FromOldText(const QString& text);
