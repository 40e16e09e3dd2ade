#pragma once

#include "common/threads/tick_timer.h"
#include "platform/time/sleep.h"
#include "station/runtime/hub.h"

/// Hands the messages that the workers have queued to processing. The queues take turns, so that a flood in one
/// does not let another overflow.
class MessageIntake : public StationPart {
public:
    explicit MessageIntake(const StationContext& station);

    /// `process` is false when it has not taken the message, which is then offered again.
    template <typename Queue, typename Process>
    void AddQueue(Queue& queue, Process process)
    {
        const auto takeOne = [&queue, process = std::move(process)] {
            const auto oldest = queue.Peek();
            if (!oldest || !process(*oldest))
                return false;
            queue.Pop();
            return true;
        };
        m_sources.push_back(
            {takeOne, [&queue] { return queue.Size(); }, [&queue] { return queue.TakeDroppedCount(); }});
    }

    /// For the stop: the senders have forgotten these messages, so they are processed whatever holds them.
    void TakeWhatIsLeft();

private:
    struct Source {
        std::function<bool()> takeOne;
        std::function<std::size_t()> size;
        std::function<std::size_t()> takeDroppedCount;
    };

    void TakeIntake(std::chrono::milliseconds budget);
    void NoticeSleep();
    std::size_t Backlog() const;
    void TidyUpAfterFlood();
    void ReportOverflows();
    void LogShownOnly();

    std::vector<Source> m_sources;
    std::size_t m_shownOnly = 0; ///< Taken while only the Loader works, and not counted in the log yet.
    bool m_flooded = false;
    std::chrono::milliseconds m_asleep = platform::TimeAsleep(); ///< As far as it has been counted.
    s_TickTimer m_reportPause = s_TickTimer::Expired(1min);
};
