#pragma once

#include "common/report.h"
#include "platform/time/sleep.h"

#include <algorithm>
#include <functional>
#include <unordered_map>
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
template <typename Key, typename KeyHash, typename Message>
class RepeatFilter {
public:
    using Duration = std::chrono::milliseconds;

    struct Report {
        Key key;
        std::optional<Duration> time; ///< The device's, or else that of the arrival. An unknown one is in the window.
        ReportOrigin origin;
        std::optional<ReportedState> state;
    };

    /// The window counts, by the device's clock, from the last equal report that was passed on.
    RepeatVerdict Check(const Report& report, Duration window, const Message& message)
    {
        const auto known = m_entries.find(report.key);
        if (known == m_entries.end() && m_entries.size() >= kMostRepeatKeys)
            return RepeatVerdict::MapFull;

        if (known != m_entries.end() && Now() <= known->second.lifeEnd) {
            Entry& entry = known->second;
            const auto since = [&report](const std::optional<Duration>& time) {
                return report.time && time ? *report.time - *time : Duration(0);
            };
            if (since(entry.firstTime) < Duration(0))
                return RepeatVerdict::TimeWentBack;
            if (since(entry.lastTime) < window)
                return IsNewsAgain(entry, report, window, message) ? RepeatVerdict::New : RepeatVerdict::Repeated;
        }
        BeginSeries(report, window);
        return RepeatVerdict::New;
    }

    /// Takes the report for new, whatever is remembered.
    void BeginSeries(const Report& report, Duration window)
    {
        if (report.state) {
            Subject& subject = m_subjects[report.state->subject];
            subject.DropAnswered(*report.state);
            subject.DropEqual(report.key);
        }
        Entry& entry = m_entries[report.key] = {.firstTime = report.time};
        PassOn(entry, report, window);
        BeginWindow(entry, window);
    }

    /// Call it every second. Forgets what is over, and returns the last words of the windows that have ended.
    std::vector<Message> TakeLastWords() { return TakeLastWordsBy(Now()); }
    /// For the exit: does not wait for the ends of the windows.
    std::vector<Message> TakeAllLastWords() { return TakeLastWordsBy(Duration::max()); }

    void ForEachWaiting(const std::function<void(Message&)>& change)
    {
        for (auto& [key, subject] : m_subjects) {
            for (Waiting& waiting : subject.waiting)
                change(waiting.message);
        }
    }

private:
    /// With the computer's sleep, or an alarm could pass for a repeat of yesterday's.
    static Duration Now() { return platform::MonotonicNowWithSleep(); }

    /// The reports that are equal.
    struct Entry {
        std::optional<Duration> firstTime;
        std::optional<Duration> lastTime; ///< This and the next two are of the last that was passed on.
        std::uint64_t lastOrder = 0;
        ReportOrigin lastOrigin;
        Duration lifeEnd{};   ///< By our own clock.
        Duration windowEnd{}; ///< Until then it can be news once more.
        bool wasNewsAgain = false;
    };

    /// What was said of a subject, and passed on.
    struct Word {
        std::uint64_t order = 0;
        std::uint32_t says = 0;
        ReportOrigin origin;
    };

    struct Waiting {
        Report report;
        Duration window;
        Duration due;
        bool isUnclear; ///< Perhaps only a late copy.
        Message message;
    };

    struct Subject {
        static constexpr std::size_t kMostWaiting = 64;

        Word last;
        Word lastOther; ///< The last that did not say the same.
        Duration lifeEnd{};
        std::vector<Waiting> waiting; ///< In order of arrival.

        const Word& LastAgainst(std::uint32_t says) const { return last.says != says ? last : lastOther; }

        const Waiting* WaitingAgainst(std::uint32_t says) const
        {
            const auto found = std::ranges::find_if(waiting.rbegin(), waiting.rend(),
                                                    [says](const auto& old) { return old.report.state->says != says; });
            return found != waiting.rend() ? &*found : nullptr;
        }

        /// What the report takes back is no longer the last word.
        void DropAnswered(const ReportedState& by)
        {
            if (by.kind != ReportedState::Loose)
                std::erase_if(waiting, [&by](const Waiting& old) { return old.report.state->says != by.says; });
        }

