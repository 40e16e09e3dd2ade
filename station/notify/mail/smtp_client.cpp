#include "station/notify/mail/smtp_client.h"

#include "common/bytes/base64.h"
#include "platform/sockets.h"
#include "platform/time/clock.h"
#include "station/notify/mail/sasl.h"

#include <QHostInfo>
#include <QLoggingCategory>
#include <QRegularExpression>

/// One line of the dialogue and the reply that it must get.
struct CSmtp::Step {
    int expectedCode;
    ECSmtp::Code error;
    bool carriesCredentials = false;
    std::chrono::seconds sendTimeout = 300s;
    std::chrono::seconds replyTimeout = 300s;
};

namespace {

// Silent unless QT_LOGGING_RULES holds "zorvan.smtp.debug=true".
Q_LOGGING_CATEGORY(smtpTrace, "zorvan.smtp", QtInfoMsg)

using Step = CSmtp::Step;

constexpr auto kDataTimeout = 180s;
constexpr Step kGreeting{220, ECSmtp::NotResponding};
constexpr Step kEhlo{250, ECSmtp::EhloRefused};
constexpr Step kStartTls{220, ECSmtp::StartTlsRefused};
constexpr Step kAuthPlain{235, ECSmtp::AuthPlainRefused, true};
constexpr Step kAuthLogin{334, ECSmtp::AuthLoginRefused};
constexpr Step kAuthCramMd5{334, ECSmtp::AuthCramMd5Refused};
constexpr Step kAuthDigestMd5{334, ECSmtp::AuthDigestMd5Refused};
constexpr Step kDigestResponse{334, ECSmtp::DigestRefused, true};
constexpr Step kLogin{334, ECSmtp::LoginRefused, true};
constexpr Step kPassword{235, ECSmtp::BadPassword, true};
constexpr Step kMailFrom{250, ECSmtp::MailFromRefused};
constexpr Step kRcptTo{250, ECSmtp::RecipientRefused};
constexpr Step kData{.expectedCode = 354, .error = ECSmtp::DataRefused, .replyTimeout = 120s};
constexpr Step kEndOfData{250, ECSmtp::BodyRefused, false, kDataTimeout, 600s};
constexpr Step kQuit{221, ECSmtp::QuitRefused};

constexpr quint16 kDefaultPort = 25;
constexpr int kAuthenticationRequired = 530;
constexpr int kTemporaryRefusal = 4; ///< The first digit. Whoever sends much at once gets it too.

} // namespace

CSmtp::CSmtp(SmtpAccount account, std::stop_token stop) : m_account(std::move(account)), m_connection(std::move(stop))
{
}

void CSmtp::SendMail(const MailMessage& message)
{
    try {
        if (!m_connection.IsOpen())
            ConnectAndAuth();
        Transmit(message);
    } catch (const ECSmtp&) {
        CloseConnection();
        throw;
    }
}

bool CSmtp::ReplyOffersKeyword(const QByteArray& reply, const QString& keyword)
{
    const QRegularExpression word("[ =-]" + QRegularExpression::escape(keyword) + "([ =]|\r\n)",
                                  QRegularExpression::CaseInsensitiveOption);
    return word.match(QString::fromLatin1(reply)).hasMatch();
}

void CSmtp::ConnectAndAuth()
{
    const quint16 port = m_account.port != 0 ? m_account.port : platform::ServicePort("mail").value_or(kDefaultPort);
    m_connection.Connect(m_account.server, port);
    if (m_account.security == SmtpSecurity::Tls)
        m_connection.StartTls();
    ReceiveAndCheckReply(kGreeting);
    SendEhlo();
    if (m_account.security == SmtpSecurity::StartTls)
        SendStartTls();
    if (ReplyOffersKeyword(m_lastReply.text, "AUTH"))
        Authenticate();
}

void CSmtp::SendEhlo()
{
    Exchange(kEhlo, "EHLO " + MailFieldText(QHostInfo::localHostName()));
    m_greeted = true;
}

void CSmtp::SendStartTls()
{
    if (!ReplyOffersKeyword(m_lastReply.text, "STARTTLS"))
        throw ECSmtp(ECSmtp::StartTlsNotOffered);
    Exchange(kStartTls, "STARTTLS");
    m_connection.StartTls();
    SendEhlo();
}

