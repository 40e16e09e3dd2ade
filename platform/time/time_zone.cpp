#include "platform/time/time_zone.h"

#include <cstdlib>

namespace platform {

void FixTimeZone()
{
    constexpr int kKeepGivenZone = 0;
    setenv("TZ", ":/etc/localtime", kKeepGivenZone);
}

} // namespace platform
