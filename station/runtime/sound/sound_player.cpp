#include "station/runtime/sound/sound_player.h"

#include "common/threads/event_thread.h"
#include "common/threads/mutexed.h"
#include "platform/leave_behind.h"
#include "platform/time/timer.h"

#include <QFileInfo>

#include <atomic>
#include <map>
#include <set>

using platform::SoundPath;

namespace {

constexpr auto kTurn = 300ms;
constexpr auto kLookPeriod = 30s;
constexpr auto kLookPeriodInSilence = 3s;
/// No sound takes so long to begin.
constexpr auto kLongestTurn = 5s;
constexpr auto kExitPatience = 500ms;

} // namespace

class SoundPlayer::Worker {
public:
    enum class Request { Play, Close };

    explicit Worker(MakeSoundOutput makeOutput) : m_makeOutput(std::move(makeOutput))
    {
        m_thread.Start();
        m_thread.Post([this] {
            m_output = m_makeOutput();
            m_turn = new platform::Timer([this] { DuringTurn([this] { CarryOutRequests(); }); }, m_thread.Context());
            m_look = new platform::Timer([this] { DuringTurn([this] { Look(); }); }, m_thread.Context());
            m_look->StartOnce(0ms);
        });
    }

    /// False when the thread hangs in the sound system and needs this object for good.
    bool Stop()
    {
        if (!m_quit.exchange(true))
            m_thread.Post([this] { m_output.reset(); });
        return m_thread.StopWithin(kExitPatience);
    }

    void Ask(const QString& path, Request request)
    {
        bool isFirst = false;
        m_requests.Update([&](auto& requests) {
            isFirst = requests.empty();
            requests[path] = request;
        });
        if (isFirst && !m_quit)
            m_thread.Post([this] { m_turn->StartOnce(kTurn - (platform::MonotonicNow() - m_firstTurn) % kTurn); });
    }

    SoundPath Path() const
    {
        const auto since = m_turnBegan.load();
        return since != 0ms && platform::MonotonicNow() - since > kLongestTurn ? SoundPath::Stuck : m_path.load();
    }

private:
    void DuringTurn(const std::function<void()>& work)
    {
        if (m_quit)
            return;
        m_turnBegan = platform::MonotonicNow();
        work();
        m_turnBegan = 0ms;
    }

    void CarryOutRequests()
    {
        Look();
        for (const auto& [path, request] : m_requests.Exchange({})) {
            if (m_quit)
                return;
            if (request == Request::Close) {
                m_unheard.erase(path);
                m_output->Close(path);
            } else if (QFileInfo(path).isFile()) {
                Play(path);
            }
        }
    }

    void Play(const QString& path)
    {
        if (m_path != SoundPath::Works)
            m_unheard.insert(path);
        // The thread would wait for that server even when another has taken its place.
        if (m_path != SoundPath::Stuck)
            m_output->Play(path);
    }

    void Look()
    {
        m_path = m_output->Path();
        if (m_path == SoundPath::Works) {
            for (const QString& path : std::exchange(m_unheard, {})) {
                m_output->Close(path); // It may still be playing into nothing.
                m_output->Play(path);
            }
        }
        m_look->StartOnce(m_path == SoundPath::Works ? kLookPeriod : kLookPeriodInSilence);
    }

    const MakeSoundOutput m_makeOutput;
    s_MutexedValue<std::map<QString, Request>> m_requests;
    std::atomic<bool> m_quit = false;
    std::atomic<SoundPath> m_path = SoundPath::Works;
    std::atomic<std::chrono::milliseconds> m_turnBegan{}; ///< 0 between the turns.
    const std::chrono::milliseconds m_firstTurn = platform::MonotonicNow();

    // For the thread alone.
    std::unique_ptr<SoundOutput> m_output;
    std::set<QString> m_unheard;
    platform::Timer* m_turn = nullptr; ///< Runs only while a request waits.
    platform::Timer* m_look = nullptr;

    EventThread m_thread{"sounds"};
};

SoundPlayer::SoundPlayer(MakeSoundOutput makeOutput) : m_worker(std::make_unique<Worker>(std::move(makeOutput))) {}

SoundPlayer::~SoundPlayer()
{
    if (!m_worker->Stop())
        platform::LeaveBehind(std::move(m_worker));
}

void SoundPlayer::Play(const QString& path)
{
    m_worker->Ask(path, Worker::Request::Play);
}

void SoundPlayer::Close(const QString& path)
{
    m_worker->Ask(path, Worker::Request::Close);
}

SoundPath SoundPlayer::Path() const
{
    return m_worker->Path();
}

void SoundPlayer::Stop()
{
    m_worker->Stop();
}