void CSmtp::Authenticate()
{
    if (m_account.login.isEmpty())
        throw ECSmtp(ECSmtp::NoLogin);
    if (m_account.password.isEmpty())
        throw ECSmtp(ECSmtp::NoPassword);

    static constexpr std::pair<const char*, void (CSmtp::*)(const SaslCredentials&)> kMethodsByPreference[] = {
        {"LOGIN", &CSmtp::AuthLogin},
        {"PLAIN", &CSmtp::AuthPlain},
        {"CRAM-MD5", &CSmtp::AuthCramMd5},
        {"DIGEST-MD5", &CSmtp::AuthDigestMd5},
    };
    for (const auto& [name, logIn] : kMethodsByPreference) {
        if (ReplyOffersKeyword(m_lastReply.text, name))
            return (this->*logIn)({m_account.login.toUtf8(), m_account.password.toUtf8()});
    }
    throw ECSmtp(ECSmtp::NoKnownAuthMethod);
}

void CSmtp::AuthLogin(const SaslCredentials& account)
{
    Exchange(kAuthLogin, "AUTH LOGIN");
    Exchange(kLogin, Base64EncodeStd(account.login));
    Exchange(kPassword, Base64EncodeStd(account.password));
}

void CSmtp::AuthPlain(const SaslCredentials& account)
{
    Exchange(kAuthPlain, "AUTH PLAIN " + Base64EncodeStd(PlainAnswer(account)));
}

void CSmtp::AuthCramMd5(const SaslCredentials& account)
{
    Exchange(kAuthCramMd5, "AUTH CRAM-MD5");
    Exchange(kPassword, Base64EncodeStd(CramMd5Answer(account, LastChallenge())));
}

void CSmtp::AuthDigestMd5(const SaslCredentials& account)
{
    Exchange(kAuthDigestMd5, "AUTH DIGEST-MD5");
    const QString peer = m_connection.PeerAddress();
    if (peer.isEmpty())
        throw ECSmtp(ECSmtp::NoPeerAddress);
    const QByteArray clientNonce = QByteArray::number(platform::UtcNow().toSecsSinceEpoch(), 16);
    const auto answer = DigestMd5Answer(account, LastChallenge(), "smtp/" + peer.toLatin1(), clientNonce);
    if (!answer)
        throw ECSmtp(ECSmtp::BadDigestChallenge);
    Exchange(kDigestResponse, Base64EncodeStd(*answer));
    Exchange(kPassword, {});
}

void CSmtp::Transmit(const MailMessage& message)
{
    if (message.sender.isEmpty())
        throw ECSmtp(ECSmtp::NoSender);
    if (message.recipients.empty())
        throw ECSmtp(ECSmtp::EmptyRecipientList);
    if (std::ranges::any_of(message.recipients, &QString::isEmpty, &MailRecipient::address))
        throw ECSmtp(ECSmtp::NoRecipient);
    Exchange(kMailFrom, "MAIL FROM:<" + MailFieldText(message.sender) + ">");
    for (const MailRecipient& recipient : message.recipients)
        Exchange(kRcptTo, "RCPT TO:<" + MailFieldText(recipient.address) + ">");
    Exchange(kData, "DATA");
    m_connection.Write(MailDataBlock(message, platform::LocalNow()), kDataTimeout);
    try {
        Exchange(kEndOfData, "\r\n.");
    } catch (const ECSmtp& error) {
        // Without a reply the server may still have taken the mail.
        throw error.GetCode() == ECSmtp::BodyRefused ? error : ECSmtp(error.GetCode(), SendOutcome::Doubtful);
    }
}

void CSmtp::CloseConnection() noexcept
{
    try {
        if (std::exchange(m_greeted, false) && m_lastReply.code != kAuthenticationRequired)
            Exchange(kQuit, "QUIT");
    } catch (const ECSmtp&) {
        // Harmless: the mail's fate was settled before the farewell.
    }
    m_connection.Close();
}

void CSmtp::Exchange(const Step& step, const QByteArray& line)
{
    m_connection.Write(line + "\r\n", step.sendTimeout);
    if (!step.carriesCredentials)
        qCDebug(smtpTrace) << "sent" << line;
    ReceiveAndCheckReply(step);
}

void CSmtp::ReceiveAndCheckReply(const Step& step)
{
    m_lastReply = m_connection.ReadReply(step.replyTimeout);
    qCDebug(smtpTrace) << "received" << m_lastReply.text;
    if (m_lastReply.code != step.expectedCode)
        throw ECSmtp(step.error,
                     m_lastReply.code / 100 == kTemporaryRefusal ? SendOutcome::Deferred : SendOutcome::Doubtful);
}

QByteArray CSmtp::LastChallenge() const
{
    constexpr int kCodeAndBlank = 4;
    return Base64DecodeText(m_lastReply.text.mid(kCodeAndBlank));
}
