#pragma once

#include "common/obj_addr.h"
#include "station/objects/object_names.h"
#include "station/objects/record/object_condition.h"
#include "station/objects/record/object_timers.h"

#include <optional>

class CZV3ObjectsList;

enum class ObjectCardMode : quint8 { None = 0, Add = 1, Edit = 2, View = 3 };
enum class ObjectEditOperation : quint8 { None = 0, Add = 1, Change = 2, Renumber = 3, Delete = 4 };

/// The working copy that the object card edits and the save then applies. Of `m_Object` only the configuration is
/// saved.
struct s_ObjEditRequest {
    s_ObjEditRequest() = default;
    /// Starts from a copy of the object `source` and its intervals, or from defaults when there is none.
    s_ObjEditRequest(const CZV3ObjectsList& objects, s_ObjAddr address, s_ObjAddr source, ObjectCardMode mode,
                     quint32 rights);

    CObjectCondition m_Object;
    ObjectIntervals m_Timers; ///< They reach the running timers only after the commit.
    s_ObjAddr m_Addr;         ///< After the edit.
    s_ObjAddr m_OldAddr;      ///< With which the card was opened.
    ObjectNames m_OldNames;   ///< Of the object that had this address then.
    ObjectEditOperation m_Operation = ObjectEditOperation::None;
    ObjectCardMode m_EditorMode = ObjectCardMode::None;
    quint32 m_Rights = 0; ///< Of the configurator's operator.
};

/// For a new object, at the first free address after `model` in list order, or else from the start. It begins with
/// those settings of `model` that objects have in common. Nothing when every address is taken.
std::optional<s_ObjEditRequest> NewObjectRequest(const CZV3ObjectsList& objects, s_ObjAddr model, quint32 rights);
