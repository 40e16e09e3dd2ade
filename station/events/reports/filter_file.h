#pragma once

#include "platform/result.h"
#include "station/core/records/mess_filter.h"

// A message filter as a template file (*.smsftr).

Status SaveFilterFile(const QString& path, const s_MessFilter& filter);
/// Also reads the older plain form. A damaged file is a failure, not an empty filter.
Result<s_MessFilter> LoadFilterFile(const QString& path);
