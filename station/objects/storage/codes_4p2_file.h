#pragma once

#include "platform/result.h"
#include "station/objects/record/code_tables.h"

// A *.4p2 template, by which one "4+2" table is given to many objects.

Status Write4p2Template(const QString& path, const Codes4p2Table& table);
/// Fails for a file that is no template, so that it is not taken for an empty table.
Result<Codes4p2Table> Read4p2Template(const QString& path);
