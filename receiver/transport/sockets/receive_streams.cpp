#include "receiver/transport/sockets/receive_streams.h"

#include "receiver/transport/loop_waker.h"

CTcpServerVyx_streams::CTcpServerVyx_streams(const s_tcp_limits& limits, CLoopWaker& waker)
    : m_limits(limits), m_waker(waker)
{
}

QByteArray CTcpServerVyx_streams::PeekReceived(SOCK_UID uid, std::size_t count)
{
    s_stream* const stream = FindStream(uid);
    if (!stream)
        return {};
    stream->seen = true;
    return stream->bytes.Peek(count);
}

std::string_view CTcpServerVyx_streams::ViewReceived(SOCK_UID uid) const
{
    const s_stream* const stream = FindStream(uid);
    return stream ? stream->bytes.View() : std::string_view();
}

void CTcpServerVyx_streams::DropReceived(SOCK_UID uid, std::size_t count)
{
    s_stream* const stream = FindStream(uid);
    if (!stream)
        return;
    stream->staleTimer.Restart();
    if (count == 0)
        return;

    const bool wasFull = stream->bytes.Size() >= m_limits.receiveMaximum;
    stream->bytes.Drop(count);
    stream->seen = false;
    // No socket event will come for the rest, nor for bytes that found no room.
    if (wasFull || !stream->bytes.IsEmpty())
        m_waker.Wake();
}

std::size_t CTcpServerVyx_streams::ReceivedSize(SOCK_UID uid) const
{
    const s_stream* const stream = FindStream(uid);
    return stream ? stream->bytes.Size() : 0;
}

s_sock_timers_state CTcpServerVyx_streams::GetSockTimersState(SOCK_UID uid) const
{
    const s_stream* const stream = FindStream(uid);
    if (!stream)
        return {};
    const auto percent = [](const s_TickTimer& timer) { return int(timer.GetProgress() * 100); };
    const bool waiting = !stream->bytes.IsEmpty();
    return {.stale = waiting && stream->staleTimer.IsExpired(),
            .silent = stream->silenceTimer.IsExpired(),
            .stalePercent = waiting ? percent(stream->staleTimer) : 0,
            .silencePercent = percent(stream->silenceTimer)};
}

void CTcpServerVyx_streams::RestartSilenceTimer(SOCK_UID uid)
{
    if (s_stream* const stream = FindStream(uid))
        stream->silenceTimer.Restart();
}

void CTcpServerVyx_streams::ApplyTimeouts(const s_tcp_limits& limits)
{
    if (limits.staleTimeout == m_limits.staleTimeout && limits.silenceTimeout == m_limits.silenceTimeout)
        return;
    m_limits.staleTimeout = limits.staleTimeout;
    m_limits.silenceTimeout = limits.silenceTimeout;
    for (auto& [uid, stream] : m_streams) {
        stream.staleTimer.Start(limits.staleTimeout);
        stream.silenceTimer.Start(limits.silenceTimeout);
    }
}

void CTcpServerVyx_streams::RegisterSock(SOCK_UID uid)
{
    m_streams.insert_or_assign(uid, s_stream{s_bounded_bytes(m_limits.receiveMaximum),
                                             s_TickTimer(m_limits.staleTimeout), s_TickTimer(m_limits.silenceTimeout)});
}

void CTcpServerVyx_streams::RemoveSock(SOCK_UID uid)
{
    m_streams.erase(uid);
    m_withNews.erase(uid);
}

std::size_t CTcpServerVyx_streams::RoomLeft(SOCK_UID uid) const
{
    return m_limits.receiveMaximum - ReceivedSize(uid);
}

void CTcpServerVyx_streams::AppendReceived(SOCK_UID uid, const QByteArray& bytes)
{
    s_stream& stream = m_streams.at(uid);
    if (stream.bytes.IsEmpty())
        stream.staleTimer.Restart();
    stream.silenceTimer.Restart();
    stream.bytes.Append(bytes);
    stream.seen = false;
    m_withNews.insert(uid);
}

bool CTcpServerVyx_streams::OwnerIsDoneWith(SOCK_UID uid) const
{
    const s_stream& stream = m_streams.at(uid);
    return stream.bytes.IsEmpty() || stream.seen || stream.staleTimer.IsExpired();
}

CTcpServerVyx_streams::s_stream* CTcpServerVyx_streams::FindStream(SOCK_UID uid)
{
    const auto found = m_streams.find(uid);
    return found == m_streams.end() ? nullptr : &found->second;
}

const CTcpServerVyx_streams::s_stream* CTcpServerVyx_streams::FindStream(SOCK_UID uid) const
{
    const auto found = m_streams.find(uid);
    return found == m_streams.end() ? nullptr : &found->second;
}
