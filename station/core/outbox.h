#pragma once

#include "common/threads/locked_queue.h"
#include "common/threads/tick_timer.h"

/// What became of an attempt to send a message.
enum class SendOutcome {
    Sent,
    NotReady,   ///< The sender could not even try; the message is not to blame.
    Refused,    ///< It has certainly not gone out.
    PutOff,     ///< Refused by a service that is overloaded, whatever the message.
    Deferred,   ///< Put off by a mail server, perhaps for the recipient's sake: goes behind all others.
    Doubtful,   ///< It may have gone out, or was judged for good: worth one more attempt, an emergency four.
    Unsendable, ///< No further attempt can help.
};

/// What a waiting message has been through.
class SendHistory {
public:
    /// False when the message is to be given up. `sentByNow` counts the messages that the sender has sent.
    bool AllowsRetryAfter(SendOutcome outcome, bool isEmergency, quint64 sentByNow, std::chrono::milliseconds pause);
    /// For a message of several parts, each of which has attempts of its own.
    void BeginNextPart() { m_attempts = m_refusals = m_doubts = 0; }
    void WaitAnew(std::chrono::milliseconds pause) { m_pause.Start(pause); }

    int Attempts() const { return m_attempts; }
    bool IsDeferred() const { return m_isDeferred; }
    bool IsTooOld() const { return m_lifetime.IsExpired(); }
    std::chrono::milliseconds Age() const { return m_lifetime.GetElapsed(); }
    std::chrono::milliseconds TimeToNextAttempt() const { return m_pause.TimeToExpiry(); }

private:
    static constexpr auto kLifetime = std::chrono::hours(1);

    s_TickTimer m_lifetime{kLifetime};
    s_TickTimer m_pause;
    int m_attempts = 0;
    int m_refusals = 0;
    int m_doubts = 0;
    bool m_isDeferred = false;
    quint64 m_sentBefore = 0;
};

/// The notifications that wait for one sender. What is not taken is tried again after a pause, behind the others, so an
/// outage of up to an hour costs none. A message whose `isEmergency` is set goes first. Safe on any thread.
template <typename Message>
class Outbox : public PushNotifier {
public:
    struct Entry {
        Message message;
        SendHistory history = {};
        bool isRepeat = false; ///< An emergency that was waiting already: each zone of a fire reports it anew.
    };

    /// `giveUp` is called with every message that will not be sent; it must only queue its work.
    Outbox(std::size_t maximum, std::chrono::milliseconds pause, std::function<void(const Message&)> giveUp)
        : m_maximum(maximum), m_pause(pause), m_giveUp(std::move(giveUp))
    {
    }

    /// In a full box the oldest message is given up, and an emergency only for another one.
    void Push(Message message)
    {
        {
            const std::lock_guard lock(m_mutex);
            const bool isRepeat = IsWaitingEmergency(message);
            m_waiting.push_back({.message = std::move(message), .isRepeat = isRepeat});
            if (m_waiting.size() > m_maximum)
                GiveUpOldest();
        }
        NotifyPush();
    }

    /// Forgets all that waits.
    void Clear()
    {
        const std::lock_guard lock(m_mutex);
        m_waiting.clear();
    }

    /// How long messages have waited while none was sent, or an emergency whatever was sent; 0 when there is none.
    std::chrono::milliseconds StandsStillFor() const
    {
        const std::lock_guard lock(m_mutex);
        const auto waitOf = [sinceSent = m_sinceSent.GetElapsed()](const Entry& entry) {
            return entry.message.isEmergency ? AgeOf(entry) : std::min(AgeOf(entry), sinceSent);
        };
        std::chrono::milliseconds longest = m_inFlight ? waitOf(*m_inFlight) : 0ms;
        for (const Entry& entry : m_waiting)
            longest = std::max(longest, waitOf(entry));
        return longest;
    }

