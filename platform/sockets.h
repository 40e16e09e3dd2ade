#pragma once

#include <QtGlobal>

namespace platform {

/// Lets as many connections wait on a listening socket as the system allows. Qt asks for only 50, which turns
/// devices away when hundreds of them come back at once.
void WidenListenBacklog(qintptr listeningSocket);

} // namespace platform