        void DropEqual(const Key& key)
        {
            std::erase_if(waiting, [&key](const Waiting& old) { return old.report.key == key; });
        }

        void Wait(Waiting next)
        {
            const auto equal =
                std::ranges::find(waiting, next.report.key, [](const auto& old) { return old.report.key; });
            next.isUnclear &= equal == waiting.end() || equal->isUnclear;
            DropEqual(next.report.key);
            waiting.push_back(std::move(next));
        }
    };

    struct SubjectHash {
        std::size_t operator()(const ReportSubject& subject) const { return qHashBits(&subject, sizeof subject); }
    };

    static void BeginWindow(Entry& entry, Duration window)
    {
        entry.windowEnd = Now() + window;
        entry.wasNewsAgain = false;
    }

    void PassOn(Entry& entry, const Report& report, Duration window)
    {
        entry.lastTime = report.time;
        entry.lastOrder = ++m_order;
        entry.lastOrigin = report.origin;
        entry.lifeEnd = Now() + window;
        if (!report.state)
            return;
        Subject& subject = m_subjects[report.state->subject];
        if (subject.last.says != report.state->says)
            subject.lastOther = subject.last;
        subject.last = {entry.lastOrder, report.state->says, report.origin};
        subject.lifeEnd = entry.lifeEnd;
    }

    /// Of a report whose window still runs.
    bool IsNewsAgain(Entry& entry, const Report& report, Duration window, const Message& message)
    {
        if (!report.state)
            return false;
        const auto& [subjectKey, says, kind] = *report.state;
        Subject& subject = m_subjects[subjectKey];
        const Word& against = subject.LastAgainst(says);
        const Waiting* answered = subject.WaitingAgainst(says);
        const bool isTakenBack = against.order > entry.lastOrder;
        if (!isTakenBack && !answered)
            return false;

        const Kinship kinship =
            KinshipOf(report.origin, entry.lastOrigin, answered ? answered->report.origin : against.origin);
        if (kinship == Kinship::Copy)
            return false;
        if (kinship == Kinship::New || (answered && answered->isUnclear))
            subject.DropAnswered(*report.state);
        const bool isBehindOthers = subject.WaitingAgainst(says) != nullptr;
        if (!isTakenBack && !isBehindOthers)
            return false;

        const bool isNewWindow = Now() > entry.windowEnd;
        const bool mayPass = kind == ReportedState::Arming || isNewWindow || !entry.wasNewsAgain;
        const bool cannotWait = kind == ReportedState::Link || subject.waiting.size() >= Subject::kMostWaiting;
        if (cannotWait || (kinship == Kinship::New && mayPass && !isBehindOthers)) {
            subject.DropEqual(report.key);
            PassOn(entry, report, window);
            if (isNewWindow)
                BeginWindow(entry, window);
            else
                entry.wasNewsAgain = true;
            return true;
        }
        // When in doubt, the alarm stands.
        if (kinship == Kinship::New || says != ReportedState::kCalm)
            subject.Wait({report, window, entry.windowEnd, kinship == Kinship::Unclear, message});
        return false;
    }

    std::vector<Message> TakeLastWordsBy(Duration moment)
    {
        std::vector<Message> lastWords;
        for (auto& [key, subject] : m_subjects) {
            while (!subject.waiting.empty() && subject.waiting.front().due < moment) {
                const Waiting next = std::move(subject.waiting.front());
                subject.waiting.erase(subject.waiting.begin());
                Entry& entry =
                    m_entries.try_emplace(next.report.key, Entry{.firstTime = next.report.time}).first->second;
                if (subject.LastAgainst(next.report.state->says).order > entry.lastOrder) {
                    PassOn(entry, next.report, next.window);
                    BeginWindow(entry, next.window);
                    lastWords.push_back(next.message);
                }
            }
        }
        std::erase_if(m_subjects, [moment](const auto& item) {
            return item.second.waiting.empty() && item.second.lifeEnd < moment;
        });
        std::erase_if(m_entries, [moment](const auto& item) { return item.second.lifeEnd < moment; });
        return lastWords;
    }

    std::unordered_map<Key, Entry, KeyHash> m_entries;
    std::unordered_map<ReportSubject, Subject, SubjectHash> m_subjects;
    std::uint64_t m_order = 0;
};