    /// The next message to try. Hand it back to `Settle` before you take another.
    std::optional<Entry> TakeDue()
    {
        const std::lock_guard lock(m_mutex);
        std::erase_if(m_waiting, [this](const Entry& entry) {
            const bool isTooOld = entry.history.IsTooOld();
            if (isTooOld)
                m_giveUp(entry.message);
            return isTooOld;
        });
        // The mails to a full mailbox are deferred every minute, and must not hold up those to other people. Nor must
        // the many zones of one fire hold up the first word of another.
        const auto rank = [this](const Entry& entry) {
            return std::tuple(TimeToAttempt(entry) <= 0ms, entry.message.isEmergency != m_isOthersTurn, !entry.isRepeat,
                              !entry.history.IsDeferred());
        };
        const auto due = std::ranges::max_element(m_waiting, {}, rank);
        if (due == m_waiting.end() || TimeToAttempt(*due) > 0ms)
            return std::nullopt;
        Entry entry = std::move(*due);
        m_waiting.erase(due);
        m_inFlight = entry;
        return entry;
    }

    void Settle(Entry entry, SendOutcome outcome)
    {
        const std::lock_guard lock(m_mutex);
        m_inFlight.reset();
        m_isOthersTurn = entry.message.isEmergency && outcome != SendOutcome::Sent && outcome != SendOutcome::NotReady;
        if (outcome == SendOutcome::Sent) {
            ++m_sent;
            m_sinceSent.Restart();
        } else if (outcome == SendOutcome::NotReady)
            m_waiting.push_front(std::move(entry));
        else if (entry.history.AllowsRetryAfter(outcome, entry.message.isEmergency, m_sent, m_pause))
            m_waiting.push_back(std::move(entry));
        else
            m_giveUp(entry.message);
    }

    /// Lets the deferred messages that `isLike` picks wait as long as one that is deferred now. The first of them will
    /// then ask for all.
    void PutOffDeferred(const std::function<bool(const Message&)>& isLike)
    {
        const std::lock_guard lock(m_mutex);
        for (Entry& entry : m_waiting) {
            if (entry.history.IsDeferred() && isLike(entry.message))
                entry.history.WaitAnew(m_pause);
        }
    }

    /// How long the sender may sleep unless a message is pushed.
    std::chrono::milliseconds TimeToNextDue() const
    {
        constexpr auto kNothingToDo = std::chrono::hours(1);
        const std::lock_guard lock(m_mutex);
        const auto next = std::ranges::min_element(m_waiting, {}, TimeToAttempt);
        return next == m_waiting.end() ? kNothingToDo : TimeToAttempt(*next);
    }

private:
    bool IsWaitingEmergency(const Message& message) const
    {
        const auto isSame = [&message](const Entry& entry) {
            return entry.message.isEmergency && entry.message.text == message.text;
        };
        return message.isEmergency && ((m_inFlight && isSame(*m_inFlight)) || std::ranges::any_of(m_waiting, isSame));
    }

    void GiveUpOldest()
    {
        const auto oldest = std::ranges::max_element(
            m_waiting, {}, [](const Entry& entry) { return std::pair(!entry.message.isEmergency, AgeOf(entry)); });
        m_giveUp(oldest->message);
        m_waiting.erase(oldest);
    }

    static std::chrono::milliseconds AgeOf(const Entry& entry) { return entry.history.Age(); }
    static std::chrono::milliseconds TimeToAttempt(const Entry& entry) { return entry.history.TimeToNextAttempt(); }

    const std::size_t m_maximum;
    const std::chrono::milliseconds m_pause;
    const std::function<void(const Message&)> m_giveUp;
    mutable std::mutex m_mutex;
    std::deque<Entry> m_waiting;
    std::optional<Entry> m_inFlight;
    quint64 m_sent = 0;
    s_TickTimer m_sinceSent{1h};
    bool m_isOthersTurn = false; ///< After a refused emergency: its number may be at fault.
};
