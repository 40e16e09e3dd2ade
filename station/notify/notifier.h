#pragma once

#include "common/threads/tick_timer.h"
#include "station/core/text_log.h"
#include "station/notify/http/sms_http_client.h"
#include "station/notify/mail/mail_queue.h"
#include "station/notify/send_failures.h"

class ModemSmsQueues;
class StationState;

/// Sends notifications by mail, by modem and through SMS services, and keeps each one's row in SMSHTTPSERV truthful.
/// Only the server sends. For the GUI thread; it never waits for a peer.
class Notifier : public NotificationSender {
public:
    /// `ways` is the live list of the reference data.
    Notifier(StationState& state, const s_SendWaysSetts& ways, OperatorInterface& ui);

    /// The modem's queues and its log. Until then no SMS goes by modem.
    void AttachModem(ModemSmsQueues& queues, s_TimedLogLines& log);

    /// See SendFailures.
    void TellClientsBy(std::function<void(const QString& text)> tell) { m_failures.TellClientsBy(std::move(tell)); }

    /// Before the work begins: what the last run has not sent is lost.
    void Start();

    /// True when the notification was queued for its sender.
    bool Send(const s_SendQueueItem& item);
    bool m_a_SendWays_SendNotification(const s_SendQueueItem& item) override { return Send(item); }

    /// Every 100 ms, on every workstation and in both editions: writes the senders' results into the rows and asks
    /// the SMS services about deliveries.
    void SmsHttp_UpdateQueueRows();

    /// After the modem has stopped and before the database closes: ends the senders at once. What has not left stays
    /// recorded as waiting, for the next `Start` to tell of.
    void Stop();

    /// While set, this way hides the stored one of its GUID. An empty way ends the test.
    void SetWayUnderTest(const s_SendWay& way) { m_shared.s_SendWayUnderTest_Shared.Set(way); }
    s_SendWay WayUnderTest() const { return m_shared.s_SendWayUnderTest_Shared.Get(); }

    /// For the log window.
    s_SafeWindowText& SmtpLog() { return m_smtpLog; }

private:
    enum class Channel { Modem, SmsService, Mail };

    bool KeepsSendLog() const;
    void PublishWays();
    std::optional<Channel> ChannelOf(const s_SendWay& way) const;
    void HandOver(Channel channel, const s_SendingMessageContentAndStatus& record);
    void StoreResults(std::chrono::milliseconds budget);
    void AskDeliveryStatuses();

    StationState& m_state;
    const s_SendWaysSetts& m_ways;
    ModemSmsQueues* m_modemQueues = nullptr;
    s_TimedLogLines* m_modemLog = nullptr;
    s_TickTimer m_statusQuestions;
    SendFailures m_failures;
    qint64 m_withoutRow = 0; ///< What the database has refused counts down from here.

    SharedSendWays m_shared;
    SendResultQueue m_results;
    s_SafeWindowText m_smtpLog;
    CMailSendQueue m_mail{m_shared, m_results, m_smtpLog};
    CThread_SMSHTTPSERV_client m_smsService{m_shared, m_results};
};
