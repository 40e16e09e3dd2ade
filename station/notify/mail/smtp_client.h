#pragma once

#include "station/core/records/send_way.h"
#include "station/notify/mail/mail_message.h"
#include "station/notify/mail/smtp_connection.h"

struct SaslCredentials;

struct SmtpAccount {
    QString server;
    quint16 port = 0; ///< 0 stands for that of the system's "mail" service, or 25.
    SmtpSecurity security = SmtpSecurity::None;
    QString login;
    QString password;
};

/// The station's SMTP client. It waits for the server, so it is for a worker thread; a stop request ends every wait.
class CSmtp {
public:
    explicit CSmtp(SmtpAccount account, std::stop_token stop = {});
    ~CSmtp() { CloseConnection(); }

    /// Connects and logs in unless that is done already. Throws ECSmtp, with the connection closed.
    void SendMail(const MailMessage& message);

    static bool ReplyOffersKeyword(const QByteArray& reply, const QString& keyword);

    struct Step;

private:
    void ConnectAndAuth();
    void SendEhlo();
    void SendStartTls();
    void Authenticate();
    void AuthLogin(const SaslCredentials& account);
    void AuthPlain(const SaslCredentials& account);
    void AuthCramMd5(const SaslCredentials& account);
    void AuthDigestMd5(const SaslCredentials& account);
    void Transmit(const MailMessage& message);
    void CloseConnection() noexcept;

    /// Sends a line and checks the reply.
    void Exchange(const Step& step, const QByteArray& line);
    void ReceiveAndCheckReply(const Step& step);
    QByteArray LastChallenge() const;

    const SmtpAccount m_account;
    SmtpConnection m_connection;
    SmtpReply m_lastReply;
    bool m_greeted = false; ///< EHLO was accepted, so the server expects a QUIT.
};
