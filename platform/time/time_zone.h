#pragma once

namespace platform {

/// Keeps the system's present time zone for the rest of the run, as the embedded database engine does. Otherwise the
/// C library looks at the zone's file again for every local time that is made, which is most of the work of loading
/// a journal. Call it first in main(), before there is a second thread.
void FixTimeZone();

} // namespace platform
