#pragma once

#include "platform/result.h"
#include "station/core/records/mess_filter.h"

// A message filter as a *.smsftr file holds it.

Status WriteFilterFile(const QString& path, const s_MessFilter& filter);
/// Reads the JSON form and the older plain one.
Result<s_MessFilter> ReadFilterFile(const QString& path);
