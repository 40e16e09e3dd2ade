#pragma once

#include <QProcess>

#include <chrono>

namespace platform {

struct ProcessLimits {
    std::chrono::seconds time; ///< of the processor
    qint64 memory;
    qint64 fileSize;
};

/// A child that fails or is ended by the system when it takes more than it is allowed, even after its parent has gone.
class LimitedProcess : public QProcess {
public:
    explicit LimitedProcess(const ProcessLimits& limits);
};

} // namespace platform
