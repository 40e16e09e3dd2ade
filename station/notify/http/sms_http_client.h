#pragma once

#include "station/notify/sendways/sending_record.h"
#include "station/notify/sendways/shared_send_ways.h"
#include "station/notify/worker_thread.h"

/// The request that gives an SMS to the service, in UTF-8.
QByteArray m_a_SmsHttp_MakeJsonBody(const s_SmsProviderSetts& setts, const QString& address, const QString& text);

/// Talks to the SMS-over-HTTP services. A request that gets no usable reply has no result and is not repeated.
class CThread_SMSHTTPSERV_client {
public:
    static constexpr std::size_t kMaxRequests = 1000;

    CThread_SMSHTTPSERV_client(const SharedSendWays& ways, SendResultQueue& results);

    /// A new SMS (`kSendAwaitsService`) or a question about an accepted one (`kSendAccepted`); false when the queue is
    /// full. From one thread only; the first request starts the client.
    bool Push(const s_SendingMessageContentAndStatus& request);
    void StopThread() { m_thread.StopThread(); }

private:
    void Run(const std::stop_token& stop);
    std::optional<s_smshttp_result> Serve(const s_SendingMessageContentAndStatus& request,
                                          const std::stop_token& stop) const;

    const SharedSendWays& m_ways;
    SendResultQueue& m_results;
    VyxLib::CSTLTypesRING<s_SendingMessageContentAndStatus> m_requests{kMaxRequests};
    CThread_xxxx m_thread;
};
