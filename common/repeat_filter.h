#pragma once

#include "common/report.h"
#include "platform/time/sleep.h"

#include <algorithm>
#include <functional>
#include <map>
#include <vector>

/// Without room for more, a filter lets all others through.
constexpr std::size_t kMostRepeatKeys = 100000;

enum class RepeatVerdict {
    New,
    Repeated,     ///< `TakeLastWords` may yet return it.
    MapFull,      ///< New, and could not be remembered.
    TimeWentBack, ///< Equal to a remembered one, but older by its device's clock.
};

/// Recognises the copies of a report: a device sends it until it is acknowledged, and over each of its channels.
///
/// What has been taken back since is new again, but only once in a window, or a flapping zone would flood everybody.
/// Further reports of it wait for the end of the window, and the last word is then passed on.
///
/// `Key` is what makes two reports equal, and `Message` what the owner passes on. For one thread.
template <typename Key, typename Message>
class RepeatFilter {
public:
    using Duration = std::chrono::milliseconds;

    struct Report {
        Key key;
        std::optional<Duration> time; ///< The device's, or else that of the arrival. An unknown one is in the window.
        ReportOrigin origin;
        ReportedState state;
    };

    struct Result {
        RepeatVerdict verdict;
        std::vector<Message> lastWords = {}; ///< To be passed on before the report.
    };

    /// The window counts, by the device's clock, from the last equal report that was passed on.
    Result Check(const Report& report, Duration window, const Message& message)
    {
        const auto known = m_entries.find(report.key);
        if (known == m_entries.end())
            return m_entries.size() < kMostRepeatKeys ? BeginSeries(report, window) : Result{RepeatVerdict::MapFull};

        Entry& entry = known->second;
        if (IsLate(entry, report))
            return Ignore(entry, report);
        if (Now() > entry.lifeEnd)
            return BeginSeries(report, window);
        const auto since = [&report](const std::optional<Duration>& time) {
            return report.time && time ? *report.time - *time : Duration(0);
        };
        // A radio message has the time of its arrival, and its copy over a network the device's own, earlier one.
        const bool isSameClock = report.origin.deviceTime.has_value() == entry.isDeviceTime;
        if (isSameClock && since(entry.firstTime) < Duration(0))
            return {RepeatVerdict::TimeWentBack};
        return since(entry.last.said) < window ? CheckAgain(entry, report, window, message)
                                               : BeginSeries(report, window);
    }

    /// Takes the report for new, whatever is remembered.
    Result BeginSeries(const Report& report, Duration window)
    {
        const Entry entry{.firstTime = report.time, .isDeviceTime = report.origin.deviceTime.has_value()};
        return PassOn(m_entries[report.key] = entry, report, window);
    }

    /// Call it every second. Forgets what is over, and returns the last words of the windows that have ended.
    std::vector<Message> TakeLastWords() { return TakeLastWordsBy(Now()); }
    /// For the exit: does not wait for the ends of the windows.
    std::vector<Message> TakeAllLastWords() { return TakeLastWordsBy(Duration::max()); }
    /// Before it is armed or disarmed. What is still unclear by then counts as a late copy, unless it is a fire or a
    /// fault, which lasts.
    std::vector<Message> TakeLastWordsOf(const s_object_address& object)
    {
        std::vector<Message> lastWords = TakeClearWordsOf(object);
        std::erase_if(m_waiting[object], [](const Waiting& old) {
            return old.report.state.isBurglary || old.report.state.kind != ReportedState::Ordinary;
        });
        // It may be the operator who arms it again, and he sends no report.
        m_subjects.erase(AnyOf(ReportedState::Disarming, object));
        return lastWords;
    }
    std::vector<Message> TakeLastWordsBefore(const ReportedState& state)
    {
        // The station knows which "4+2" codes arm.
        const bool isNoArming = state.isVague && state.isDisarmed && state.kind == ReportedState::Ordinary;
        if (state.kind == ReportedState::Periodic || isNoArming)
            return TakeClearWordsOf(state.subject.object);
        return state.MayArm() ? TakeLastWordsOf(state.subject.object) : std::vector<Message>();
    }

    /// What waits follows its object to another number.
    void Renumber(const s_object_address& from, const s_object_address& to, const std::function<void(Message&)>& change)
    {
        for (Waiting& next : std::exchange(m_waiting[from], {})) {
            change(next.message);
            m_waiting[to].push_back(std::move(next));
        }
    }

private:
    static constexpr std::size_t kMostWaiting = 256; ///< Of one object, for each of its zones.
    static constexpr Duration kLatestCopy{30000};
    static constexpr Duration kClockTolerance{5000};      ///< The receiver keeps the devices' clocks right to that.
    static constexpr Duration kFastClockTolerance{15000}; ///< Where the receiver's own clock is ahead of ours.
    static constexpr Duration kLatestRadioCopy{10000};    ///< Devices send a message three times or so, seconds apart.

