#pragma once

#include "station/notify/sendways/sending_record.h"
#include "station/notify/sendways/shared_send_ways.h"
#include "station/notify/worker_thread.h"

class s_SafeWindowText;

/// Sends mails one by one, each in its own connection. A mail that does not leave is reported as a result.
class CMailSendQueue {
public:
    static constexpr std::size_t kMaxWaiting = 100;

    CMailSendQueue(const SharedSendWays& ways, SendResultQueue& results, s_SafeWindowText& log);

    /// From one thread only. The first mail starts the sender; in a full queue the oldest gives way.
    void Push(const s_SendingMessageContentAndStatus& mail);
    /// Breaks off the mail in flight, and reports it and those that wait as not delivered.
    void Stop();

private:
    void Run(const std::stop_token& stop);
    bool Deliver(const s_SendingMessageContentAndStatus& mail, const std::stop_token& stop);

    const SharedSendWays& m_ways;
    SendResultQueue& m_results;
    s_SafeWindowText& m_log;
    s_LockedQueue<s_SendingMessageContentAndStatus> m_waiting{kMaxWaiting};
    CThread_xxxx m_thread;
};
