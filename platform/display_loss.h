#pragma once

namespace platform {

/// From now on the end of the X server, or of the desktop's session manager, acts as SIGTERM does (see QuitSignals),
/// and the program runs on unseen until it has stopped. Call it once the application object and QuitSignals exist.
void QuitInOrderWhenDisplayEnds();

} // namespace platform
