#include "platform/limited_process.h"

#include <sys/resource.h>

namespace platform {

LimitedProcess::LimitedProcess(const ProcessLimits& limits)
{
    setChildProcessModifier([limits] {
        const auto limit = [](auto resource, qint64 most) {
            const rlimit both{rlim_t(most), rlim_t(most)};
            ::setrlimit(resource, &both);
        };
        limit(RLIMIT_CPU, limits.time.count());
        limit(RLIMIT_DATA, limits.memory);
        limit(RLIMIT_FSIZE, limits.fileSize);
        limit(RLIMIT_CORE, 0);
    });
}

} // namespace platform
