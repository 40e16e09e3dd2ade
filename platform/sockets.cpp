#include "platform/sockets.h"

#include <QDeadlineTimer>

#include <fcntl.h>
#include <linux/sockios.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {

void WidenListenBacklog(qintptr listeningSocket)
{
    ::listen(static_cast<int>(listeningSocket), SOMAXCONN);
}

int WaitUntilConfirmed(qintptr connectedSocket, std::chrono::milliseconds limit)
{
    // No event tells of a confirmation, so the count is read again and again; poll only reports a broken connection.
    constexpr int kPauseMs = 5;
    const QDeadlineTimer deadline(limit);
    pollfd connection{.fd = static_cast<int>(connectedSocket), .events = 0, .revents = 0};
    int unconfirmed = 0;
    while (::ioctl(connection.fd, SIOCOUTQ, &unconfirmed) == 0 && unconfirmed > 0) {
        if (deadline.hasExpired() || ::poll(&connection, 1, kPauseMs) > 0)
            break;
    }
    return unconfirmed;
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