    /// With the computer's sleep, or an alarm could pass for a repeat of yesterday's.
    static Duration Now() { return platform::MonotonicNowWithSleep(); }

    /// A report that was passed on.
    struct Word {
        std::uint64_t order = 0;
        std::uint32_t says = 0;
        ReportOrigin origin;
        Duration time = Duration::min(); ///< By our own clock.
        std::optional<Duration> said;    ///< As the report has it.
    };

    /// The reports that are equal.
    struct Entry {
        std::optional<Duration> firstTime;
        bool isDeviceTime = false; ///< The first time. Otherwise it is that of the arrival.
        Word last;
        Duration lifeEnd{};                   ///< By our own clock.
        Duration windowEnd = Duration::min(); ///< Until then it can be news once more.
        bool wasNewsAgain = false;
    };

    struct Subject {
        Word last;
        Word lastOther; ///< The last that did not say the same.
        Duration lifeEnd{};

        const Word& LastAgainst(std::uint32_t says) const { return last.says != says ? last : lastOther; }
    };

    struct Waiting {
        Report report;
        Duration window;
        Duration due;
        bool isUnclear; ///< Perhaps only a late copy.
        Message message;
    };

    enum class Case { Copy, PerhapsCopy, Later, Now };

    /// A report beside the last equal one that was told, whose window still runs. It is news if something has changed
    /// in between: the object was armed, or another report has taken the first one back.
    class Comparison {
    public:
        Comparison(RepeatFilter& filter, const Entry& entry, const Report& report)
            : m_entry(entry), m_report(report), m_state(report.state), m_arming(filter.LastArming(report.state)),
              m_disarming(filter.LastDisarming(report.state)),
              m_told(filter.m_subjects[report.state.subject].LastAgainst(report.state.says)),
              m_waiting(filter.LastWaiting(report.state)), m_sinceTold(Now() - entry.last.time)
        {
        }

        Case Verdict() const
        {
            if (IsFirstSinceArming() || IsAfterLateOpposite())
                return Case::Now;
            if (IsFromBeforeDisarming() || !(AnswersWaiting() || IsTakenBack()))
                return Case::Copy;
            const Kinship kinship = KinshipSince(Answered());
            if (kinship == Kinship::New || (kinship == Kinship::Unclear && m_state.kind == ReportedState::Link))
                return IsTakenBack() && !IsTooSoon() ? Case::Now : Case::Later;
            return kinship == Kinship::Unclear && MayCount() ? Case::PerhapsCopy : Case::Copy;
        }

    private:
        bool AnswersWaiting() const { return m_waiting && m_waiting->report.state.says != m_state.says; }
        bool IsTakenBack() const { return m_told.order > m_entry.last.order; }
        const ReportOrigin& Answered() const
        {
            if (AnswersWaiting())
                return m_waiting->report.origin;
            return m_told.origin;
        }

        /// A report after an arming is another one, even where nobody has told the end of the first. But a late copy of
        /// a disarmed panel's test must not disarm the object.
        bool IsFirstSinceArming() const
        {
            const bool isLateTest =
                m_report.origin.isRadio && m_state.kind == ReportedState::Periodic && m_sinceTold <= kLatestCopy;
            return m_arming.order > m_entry.last.order && !isLateTest && KinshipSince(m_arming.origin) == Kinship::New;
        }

        /// A channel that had no link tells first whether the object was armed before, and that is news once its window
        /// is over. So its copy of the present state must count too. Both come another way than what was told first:
        /// otherwise the times may only differ since the device's clock has been corrected in between.
        bool IsAfterLateOpposite() const
        {
            const bool arms = m_state.kind == ReportedState::Arming;
            const Word& opposite = arms ? m_disarming : m_arming;
            const auto cameAnotherWay = [this](const ReportOrigin& origin) {
                return origin.channel != m_entry.last.origin.channel;
            };
            return (arms || m_state.kind == ReportedState::Disarming) && opposite.order > m_entry.last.order &&
                   cameAnotherWay(opposite.origin) && cameAnotherWay(m_report.origin) && opposite.origin.deviceTime &&
                   m_report.origin.deviceTime > opposite.origin.deviceTime;
        }

        /// Once somebody has come home, a doubtful burglary alarm is a late copy.
        bool IsFromBeforeDisarming() const
        {
            return m_state.isBurglary && m_disarming.order > std::max(m_entry.last.order, m_arming.order) &&
                   KinshipSince(m_disarming.origin) == Kinship::Unclear;
        }

