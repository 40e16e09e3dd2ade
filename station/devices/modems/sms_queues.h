#pragma once

#include "station/core/outbox.h"

#include <QString>

#include <optional>

/// What ties an SMS to its row in SMSHTTPSERV. The modem only hands it back.
struct s_sms_send_ids {
    qint64 rowId = 0;
    int status = 0;
    qint64 serviceId = -1;
};

struct s_modem_sms_request {
    QString number; ///< Only its digits are used.
    QString text;
    std::optional<s_sms_send_ids> sendRecord = {}; ///< Without it no result is posted.
    bool isEmergency = false;                      ///< Goes out whole, in parts; the others are cut to one SMS.
    std::size_t partsSent = 0;                     ///< A further attempt goes on behind them.
};

struct s_sms_send_result : s_sms_send_ids {
    QString answer; ///< "OK" or "ERROR".
};

/// The SMS that wait for the modem and their outcomes. Every request with a send record gets exactly one result, unless
/// it still waits when the program ends.
class ModemSmsQueues {
public:
    static constexpr std::size_t kMaxWaiting = 1000;

    /// Any thread.
    void Push(const s_modem_sms_request& request) { m_waiting.Push(request); }
    std::optional<s_sms_send_result> TakeResult() { return m_results.TakeOldest(); }

    // The sender's side.
    Outbox<s_modem_sms_request>& Waiting() { return m_waiting; }
    const Outbox<s_modem_sms_request>& Waiting() const { return m_waiting; }
    void Settle(Outbox<s_modem_sms_request>::Entry sms, SendOutcome outcome);

private:
    void PostResult(const s_modem_sms_request& request, const char* answer);

    s_LockedQueue<s_sms_send_result> m_results{kMaxWaiting};
    Outbox<s_modem_sms_request> m_waiting{kMaxWaiting, 15s, [this](const auto& sms) { PostResult(sms, "ERROR"); }};
};
