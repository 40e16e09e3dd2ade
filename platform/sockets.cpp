#include "platform/sockets.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {

void WidenListenBacklog(qintptr listeningSocket)
{
    ::listen(static_cast<int>(listeningSocket), SOMAXCONN);
}

SpareSocketHandle::SpareSocketHandle(qintptr connectedSocket)
    : m_descriptor(::fcntl(static_cast<int>(connectedSocket), F_DUPFD_CLOEXEC, 0))
{
}

SpareSocketHandle::~SpareSocketHandle()
{
    if (m_descriptor >= 0)
        ::close(m_descriptor);
}

QByteArray SpareSocketHandle::ReadArrived(int maxSize)
{
    QByteArray bytes(maxSize, Qt::Uninitialized);
    const auto count = ::recv(m_descriptor, bytes.data(), static_cast<size_t>(maxSize), MSG_DONTWAIT);
    bytes.resize(count > 0 ? static_cast<int>(count) : 0);
    return bytes;
}

} // namespace platform
