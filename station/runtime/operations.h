#pragma once

#include "platform/result.h"
#include "station/runtime/station_context.h"

#include <QString>

class ObjectPictureStore;
struct s_ObjEditRequest;

// What the windows ask of the station as a whole. Each checks the rights that it needs, and tells the operator of a
// refusal or a failure, or returns it in words for the operator.

/// Adds, changes, renumbers or deletes an object while messages wait, and journals that. False when nothing was saved.
bool SaveObjectEdit(const StationContext& station, ObjectPictureStore& pictures, const s_ObjEditRequest& request);

/// Hides or shows the special symbols on many lamps; `command` is a `SpecialSymbolsCommand`.
void ChangeSpecialSymbols(const StationContext& station, quint16 command);

/// Acknowledges every waiting row in the name of the configurator's operator, and journals that.
Status AcknowledgeAllByForce(const StationContext& station);

/// Starts the settings' dialling program with `argument` as its one argument. Does nothing when none is set.
void StartConfiguredProgram(const StationContext& station, const QString& argument);
