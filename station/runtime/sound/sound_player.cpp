#include "station/runtime/sound/sound_player.h"

#include <QFileInfo>

namespace {

constexpr auto kTurn = 300ms;

} // namespace

SoundPlayer::SoundPlayer(MakeSoundOutput makeOutput) : m_makeOutput(std::move(makeOutput))
{
    m_thread.Start();
    m_thread.Call([this] { m_turn = new platform::Timer([this] { CarryOutRequests(); }, m_thread.Context()); });
}

void SoundPlayer::Stop()
{
    if (m_quit.exchange(true))
        return;
    m_thread.Post([this] { m_output.reset(); });
    m_thread.Stop();
}

void SoundPlayer::Ask(const QString& path, Request request)
{
    bool isFirst = false;
    m_requests.Update([&](auto& requests) {
        isFirst = requests.empty();
        requests[path] = request;
    });
    if (isFirst && !m_quit)
        m_thread.Post([this] { m_turn->StartOnce(kTurn - (platform::MonotonicNow() - m_firstTurn) % kTurn); });
}

void SoundPlayer::CarryOutRequests()
{
    for (const auto& [path, request] : m_requests.Exchange({})) {
        if (m_quit)
            return;
        if (request == Request::Play && QFileInfo(path).isFile()) {
            if (!m_output)
                m_output = m_makeOutput();
            m_output->Play(path);
        } else if (request == Request::Close && m_output) {
            m_output->Close(path);
        }
    }
}
