#pragma once

#include "station/notify/sendways/sending_record.h"
#include "station/notify/sendways/shared_send_ways.h"
#include "station/notify/worker_thread.h"

class s_SafeWindowText;

/// Sends mails one by one, each in its own connection, and reports what became of them.
class CMailSendQueue {
public:
    static constexpr std::size_t kMaxWaiting = 100;

    CMailSendQueue(const SharedSendWays& ways, SendResultQueue& results, s_SafeWindowText& log);

    /// From one thread only. The first mail starts the sender.
    void Push(const s_SendingMessageContentAndStatus& mail);
    /// Breaks off the mail in flight, and forgets it and those that wait.
    void Stop();
    std::chrono::milliseconds StandsStillFor() const { return m_waiting.StandsStillFor(); }

private:
    void Run(const std::stop_token& stop);
    SendOutcome Deliver(const s_SendingMessageContentAndStatus& mail, const std::stop_token& stop);

    const SharedSendWays& m_ways;
    SendResultQueue& m_results;
    s_SafeWindowText& m_log;
    Outbox<s_SendingMessageContentAndStatus> m_waiting{kMaxWaiting, 1min, [this](const auto& mail) {
                                                           m_results.Push({mail.uid, kSendNotDelivered});
                                                       }};
    CThread_xxxx m_thread;
};
