#include "platform/instance_lock.h"

#include "platform/storage/installation.h"
#include "platform/time/clock.h"

#include <sys/file.h>

#include <cerrno>
#include <thread>

namespace platform {

InstanceLock::InstanceLock(const QString& name)
    : m_file(InstallationPath('.' + QString::fromLatin1(name.toUtf8().toPercentEncoding()) + ".lock"))
{
}

InstanceLock::Outcome InstanceLock::Acquire(std::chrono::milliseconds patience)
{
    if (!m_file.isOpen() && !m_file.open(QIODevice::ReadWrite))
        return Outcome::Failed;
    const auto deadline = SystemClock().Monotonic() + patience;
    while (::flock(m_file.handle(), LOCK_EX | LOCK_NB) != 0) {
        if (errno != EWOULDBLOCK)
            return Outcome::Failed;
        if (SystemClock().Monotonic() >= deadline)
            return Outcome::HeldByAnother;
        std::this_thread::sleep_for(10ms);
    }
    return Outcome::Acquired;
}

} // namespace platform
