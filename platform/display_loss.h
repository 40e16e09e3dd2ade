#pragma once

namespace platform {

/// Takes the X server also where the desktop has Wayland too: there no window keeps its place, and the end of the
/// session would end the program at once. To be called before the application object is made.
void PreferXServer();

/// Leaves the windows at the size that they are made for, whatever scale the desktop proposes: enlarged they would not
/// fit many a screen. To be called before the application object is made.
void KeepWindowSize();

/// From now on the end of the X server, or of the desktop's session manager, acts as SIGTERM does (see QuitSignals),
/// and the program runs on unseen until it has stopped. Call it once the application object and QuitSignals exist.
void QuitInOrderWhenDisplayEnds();

} // namespace platform
