#pragma once

#include "station/core/records/send_way.h"
#include "tests/support/notify/test_certificate.h"

#include <QTcpServer>

#include <map>
#include <vector>

struct ReceivedMail {
    QByteArray sender;
    QByteArray recipient;
    QByteArray header;
    QByteArray body; ///< With the doubled dots made single again.
    bool encrypted = false;
    QByteArray authMethod; ///< Empty when the client did not log in.
};

/// A mail server on "localhost" that checks the account. It works while its thread's event loop runs.
class LoopbackSmtpServer : private QTcpServer {
public:
    /// With TLS it has a certificate for "localhost" that this process trusts.
    explicit LoopbackSmtpServer(SmtpSecurity security = SmtpSecurity::None);

    quint16 Port() const { return serverPort(); }
    /// The settings of a send way that reaches this server.
    s_MailSetts Settings() const;

    QByteArray login = "station@example.org";
    QByteArray password = "pa^ss word";
    QByteArray authMethods = "LOGIN PLAIN";
    TestCertificate certificate;
    /// Sent in the place of the usual reply to a command ("RCPT"), or of the greeting (""). An empty one is silence.
    std::map<QByteArray, QByteArray> scripted;

    int connections = 0;
    QByteArrayList commands; ///< The first word of each.
    std::vector<ReceivedMail> mails;

private:
    class Session;

    void incomingConnection(qintptr descriptor) override;

    const SmtpSecurity m_security;
};
