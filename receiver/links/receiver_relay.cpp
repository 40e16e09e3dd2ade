#include "receiver/links/receiver_relay.h"

#include "receiver/transport/packet_queue.h"

namespace {

constexpr auto kConnectTimeout = 8s;
constexpr auto kSilenceTimeout = 65535s;
constexpr auto kWaitingReportPeriod = 60s;

} // namespace

CRetrToIpReceiver_thread::CRetrToIpReceiver_thread(s_packet_queue& buffer)
    : CLinkClientThread(kConnectTimeout, kSilenceTimeout), m_buffer(buffer),
      m_waitingTimer(s_TickTimer::Expired(kWaitingReportPeriod))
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
    } else if (!IsSwitchedOn() || !HasTarget()) {
        m_buffer.Clear();
    } else if (const std::size_t waiting = m_buffer.Size(); waiting > 0 && m_waitingTimer.RestartIfExpired()) {
        qDebug("the other receiver is not connected: %zu messages wait", waiting);
    }
}

/// Whole packets only: a connection that began inside one would stall the other receiver.
bool CRetrToIpReceiver_thread::SendOldest()
{
    const auto packet = m_buffer.TakeOldest();
    return packet && Connection().Write(*packet);
}
