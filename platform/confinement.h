#pragma once

#include "platform/result.h"

#include <QStringList>

namespace platform {

/// A rule by which the system lets a process, and those that it starts, change files only in given places.
class WriteConfinement {
public:
    WriteConfinement() = default;
    ~WriteConfinement();
    Q_DISABLE_COPY_MOVE(WriteConfinement)

    /// Allows changes in `places`, files or whole folders. After a failure, as on a system without such rules, `Apply`
    /// does nothing.
    Status Prepare(const QStringList& places);
    /// Confines the calling process for good. Safe between fork and exec.
    void Apply() const;

private:
    void Drop();

    int m_rules = -1;
};

} // namespace platform
