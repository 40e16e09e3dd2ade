#include "station/notify/mail/mail_queue.h"

#include "station/core/text_log.h"
#include "station/notify/mail/smtp_client.h"

#include <QDebug>

namespace {

constexpr int kAttempts = 3;

void SendThrough(const s_MailSetts& setts, const s_SendingMessageContentAndStatus& mail, const std::stop_token& stop)
{
    CSmtp smtp({.server = setts.m_MailServer,
                .port = setts.m_MailPort,
                .security = setts.m_mailsets_SMTP_SECURITY_TYPE,
                .login = setts.m_MailLogin,
                .password = setts.GetPasswordText()},
               stop);
    smtp.SendMail({.sender = setts.m_MailLogin,
                   .recipients = {{mail.address}},
                   .subject = setts.m_MailSubject,
                   .text = mail.text,
                   .senderName = setts.m_MailLogin,
                   .replyTo = setts.m_MailLogin,
                   .priority = MailPriority::High,
                   .characterSet = "UTF-8"});
}

} // namespace

CMailSendQueue::CMailSendQueue(const SharedSendWays& ways, SendResultQueue& results, s_SafeWindowText& log)
    : m_ways(ways), m_results(results), m_log(log)
{
}

void CMailSendQueue::Push(const s_SendingMessageContentAndStatus& mail)
{
    if (m_waiting.Size() >= kMaxWaiting) {
        if (const auto oldest = m_waiting.TakeOldest())
            m_results.Push({oldest->uid, kSendQueueRefused});
    }
    m_waiting.Push(mail);
    if (!m_thread.IsRunning())
        m_thread.StartThread([this](const std::stop_token& stop) { Run(stop); });
    m_thread.Wakeup().Wake();
}

void CMailSendQueue::Stop()
{
    m_thread.StopThread();
    for (const auto& mail : m_waiting.Take())
        m_results.Push({mail.uid, kSendNotDelivered});
}

void CMailSendQueue::Run(const std::stop_token& stop)
{
    while (!stop.stop_requested()) {
        const auto mail = m_waiting.TakeOldest();
        if (!mail)
            m_thread.Wakeup().Wait();
        else if (!Deliver(*mail, stop))
            m_results.Push({mail->uid, kSendNotDelivered});
    }
}

bool CMailSendQueue::Deliver(const s_SendingMessageContentAndStatus& mail, const std::stop_token& stop)
{
    for (int attempt = 0; attempt < kAttempts && !stop.stop_requested(); ++attempt) {
        const auto way = m_ways.Find(mail.wayGuid);
        if (!way)
            return false;
        try {
            SendThrough(way->m_mail_setts, mail, stop);
            m_log.AppendText(QString("(## %1 << %2)").arg(mail.address, mail.text).replace("\r\n", "<RN>") + "\r\n");
            return true;
        } catch (const ECSmtp& error) {
            qWarning("Error: %s.", error.what());
            m_log.AppendText("\r\nпопытка отправить не удалась\r\n");
        }
    }
    return false;
}
