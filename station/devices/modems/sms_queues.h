#pragma once

#include "common/threads/locked_queue.h"

#include <QString>

#include <optional>

/// What ties an SMS to its row in SMSHTTPSERV. The modem only hands it back.
struct s_sms_send_ids {
    qint64 rowId = 0;
    int status = 0;
    qint64 serviceId = -1;
};

struct s_modem_sms_request {
    QString number;                                ///< Only its digits are used.
    QString text;                                  ///< Only its first 70 characters are sent.
    std::optional<s_sms_send_ids> sendRecord = {}; ///< Without it no result is posted.
};

struct s_sms_send_result : s_sms_send_ids {
    QString answer; ///< "OK" or "ERROR".
};

/// The SMS that wait for the modem and their outcomes. Every request with a send record gets exactly one result.
class ModemSmsQueues {
public:
    static constexpr std::size_t kMaxWaiting = 1000;

    /// Any thread. A request that finds the queue full gets its "ERROR" at once.
    void Push(const s_modem_sms_request& request);
    std::optional<s_sms_send_result> TakeResult() { return m_results.TakeOldest(); }
    std::size_t WaitingCount() const { return m_requests.Size(); }

    // The sender's side.
    void SetOnRequest(std::function<void()> wake) { m_requests.SetOnPush(std::move(wake)); }
    /// The oldest request; it stays queued until `FinishHead`.
    std::optional<s_modem_sms_request> Head() { return m_requests.Peek(); }
    void FinishHead(bool sent);

private:
    void PostResult(const s_modem_sms_request& request, bool sent);

    s_LockedQueue<s_modem_sms_request> m_requests{kMaxWaiting};
    s_LockedQueue<s_sms_send_result> m_results{kMaxWaiting};
};
