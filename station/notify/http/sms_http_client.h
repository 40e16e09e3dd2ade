#pragma once

#include "station/notify/sendways/sending_record.h"
#include "station/notify/sendways/shared_send_ways.h"
#include "station/notify/worker_thread.h"

/// The request that gives an SMS to the service, in UTF-8.
QByteArray m_a_SmsHttp_MakeJsonBody(const s_SmsProviderSetts& setts, const QString& address, const QString& text);

/// Talks to the SMS-over-HTTP services: hands over new SMS and asks what became of them.
class CThread_SMSHTTPSERV_client {
public:
    static constexpr std::size_t kMaxRequests = 1000;

    CThread_SMSHTTPSERV_client(const SharedSendWays& ways, SendResultQueue& results);

    // From one thread only. The first request starts the client.
    void Push(const s_SendingMessageContentAndStatus& sms);
    /// About an accepted SMS. A question that finds the queue full, or gets no usable reply, is not repeated.
    void Ask(const s_SendingMessageContentAndStatus& question);

    /// Breaks off the request in flight, and forgets what waits.
    void StopThread();
    std::chrono::milliseconds StandsStillFor() const { return m_waiting.StandsStillFor(); }

private:
    void Run(const std::stop_token& stop);
    void Wake();
    SendOutcome PostSms(const s_SendingMessageContentAndStatus& sms, const std::stop_token& stop);
    void AskStatus(const s_SendingMessageContentAndStatus& question, const std::stop_token& stop);

    const SharedSendWays& m_ways;
    SendResultQueue& m_results;
    Outbox<s_SendingMessageContentAndStatus> m_waiting{kMaxRequests, 15s, [this](const auto& sms) {
                                                           m_results.Push({sms.uid, kSendNotDelivered});
                                                       }};
    VyxLib::CSTLTypesRING<s_SendingMessageContentAndStatus> m_questions{kMaxRequests};
    CThread_xxxx m_thread;
};