        Kinship KinshipSince(const ReportOrigin& since) const
        {
            const Kinship kinship = KinshipOf(m_report.origin, m_entry.last.origin, since);
            if (kinship == Kinship::New && IsDoubtful())
                return Kinship::Unclear;
            // The windows of "4+2" codes are longer than copies take over another channel.
            const bool isTooLate = m_state.isVague && !m_report.origin.deviceTime && m_sinceTold > kLatestCopy;
            return kinship == Kinship::Unclear && isTooLate ? Kinship::New : kinship;
        }

        /// Nothing tells the late copy of a radio message from the next report. Armings must not wait for that, nor an
        /// alarm after them that nobody has taken back.
        bool IsDoubtful() const
        {
            return m_report.origin.isRadio && m_state.kind == ReportedState::Ordinary && !m_state.isVague &&
                   m_sinceTold <= kLatestRadioCopy &&
                   (AnswersWaiting() || IsTakenBack() || m_state.says == ReportedState::kCalm);
        }

        bool IsTooSoon() const
        {
            return m_state.kind == ReportedState::Ordinary && m_entry.wasNewsAgain && Now() <= m_entry.windowEnd;
        }

        /// When in doubt, the alarm stands, and only what may be a late copy of its end takes it back: one that came
        /// the same way, or another repeater's copy of an older end would put out a fire.
        bool MayCount() const
        {
            const bool isSameWay = m_report.origin.channel == Answered().channel;
            const bool waitsAlready = m_waiting && m_waiting->report.key == m_report.key;
            const bool stands = m_state.says != ReportedState::kCalm
                                    ? !waitsAlready
                                    : AnswersWaiting() && m_waiting->isUnclear && isSameWay;
            return !m_state.isVague && (stands || (IsDoubtful() && isSameWay));
        }

        const Entry& m_entry;
        const Report& m_report;
        const ReportedState& m_state;
        const Word& m_arming;
        const Word& m_disarming;
        const Word& m_told;             ///< The last about the subject that says otherwise.
        const Waiting* const m_waiting; ///< The last that waits about it.
        const Duration m_sinceTold;
    };

    /// Whichever way the object is armed, or disarmed.
    static ReportSubject AnyOf(ReportedState::Kind kind, const s_object_address& object) { return {object, ~0u, kind}; }
    const Word& LastArming(const ReportedState& state)
    {
        return m_subjects[AnyOf(ReportedState::Arming, state.subject.object)].last;
    }
    const Word& LastDisarming(const ReportedState& state)
    {
        return m_subjects[AnyOf(ReportedState::Disarming, state.subject.object)].last;
    }

    /// A late copy must not sound for somebody who has come home. But over radio the copies of a disarming and of a
    /// quick arming come mixed, so after an arming the alarm may be a burglar's until one has been told.
    bool IsLate(const Entry& entry, const Report& report)
    {
        const ReportedState& state = report.state;
        if (!state.isBurglary || !state.isDisarmed)
            return false;
        const Word& arming = LastArming(state);
        const Word& disarming = LastDisarming(state);
        // A disarming by radio overtakes what the device has said before it over a network.
        const bool isFast = report.time > Duration(platform::UtcNow().addSecs(1).toMSecsSinceEpoch());
        const bool isSaidAfter =
            report.time > disarming.said.value_or(Duration(0)) + (isFast ? kFastClockTolerance : kClockTolerance);
        const bool isOvertaken = report.origin.isRadio || (disarming.origin.isRadio && !isSaidAfter);
        return isOvertaken && entry.last.order > arming.order && disarming.order > entry.last.order &&
               Now() <= disarming.time + kLatestCopy;
    }

    static Result Ignore(Entry& entry, const Report& copy)
    {
        // A control panel's message has neither a time nor a number; its copy over a network tells them.
        if (copy.origin.deviceTime && entry.last.origin.isRadio && entry.last.origin.packet == 0)
            entry.last.origin = copy.origin;
        return {RepeatVerdict::Repeated};
    }

    Result CheckAgain(Entry& entry, const Report& report, Duration window, const Message& message)
    {
        const Case news = Comparison(*this, entry, report).Verdict();
        if (news == Case::Copy)
            return Ignore(entry, report);
        const bool isUnclear = news == Case::PerhapsCopy;
        std::vector<Waiting>& waiting = Settle(report, isUnclear);
        if (news == Case::Now || waiting.size() >= kMostWaiting)
            return PassOn(entry, report, window);
        // It may never be told, but it has late copies too.
        if (!isUnclear)
            entry.last.origin = report.origin;
        waiting.push_back({report, window, isUnclear ? entry.lifeEnd : entry.windowEnd, isUnclear, message});
        return {RepeatVerdict::Repeated};
    }

