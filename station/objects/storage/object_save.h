#pragma once

#include "station/objects/event_codes.h"
#include "station/objects/object_edit_request.h"

#include <optional>

class CZV3ObjectsList;
class ObjectPictureStore;
class OperatorInterface;
class ReferenceData;
class StationState;

/// For the operator who gives an object the number of another.
QString AddressTakenText(const CZV3ObjectsList& objects, s_ObjAddr address);

/// Adds, changes, renumbers or deletes an object: in the database, all or nothing, and then in memory, where its
/// alarms, timers and lamp stay as they are. A deleted object leaves the list with the next reload.
///
/// Returns the operator event to log (the caller puts `kOperObjectRenumbered` before it when the address has changed,
/// and repaints the lamps). Nothing when nothing was saved; the operator has then been told why.
std::optional<OperatorEventCode>
CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(ReferenceData& data, StationState& state, OperatorInterface& ui,
                                                    ObjectPictureStore& pictures, const s_ObjEditRequest& request);
