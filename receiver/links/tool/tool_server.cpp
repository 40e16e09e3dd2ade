#include "receiver/links/tool/tool_server.h"

#include "receiver/links/tool/tool_frames.h"
#include "receiver/transport/shared_state.h"

namespace {

constexpr s_tcp_limits kLimits{
    .receiveMaximum = 5 << 20, .sendMaximum = 5 << 20, .staleTimeout = 3s, .silenceTimeout = 60s, .dropVanished = true};
constexpr std::size_t kLongestFrame = 1 << 20;

} // namespace

CProgrAppServer_thread::CProgrAppServer_thread(s_shared_state& shared, const s_device_sessions& sessions)
    : m_dispatcher(shared, sessions)
{
    SetLimits(kLimits);
    WakeOnPush(shared.deviceRawData);
}

CProgrAppServer_thread::~CProgrAppServer_thread()
{
    Stop();
}

void CProgrAppServer_thread::SetPort(quint16 port)
{
    if (isRunning() && port != Endpoint().port)
        qDebug("tcp server [CProgrAppServer_thread] close() - settings have changed");
    SetEndpoint({.port = port, .maxConnections = kMaxConnections});
    SetSwitch(port != 0);
}

void CProgrAppServer_thread::OnLoopStep()
{
    for (const SOCK_UID uid : Host().GetAllSockUids())
        ServeConnection(uid);
    ForwardDeviceData();
}

void CProgrAppServer_thread::OnSocketsClosed(const SockUids& uids)
{
    for (const SOCK_UID uid : uids)
        m_searched.erase(uid);
}

void CProgrAppServer_thread::OnRunDone()
{
    qDebug("CProgrAppServer_thread::run()  done");
}

/// One frame a pass, so that a busy connection cannot starve the others.
void CProgrAppServer_thread::ServeConnection(SOCK_UID uid)
{
    const std::string_view bytes = Host().ViewReceived(uid).substr(0, kLongestFrame);
    const auto input = QByteArray::fromRawData(bytes.data(), static_cast<int>(bytes.size()));
    const bool ended = !Host().IsConnected(uid);
    int& searched = m_searched[uid];
    const s_tool_frame frame = ExtractToolFrame(input, searched);
    searched = frame.consumed > 0 ? 0 : input.size();
    if (const auto answer = m_dispatcher.FarprogDispatch(uid, frame.message))
        Host().WriteToSock(uid, MakeToolFrame(*answer));

    if (frame.consumed > 0)
        Host().DropReceived(uid, frame.consumed);
    else if (ended)
        Host().DropReceived(uid);
    else if (Host().GetSockTimersState(uid).stale)
        Host().DropReceived(uid, 1); // Without its first byte the rest of a frame that never ends is garbage.
    Host().WriteIfSilent(uid);
}

void CProgrAppServer_thread::ForwardDeviceData()
{
    const SOCK_UID tool = m_dispatcher.ToolUid();
    if (!Host().IsConnected(tool) || Host().UnsentBytes(tool) >= kLimits.sendMaximum)
        return;
    if (const auto piece = m_dispatcher.TakeDeviceData()) {
        Host().WriteToSock(tool, MakeToolFrame(*piece));
        NextPassWithin(0ms);
    }
}
