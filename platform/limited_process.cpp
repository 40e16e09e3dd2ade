#include "platform/limited_process.h"

#include <sys/resource.h>

namespace platform {

void LimitedProcess::setupChildProcess()
{
    const auto limit = [](auto resource, qint64 most) {
        const rlimit both{rlim_t(most), rlim_t(most)};
        ::setrlimit(resource, &both);
    };
    limit(RLIMIT_CPU, m_limits.time.count());
    limit(RLIMIT_DATA, m_limits.memory);
    limit(RLIMIT_FSIZE, m_limits.fileSize);
    limit(RLIMIT_CORE, 0);
}

} // namespace platform
