#include "receiver/devices/udp_device_server.h"

#include <QNetworkProxy>
#include <QUdpSocket>

namespace {

constexpr auto kBindRetryPeriod = 1s;
constexpr int kLongestDatagram = 20000;

// Under a flood the loop must still get round to its settings.
constexpr int kDatagramsPerPass = 256;

// After a power cut a whole district reports at once. The system may grant less.
constexpr int kSystemBufferSize = 4 << 20;

} // namespace

C_UDP_devices_server_thread::C_UDP_devices_server_thread(s_shared_state& shared, s_device_sessions& sessions, int index)
    : m_index(index), m_intake(shared, sessions, e_transport::Udp, index), m_readBuffer(kLongestDatagram, 0)
{
}

C_UDP_devices_server_thread::~C_UDP_devices_server_thread()
{
    Stop();
}

void C_UDP_devices_server_thread::run()
{
    auto bindTimer = s_TickTimer::Expired(kBindRetryPeriod);
    auto sleepTime = 0ms;
    do {
        if (m_intake.RefreshSettings()) {
            qDebug("udp server [%d] RecreateUDPsock() - settings have changed", m_index);
            Unbind();
            bindTimer.ForceExpired();
        }
        sleepTime = m_intake.TimeToRefresh();
        if (!m_socket && m_intake.Port() != 0) {
            if (bindTimer.RestartIfExpired())
                Bind();
            sleepTime = std::min(sleepTime, bindTimer.TimeToExpiry());
        }
        if (m_socket)
            ReadDatagrams();
    } while (WaitForWork(sleepTime));
    Unbind();
    qDebug("C_UDP_devices_server_thread::run()  done");
}

void C_UDP_devices_server_thread::Bind()
{
    auto socket = std::make_unique<QUdpSocket>();
    socket->setProxy(QNetworkProxy::NoProxy);
    const bool bound = socket->bind(QHostAddress::AnyIPv4, m_intake.Port());
    qDebug("udp server [%d] - bind - %s", m_index, bound ? "ok" : "false");
    m_portRefused = !bound;
    if (!bound)
        return;
    socket->setSocketOption(QAbstractSocket::ReceiveBufferSizeSocketOption, kSystemBufferSize);
    connect(socket.get(), &QUdpSocket::readyRead, socket.get(), [this] { Wake(); });
    m_socket = std::move(socket);
    m_bound = true;
}

void C_UDP_devices_server_thread::Unbind()
{
    m_socket.reset();
    m_bound = false;
    m_portRefused = false;
}

void C_UDP_devices_server_thread::ReadDatagrams()
{
    // An empty datagram is pending too, and blocks the port until it is read.
    for (int count = 0; m_socket->hasPendingDatagrams(); ++count) {
        if (count == kDatagramsPerPass || isInterruptionRequested()) {
            Wake();
            return;
        }
        PacketOrigin origin;
        const qint64 size =
            m_socket->readDatagram(m_readBuffer.data(), m_readBuffer.size(), &origin.host, &origin.port);
        if (size > 0)
            DecodeDatagram({m_readBuffer.constData(), static_cast<std::size_t>(size)}, origin);
    }
}

void C_UDP_devices_server_thread::DecodeDatagram(std::string_view datagram, const PacketOrigin& origin)
{
    constexpr bool kEnded = true;
    PacketFinder finder;
    while (!datagram.empty()) {
        const s_decode_result result = m_intake.DecodeDeviceBuffer(datagram, kEnded, finder, origin);
        if (!result.answer.isEmpty())
            m_socket->writeDatagram(result.answer, origin.host, origin.port);
        datagram.remove_prefix(result.end);
    }
}
