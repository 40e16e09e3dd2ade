#pragma once

#include <QtGlobal>

namespace platform {

/// The machine's memory in bytes. What the system does not report is 0.
struct MemoryStatus {
    quint64 physicalTotal = 0;
    quint64 physicalAvailable = 0;
    quint64 swapTotal = 0;
    quint64 swapAvailable = 0;
};

MemoryStatus ReadMemoryStatus();

} // namespace platform
