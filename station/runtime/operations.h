#pragma once

#include "station/runtime/station_context.h"

#include <QString>

class ObjectPictureStore;
struct s_ObjEditRequest;

// What the windows ask of the station as a whole. Each tells the operator of its failure.

/// Adds, changes, renumbers or deletes an object while messages wait, and journals that. False when nothing was saved.
bool SaveObjectEdit(const StationContext& station, ObjectPictureStore& pictures, const s_ObjEditRequest& request);

/// Starts the settings' dialling program with `argument` as its one argument. Does nothing when none is set.
void StartConfiguredProgram(const StationContext& station, const QString& argument);
