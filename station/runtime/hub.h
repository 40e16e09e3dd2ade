#pragma once

#include "platform/time/timer.h"
#include "station/runtime/station_context.h"

#include <list>
#include <vector>

/// One concern of the running station. It joins the hub when it is constructed, and registers its periodic steps there.
/// The hub calls the parts in the order of their construction.
class StationPart {
public:
    explicit StationPart(const StationContext& station);
    virtual ~StationPart() = default;
    Q_DISABLE_COPY_MOVE(StationPart)

    /// Hands the settings to the part's workers: before `BeginWork`, and then once a second.
    virtual void ApplySettings() {}
    /// The start has succeeded, though perhaps without an operator or a database.
    virtual void BeginWork() {}
    /// The stop begins: accept no more messages from outside. Those already accepted are processed after this.
    virtual void StopInput() {}
    /// The last message has been processed and the database is about to close. May come without a `BeginWork`.
    virtual void EndWork() {}

protected:
    const StationContext m_station;
};

/// In which phases of the station a periodic step runs.
enum class During {
    Work,
    WorkOrLoader, ///< Also while only the Loader works.
};

/// Drives the parts on the GUI thread, from the workstation's start to its stop.
///
/// Every step has a timer of its own. A step is never entered again while it runs, and one that runs the event loop
/// holds up no other, so alarms go on being taken in. No step runs while someone has a transaction open, because what
/// it wrote would share that transaction's fate.
class Hub {
public:
    static constexpr auto kTick = platform::Timer::kBeat;

    explicit Hub(const StationState& state);

    void Join(StationPart& part) { m_parts.push_back(&part); }
    /// For a part's constructor. The step first runs one period after the work has begun, on the beat.
    void Every(std::chrono::milliseconds period, During phases, std::function<void()> step);

    void ApplySettings();
    void BeginWork();
    /// Also stops the steps.
    void StopInput();
    void EndWork();

private:
    struct Step {
        Step(std::chrono::milliseconds period, During phases, std::function<void()> run)
            : period(period), phases(phases), timer(std::move(run))
        {
        }

        std::chrono::milliseconds period;
        During phases;
        platform::Timer timer;
    };

    const StationState& m_state;
    std::vector<StationPart*> m_parts;
    std::list<Step> m_steps;
};
