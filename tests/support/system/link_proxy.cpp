#include "tests/support/system/link_proxy.h"

#include "tests/support/free_port.h"

#include <QScopeGuard>

#include <arpa/inet.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <array>

namespace {

constexpr int kPauseMs = 10;

sockaddr_in Loopback(quint16 port)
{
    return {.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
}

int NewSocket()
{
    return ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
}

/// -1 when stopped before anyone came.
int AcceptOne(quint16 port, const std::stop_token& stop)
{
    const int listener = NewSocket();
    const auto closing = qScopeGuard([listener] { ::close(listener); });
    const int on = 1;
    ::setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    const sockaddr_in address = Loopback(port);
    if (::bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
        ::listen(listener, 1) != 0)
        return -1;
    for (pollfd waiting{listener, POLLIN, 0}; !stop.stop_requested();) {
        if (::poll(&waiting, 1, kPauseMs) > 0)
            return ::accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    }
    return -1;
}

/// False when that direction has ended.
bool PassOn(int from, int to)
{
    std::array<char, 65536> bytes;
    const ssize_t count = ::read(from, bytes.data(), bytes.size());
    if (count > 0 && ::send(to, bytes.data(), size_t(count), MSG_NOSIGNAL) == count)
        return true;
    ::shutdown(to, SHUT_WR);
    return false;
}

} // namespace

LinkProxy::LinkProxy(quint16 stationPort)
    : m_port(FreePort()), m_stationPort(stationPort), m_thread([this](const std::stop_token& stop) { Run(stop); })
{
}

void LinkProxy::Run(const std::stop_token& stop)
{
    const sockaddr_in address = Loopback(m_stationPort);
    while (!stop.stop_requested()) {
        const int station = NewSocket();
        const bool reached = ::connect(station, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
        if (const int receiver = reached ? AcceptOne(m_port, stop) : -1; receiver >= 0) {
            Carry(receiver, station, stop);
            ::close(receiver);
        }
        ::close(station);
        ::poll(nullptr, 0, kPauseMs);
    }
}

void LinkProxy::Carry(int receiver, int station, const std::stop_token& stop)
{
    bool toStation = true;
    bool toReceiver = true;
    while ((toStation || toReceiver) && !stop.stop_requested() && !m_cutting) {
        const bool delaying = m_delaying && toReceiver;
        pollfd ends[] = {{toStation && !delaying ? receiver : -1, POLLIN, 0}, {toReceiver ? station : -1, POLLIN, 0}};
        ::poll(ends, 2, kPauseMs);
        if (ends[0].revents != 0)
            toStation = PassOn(receiver, station);
        if (ends[1].revents != 0)
            toReceiver = PassOn(station, receiver);

        int waiting = 0;
        ::ioctl(receiver, FIONREAD, &waiting);
        m_bytesUnderWay = waiting;
    }
    m_delaying = m_cutting = false;
}
