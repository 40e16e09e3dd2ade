#pragma once

#include <QFile>
#include <QString>

#include <chrono>

namespace platform {

/// A named lock that one process of an installation holds at a time. The system frees it however the process ends.
class InstanceLock {
public:
    enum class Outcome { Acquired, HeldByAnother, Failed };

    explicit InstanceLock(const QString& name);

    Outcome Acquire(std::chrono::milliseconds patience = {});
    void Release() { m_file.close(); }

private:
    QFile m_file;
};

} // namespace platform
