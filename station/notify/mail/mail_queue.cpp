#include "station/notify/mail/mail_queue.h"

#include "station/core/text_log.h"
#include "station/notify/mail/smtp_client.h"

#include <QDebug>

namespace {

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
    m_waiting.Push(mail);
    if (!m_thread.IsRunning())
        m_thread.StartThread([this](const std::stop_token& stop) { Run(stop); });
    m_thread.Wakeup().Wake();
}

void CMailSendQueue::Stop()
{
    m_thread.StopThread();
    m_waiting.Clear();
}

void CMailSendQueue::Run(const std::stop_token& stop)
{
    while (!stop.stop_requested()) {
        if (auto mail = m_waiting.TakeDue()) {
            const SendOutcome outcome = Deliver(mail->message, stop);
            // If each mail to a full mailbox asked every minute, the server might soon refuse the station altogether.
            if (outcome == SendOutcome::Deferred && mail->history.IsDeferred()) {
                m_waiting.PutOffDeferred([&to = mail->message](const auto& other) {
                    return other.address == to.address && other.wayGuid == to.wayGuid;
                });
            }
            m_waiting.Settle(std::move(*mail), outcome);
        } else {
            m_thread.Wakeup().WaitFor(m_waiting.TimeToNextDue());
        }
    }
}

SendOutcome CMailSendQueue::Deliver(const s_SendingMessageContentAndStatus& mail, const std::stop_token& stop)
{
    const auto way = m_ways.Find(mail.wayGuid);
    if (!way)
        return SendOutcome::Unsendable;
    try {
        SendThrough(way->m_mail_setts, mail, stop);
    } catch (const ECSmtp& error) {
        qWarning("Error: %s.", error.what());
        m_log.AppendText(QString("\r\nпопытка отправить не удалась\r\n%1\r\n").arg(error.what()));
        return error.Outcome();
    }
    m_log.AppendText(QString("(## %1 << %2)").arg(mail.address, mail.text).replace("\r\n", "<RN>") + "\r\n");
    m_results.Push({mail.uid, kSendHandedToMail});
    return SendOutcome::Sent;
}
