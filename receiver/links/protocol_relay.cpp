#include "receiver/links/protocol_relay.h"

#include <QDebug>

namespace {

constexpr auto kConnectTimeout = 7s;
constexpr auto kSilenceTimeout = 60s;
// At its pace a serial line may need a quarter of an hour for a full queue, and the device ports are already closed.
constexpr auto kSerialDrainTime = 2s;
// A peer that has taken nothing for this long is no longer one that keeps reading.
constexpr auto kStallTime = 10s;
constexpr char kContactIdHeartbeat[] = "1011           @    \x14";

} // namespace

CProtocolRelay_thread::CProtocolRelay_thread(QString name, QByteArray serialHeartbeat)
    : CLinkClientThread(kConnectTimeout, kSilenceTimeout), m_name(std::move(name)),
      m_serialHeartbeat(std::move(serialHeartbeat)), m_stallTimer(kStallTime)
{
    // Not WakeOnPush: this queue goes before the base class would let go of it.
    m_out_queue.SetOnPush([this] { Wake(); });
}

CProtocolRelay_thread::~CProtocolRelay_thread()
{
    Stop();
}

void CProtocolRelay_thread::SetLink(const s_relay_link& link, std::chrono::milliseconds sendInterval)
{
    const Settings settings{link, sendInterval};
    if (m_settings.Exchange(settings) == settings)
        return;
    // In this order no connection is made to an address that was never meant to be used.
    if (link.mode != e_relay_mode::Tcp)
        SetSwitch(false);
    SetEndpoint({link.tcp_host, link.tcp_port});
    SetSwitch(link.mode == e_relay_mode::Tcp);
    Wake();
}

void CProtocolRelay_thread::AllowBacklog(std::size_t backlog)
{
    m_out_queue.SetMaximum(kQueueSize + (IsConnected() && !m_peerStalled ? backlog : 0));
}

void CProtocolRelay_thread::OnSwitchChanged()
{
    if (!IsSwitchedOn())
        qDebug().noquote() << m_name + "::run_tcp()  done";
}

void CProtocolRelay_thread::OnLoopStep()
{
    const Settings settings = m_settings.Get();
    if (settings.link.mode == e_relay_mode::Com)
        ServeSerial(settings);
    else
        CloseSerial();
    if (IsSwitchedOn())
        ServeTcp();
}

void CProtocolRelay_thread::OnSocketsClosed(const SockUids&)
{
    m_peerStalled = false;
    m_confirmedBytes = 0;
}

void CProtocolRelay_thread::OnStopping()
{
    if (m_serialLine)
        m_serialLine->Drain(kSerialDrainTime);
    else
        CLinkClientThread::OnStopping();
    CloseSerial();
}

void CProtocolRelay_thread::OnRunDone()
{
    qDebug().noquote() << m_name + "::run()  done";
}

bool CProtocolRelay_thread::SendOldest()
{
    const auto entry = m_out_queue.TakeOldest();
    return entry && Connection().Write(*entry);
}

void CProtocolRelay_thread::ServeTcp()
{
    ReportTarget(m_name + " m_CLIENTsocket close() - settings have changed",
                 m_name + " - m_CLIENTsocket invalid host or port");
    DiscardInput();
    Connection().WriteIfSilent(Connection().Uid());
    WatchPeersReading();
    SendQueued();
}

void CProtocolRelay_thread::WatchPeersReading()
{
    const auto socket = Connection().GetSockInfo(Connection().Uid());
    if (!socket)
        return;
    const qint64 unconfirmed = Connection().WaitForDelivery(Connection().Uid(), 0ms);
    const qint64 confirmed = static_cast<qint64>(socket->bytesSent) - unconfirmed;
    if (std::exchange(m_confirmedBytes, confirmed) != confirmed || unconfirmed == 0)
        m_stallTimer.Restart();
    m_peerStalled = m_stallTimer.IsExpired();
}

void CProtocolRelay_thread::ServeSerial(const Settings& settings)
{
    if (!m_serialLine)
        m_serialLine.emplace(m_name, m_serialHeartbeat, m_out_queue, Waker());
    NextPassWithin(m_serialLine->Step(settings.link, settings.sendInterval));
    m_is_com_open = m_serialLine->IsOpen();
}

void CProtocolRelay_thread::CloseSerial()
{
    if (!m_serialLine)
        return;
    m_serialLine.reset();
    m_is_com_open = false;
    qDebug().noquote() << m_name + "::run_com()  done";
}

CRetransCID_thread::CRetransCID_thread() : CProtocolRelay_thread("CRetransCID_thread", kContactIdHeartbeat) {}

CRetransKYR2000_thread::CRetransKYR2000_thread() : CProtocolRelay_thread("CRetransKYR2000_thread", {}) {}
