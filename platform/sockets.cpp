#include "platform/sockets.h"

#include <QDeadlineTimer>

#include <fcntl.h>
#include <linux/sockios.h>
#include <linux/tcp.h>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <utility>

namespace platform {

namespace {

constexpr auto kVanishedAfter = 25s;
constexpr int kProbePeriodSeconds = 5;
// A peer that owes no answer is then asked no more. After nine the system itself would end the connection.
constexpr int kProbesInVain = 5;

void SetOption(int descriptor, int level, int option, int value)
{
    ::setsockopt(descriptor, level, option, &value, sizeof value);
}

tcp_info InfoOf(int descriptor)
{
    tcp_info info{};
    socklen_t size = sizeof info;
    ::getsockopt(descriptor, IPPROTO_TCP, TCP_INFO, &info, &size);
    return info;
}

/// Data goes both ways with acknowledgements right behind it. One that comes seconds later is an answer to a probe.
bool HasAnsweredProbe(const tcp_info& info)
{
    constexpr quint32 kLeastPauseMs = (kProbePeriodSeconds - 1) * 1000;
    return std::min(info.tcpi_last_data_sent, info.tcpi_last_data_recv) > info.tcpi_last_ack_recv + kLeastPauseMs;
}

/// How often the system has asked again. Probes stand in for data while there is none, while the peer has no room for
/// any, and while this machine has no way to it.
int CallCount(const tcp_info& info, bool answersProbes)
{
    return info.tcpi_retransmits + (answersProbes || info.tcpi_notsent_bytes > 0 ? info.tcpi_probes : 0);
}

} // namespace

std::optional<quint16> ServicePort(const char* name)
{
    std::array<char, 4096> texts{};
    servent entry{};
    servent* found = nullptr;
    ::getservbyname_r(name, "tcp", &entry, texts.data(), texts.size(), &found);
    return found ? std::optional(ntohs(static_cast<quint16>(found->s_port))) : std::nullopt;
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

PeerWatch::PeerWatch(qintptr connectedSocket)
    : m_descriptor(static_cast<int>(connectedSocket)), m_answeredAt(MonotonicNow())
{
}

void PeerWatch::ProbeWhenIdle(bool mustAnswer)
{
    m_answersProbes = mustAnswer;
    SetOption(m_descriptor, SOL_SOCKET, SO_KEEPALIVE, 1);
    SetOption(m_descriptor, IPPROTO_TCP, TCP_KEEPIDLE, kProbePeriodSeconds);
    SetOption(m_descriptor, IPPROTO_TCP, TCP_KEEPINTVL, kProbePeriodSeconds);
}

bool PeerWatch::IsCutOff() const
{
    return CallCount(InfoOf(m_descriptor), m_answersProbes) > 0;
}

bool PeerWatch::HasVanished()
{
    const tcp_info info = InfoOf(m_descriptor);
    m_answersProbes = m_answersProbes || HasAnsweredProbe(info);
    if (!m_answersProbes && info.tcpi_probes >= kProbesInVain)
        SetOption(m_descriptor, SOL_SOCKET, SO_KEEPALIVE, 0);
    const int calls = CallCount(info, m_answersProbes);
    const auto now = MonotonicNow();
    if (calls == 0 || info.tcpi_segs_in != m_segmentsReceived) {
        m_answeredAt = now;
        m_segmentsReceived = info.tcpi_segs_in;
        m_callsBefore = calls;
    }
    // A peer that does not read is asked as seldom as every two minutes, and one call of those can get lost.
    return calls - m_callsBefore > 1 && now - m_answeredAt >= kVanishedAfter;
}

void ResetWhenClosed(qintptr connectedSocket)
{
    const linger reset{.l_onoff = 1, .l_linger = 0};
    ::setsockopt(static_cast<int>(connectedSocket), SOL_SOCKET, SO_LINGER, &reset, sizeof reset);
}

bool RefuseIfConnectedToItself(qintptr connectedSocket)
{
    const int descriptor = static_cast<int>(connectedSocket);
    const auto addressBy = [descriptor](auto* query) {
        sockaddr_storage address{};
        socklen_t size = sizeof address;
        const bool known = query(descriptor, reinterpret_cast<sockaddr*>(&address), &size) == 0;
        return known ? QByteArray(reinterpret_cast<const char*>(&address), static_cast<int>(size)) : QByteArray();
    };
    if (const QByteArray own = addressBy(::getsockname); own.isEmpty() || own != addressBy(::getpeername))
        return false;

    // After an ordinary close the system would keep the port for another minute.
    ResetWhenClosed(descriptor);
    qWarning("an outgoing connection has reached itself instead of its peer, and is closed");
    return true;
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

void SpareSocketHandle::EndOutput()
{
    ::shutdown(m_descriptor, SHUT_WR);
}

SpareSocketHandle::Input SpareSocketHandle::AwaitInput(std::chrono::milliseconds limit)
{
    const QDeadlineTimer deadline(limit);
    pollfd connection{.fd = m_descriptor, .events = POLLIN, .revents = 0};
    while (::poll(&connection, 1, static_cast<int>(deadline.remainingTime())) <= 0) {
        if (deadline.hasExpired())
            return Input::Silence;
    }
    char next = 0;
    return ::recv(m_descriptor, &next, 1, MSG_PEEK | MSG_DONTWAIT) > 0 ? Input::Bytes : Input::Ended;
}

} // namespace platform
