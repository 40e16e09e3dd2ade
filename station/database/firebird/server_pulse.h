#pragma once

#include <chrono>
#include <functional>
#include <future>

/// Finds out whether a database server on another computer is still there, before a statement is risked on it: a call
/// to one that has vanished would hold its thread until the statement's time limit. The question is put by another
/// thread, and while it is open nothing else may use the connection. It runs on the real clock, as the network does.
class ServerPulse {
public:
    using Clock = std::chrono::steady_clock;

    /// How long the server may take when somebody needs it now.
    static constexpr std::chrono::milliseconds kFullPatience{3000};

    /// `ask` makes one round trip to the server, and also returns when the connection breaks.
    explicit ServerPulse(std::function<void()> ask) : m_ask(std::move(ask)) {}

    /// False when the question has been open for `patience`. That time runs from the question, so a silence is waited
    /// for only once, however many callers come.
    bool Beats(Clock::duration patience);
    /// The patience for work that can as well be done later: a moment, or what a slow line has been taking.
    Clock::duration ShortPatience() const;
    /// A statement has just come back.
    void NoteAnswer() { m_heardAt = Clock::now(); }
    /// Returns once no question is open; `cutOff` must break the connection.
    void EndQuestion(const std::function<void()>& cutOff);

private:
    void TakeAnswer();

    std::function<void()> m_ask;
    Clock::time_point m_askedAt;
    Clock::time_point m_heardAt = Clock::now();
    Clock::duration m_roundTrip{};
    std::future<Clock::time_point> m_answer;
};
