#include "station/network/workstations/workstation_link.h"

#include "platform/time/clock.h"

#include <future>

namespace {

// A peer that is further behind is dropped; it then logs in again and reloads what it has missed.
constexpr qint64 kSendCap = 10 * 1024 * 1024;

// The next piece of a file waits until the line is almost free, so an alarm is never queued behind more than one.
constexpr qint64 kRoomForNextPiece = kSendCap - 64 * 1024;

constexpr float kSilenceBeforePing = 0.8F;
constexpr auto kStopTime = 1000ms;

constexpr NetPacketReader::Limits kStrangerLimits{.packetSize = kMaxNetPacketSizeBeforeLogin,
                                                  .cost = 4 * qint64{kMaxNetPacketSizeBeforeLogin}};

} // namespace

WorkstationLink::WorkstationLink(const QString& threadName, quint8 ownNumber, NetMessQueue& intake)
    : CThread_link(threadName, {.sendCap = kSendCap}), m_ownNumber(ownNumber), m_intake(intake)
{
}

void WorkstationLink::Run()
{
    using Link = C_SOCKET_native_link;
    Link* engine = &Engine();
    connect(engine, &Link::Opened, engine, [this](s_native_conn_key connection) { m_peers[connection] = {}; });
    connect(engine, &Link::Received, engine,
            [this](s_native_conn_key connection, const QByteArray& bytes) { OnReceived(connection, bytes); });
    connect(engine, &Link::Sent, engine, [this](s_native_conn_key connection) { SendPieces(connection); });
    connect(engine, &Link::Closed, engine, [this](s_native_conn_key connection) { OnClosed(connection); });
    connect(engine, &Link::Checked, engine, [this] { KeepAlive(); });
}

void WorkstationLink::Finish()
{
    for (auto& [connection, peer] : m_peers)
        peer.outgoingFiles.clear();
    Engine().Flush(kStopTime);
    Engine().ReceiveFromAll();
}

void WorkstationLink::OnClosed(s_native_conn_key connection)
{
    m_peers.erase(connection);
    m_files.ForgetConnection(connection);
}

void WorkstationLink::Send(s_native_conn_key connection, e_netcmd command, const QByteArray& payload)
{
    Post([=, this] {
        if (LoggedInPeer(connection))
            Write(connection, command, payload);
    });
}

void WorkstationLink::Write(s_native_conn_key connection, e_netcmd command, const QByteArray& payload)
{
    const auto kind = command == e_netcmd_ws_account ? s_netpacket::Kind::Packed : s_netpacket::Kind::Plain;
    if (Engine().SendToClient(connection, s_netpacket{command, m_ownNumber, payload}.Build(kind)))
        m_peers.at(connection).sinceSent.Restart();
}

void WorkstationLink::WaitUntilSent(std::chrono::milliseconds limit)
{
    if (!IsRunning())
        return;
    const auto flushed = std::make_shared<std::promise<void>>();
    const std::future<void> done = flushed->get_future();
    Post([this, limit, flushed] {
        Engine().Flush(limit);
        flushed->set_value();
    });
    done.wait_for(limit);
}

void WorkstationLink::OnReceived(s_native_conn_key connection, const QByteArray& bytes)
{
    m_files.NoteBytes(connection);
    NetPacketReader& reader = m_peers.at(connection).reader;
    reader.Append(bytes);
    while (const auto packet = reader.Next(LoggedInPeer(connection) ? NetPacketReader::Limits{} : kStrangerLimits)) {
        Engine().TouchClient(connection, C_SOCKET_native_link::IdleTimer::Tail);
        if (!TakeLoginPacket(connection, *packet) && LoggedInPeer(connection) == packet->sender_ws)
            Dispatch(connection, *packet);
    }
}

void WorkstationLink::Dispatch(s_native_conn_key connection, const s_netpacket& packet)
{
    switch (packet.command) {
    case e_netcmd_mess:
        if (auto message = s_netmsg_MessFromPacket(packet); message && Admits(connection, *message)) {
            message->received = platform::LocalNow();
            m_intake.Push(*message, WhenFull::Refuse);
        }
        break;
    case e_netcmd_ping:
        Write(connection, e_netcmd_echo);
        break;
    case e_netcmd_file_ask:
        if (const auto ask = s_netmsg_FromText<s_netmsg_file_ask>(packet.payload); ask && !ask->file_uid.isNull())
            m_files.StoreAsk(connection, *ask);
        break;
    case e_netcmd_file_finish:
        if (const auto ask = s_netmsg_FromText<s_netmsg_file_ask>(packet.payload))
            CancelFile(connection, *ask);
        break;
    case e_netcmd_file_piece:
        if (const auto piece = s_netmsg_UnpackPiece(packet.payload))
            m_files.StorePiece(connection, *piece, MayPushPictures(packet.sender_ws));
        break;
    default:
        OnPacket(connection, packet);
    }
}

void WorkstationLink::KeepAlive()
{
    for (auto& [connection, peer] : m_peers) {
        if (!peer.reader.HasTail())
            Engine().TouchClient(connection, C_SOCKET_native_link::IdleTimer::Tail);
        // The side that only listens speaks too: the other's ping may be stuck behind a file on a slow line.
        const bool quiet = Engine().GetConnInfo(connection)->idle.traf.GetProgress() > kSilenceBeforePing ||
                           peer.sinceSent.IsExpired();
        if (quiet && LoggedInPeer(connection) && peer.sincePing.RestartIfExpired())
            Write(connection, e_netcmd_ping);
    }
}

s_netmsg_file_ask WorkstationLink::s_netmsg_SendFileAsk(s_native_conn_key connection, e_filename_index index,
                                                        const Json::Value& askValue)
{
    const s_netmsg_file_ask request{QUuid::createUuid(), index, askValue};
    m_files.Expect(connection, request);
    Send(connection, e_netcmd_file_ask, s_netmsg_ToText(request));
    return request;
}

void WorkstationLink::FinishFileAsk(s_native_conn_key connection, const s_netmsg_file_ask& request)
{
    m_files.Abandon(connection, request);
    Send(connection, e_netcmd_file_finish, s_netmsg_ToText(request.Bare()));
}

bool WorkstationLink::QueueFile(const s_netmsg_file_reply& file, bool replacing)
{
    if (file.bytes.size() > kMaxNetFileSize)
        return false;
    Post([this, replacing, connection = file.connection, transfer = s_file_send_state(file)] {
        if (!LoggedInPeer(connection))
            return;
        auto& waiting = m_peers.at(connection).outgoingFiles;
        std::erase_if(waiting, [&](const s_file_send_state& earlier) {
            return replacing && earlier.Request().m_fileindex == transfer.Request().m_fileindex;
        });
        waiting.push_back(transfer);
        SendPieces(connection);
    });
    return true;
}

void WorkstationLink::CancelFile(s_native_conn_key connection, const s_netmsg_file_ask& request)
{
    std::erase_if(m_peers.at(connection).outgoingFiles,
                  [&](const s_file_send_state& transfer) { return transfer.Request().IsSameRequest(request); });
}

void WorkstationLink::SendPieces(s_native_conn_key connection)
{
    auto& waiting = m_peers.at(connection).outgoingFiles;
    while (!waiting.empty() && Engine().SendRoom(connection) >= kRoomForNextPiece) {
        if (const auto piece = waiting.front().Next())
            Write(connection, e_netcmd_file_piece, s_netmsg_PackPiece(*piece));
        else
            waiting.pop_front();
    }
}
