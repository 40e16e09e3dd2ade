#include "receiver/links/receiver_relay.h"

#include "receiver/transport/packet_queue.h"

namespace {

constexpr auto kConnectTimeout = 8s;
constexpr auto kSilenceTimeout = 65535s;
constexpr auto kMissedReportPeriod = 10s;

} // namespace

CRetrToIpReceiver_thread::CRetrToIpReceiver_thread(s_packet_queue& buffer)
    : CLinkClientThread(kConnectTimeout, kSilenceTimeout), m_buffer(buffer),
      m_missedTimer(s_TickTimer::Expired(kMissedReportPeriod))
{
    WakeOnPush(m_buffer);
}

CRetrToIpReceiver_thread::~CRetrToIpReceiver_thread()
{
    Stop();
}

void CRetrToIpReceiver_thread::OnRunStart()
{
    qDebug("CRetrToIpReceiver_thread::run()  start");
}

void CRetrToIpReceiver_thread::OnRunDone()
{
    qDebug("CRetrToIpReceiver_thread::run()  done");
}

void CRetrToIpReceiver_thread::OnLoopStep()
{
    DiscardInput();
    if (Connection().IsConnected()) {
        Connection().WriteIfSilent(Connection().Uid(), QByteArray(1, '\0'));
        SendQueued();
    } else if (const std::size_t dropped = m_buffer.Clear(); IsSwitchedOn() && HasTarget()) {
        m_missed += dropped;
    }

    if (m_missed > 0 && m_missedTimer.RestartIfExpired())
        qDebug("the other receiver is not connected: %zu messages were not relayed", std::exchange(m_missed, 0));
}

/// Whole packets only: a connection that began inside one would stall the other receiver.
bool CRetrToIpReceiver_thread::SendOldest()
{
    const auto packet = m_buffer.TakeOldest();
    return packet && Connection().Write(*packet);
}