    /// Among the "4+2" codes of an object, those of other zones may have come since the one that the report answers.
    const Waiting* LastWaiting(const ReportedState& state)
    {
        const std::vector<Waiting>& waiting = m_waiting[state.subject.object];
        const auto last = std::find_if(waiting.rbegin(), waiting.rend(), [&state](const Waiting& old) {
            const ReportedState& other = old.report.state;
            return other.subject == state.subject && !(state.isVague && other.says == state.says);
        });
        return last != waiting.rend() ? &*last : nullptr;
    }

    /// Drops what the report repeats or takes back. Returns what else waits about the object.
    std::vector<Waiting>& Settle(const Report& by, bool isUnclear)
    {
        std::vector<Waiting>& waiting = m_waiting[by.state.subject.object];
        std::erase_if(waiting, [&by, isUnclear](const Waiting& old) {
            const ReportedState& state = old.report.state;
            const bool isAnswered = !state.isVague && state.subject == by.state.subject && state.says != by.state.says;
            return old.report.key == by.key || (isAnswered && (old.isUnclear || !isUnclear));
        });
        return waiting;
    }

    Result PassOn(Entry& entry, const Report& report, Duration window)
    {
        Result result{RepeatVerdict::New};
        Settle(report, false);
        result.lastWords = TakeLastWordsBefore(report.state);
        Remember(entry, report, window);
        return result;
    }

    void Remember(Entry& entry, const Report& report, Duration window)
    {
        const Duration now = Now();
        entry.last = {++m_order, report.state.says, report.origin, now, report.time};
        entry.lifeEnd = now + window;
        entry.wasNewsAgain = now <= entry.windowEnd;
        if (!entry.wasNewsAgain)
            entry.windowEnd = entry.lifeEnd;
        Subject& subject = m_subjects[report.state.subject];
        if (subject.last.says != entry.last.says)
            subject.lastOther = subject.last;
        subject.last = entry.last;
        subject.lifeEnd = entry.lifeEnd;
        if (report.state.kind == ReportedState::Arming || report.state.kind == ReportedState::Disarming)
            m_subjects[AnyOf(report.state.kind, report.state.subject.object)] = subject;
        // As long as the alarms that were told before it.
        if (report.state.kind == ReportedState::Arming)
            m_subjects[AnyOf(ReportedState::Arming, report.state.subject.object)].lifeEnd += kLatestCopy;
    }

    std::vector<Message> TakeClearWordsOf(const s_object_address& object)
    {
        std::vector<Waiting>& waiting = m_waiting[object];
        std::vector<Waiting> clear;
        std::ranges::copy_if(waiting, std::back_inserter(clear), std::not_fn(&Waiting::isUnclear));
        std::erase_if(waiting, std::not_fn(&Waiting::isUnclear));
        return Release(clear, Duration::max());
    }

    /// In the order of their arrival: what is due takes along what came before it.
    std::vector<Message> Release(std::vector<Waiting>& waiting, Duration moment)
    {
        std::vector<Message> lastWords;
        const auto lastDue =
            std::find_if(waiting.rbegin(), waiting.rend(), [moment](const Waiting& next) { return next.due < moment; });
        for (auto next = waiting.begin(); next != lastDue.base(); ++next) {
            const ReportedState& state = next->report.state;
            Entry& entry = m_entries[next->report.key];
            if (m_subjects[state.subject].LastAgainst(state.says).order > entry.last.order) {
                Remember(entry, next->report, next->window);
                lastWords.push_back(std::move(next->message));
            }
        }
        waiting.erase(waiting.begin(), lastDue.base());
        return lastWords;
    }

    std::vector<Message> TakeLastWordsBy(Duration moment)
    {
        std::vector<Message> lastWords;
        for (auto& [object, waiting] : m_waiting)
            std::ranges::move(Release(waiting, moment), std::back_inserter(lastWords));
        const auto isOver = [moment](const auto& item) { return item.second.lifeEnd < moment; };
        std::erase_if(m_waiting, [](const auto& item) { return item.second.empty(); });
        std::erase_if(m_subjects, isOver);
        // Late copies still come after the window.
        std::erase_if(m_entries, [moment](const auto& item) { return item.second.lifeEnd < moment - kLatestCopy; });
        return lastWords;
    }

    std::map<Key, Entry> m_entries;
    std::map<ReportSubject, Subject> m_subjects;
    std::map<s_object_address, std::vector<Waiting>> m_waiting; ///< In order of arrival.
    std::uint64_t m_order = 0;
};
