#include "platform/sockets.h"

#include <sys/socket.h>

namespace platform {

void WidenListenBacklog(qintptr listeningSocket)
{
    ::listen(static_cast<int>(listeningSocket), SOMAXCONN);
}

} // namespace platform
