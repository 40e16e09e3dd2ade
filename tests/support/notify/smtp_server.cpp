/*
 * Plays an SMTP server on the loopback interface, with optional encryption, and keeps the commands
 * and mails it receives. Each connection gets a Session that reads line by line: TakeLine gives a
 * line to m_nextLine if one is set, otherwise to a scripted reply or to Obey. Log-in dialogues and
 * DATA work by setting m_nextLine for the line to come. A mail is filled in step by step in m_mail
 * and stored when its data ends.
 */
#include "tests/support/notify/smtp_server.h"

#include <QMessageAuthenticationCode>
#include <QRegularExpression>
#include <QSslSocket>

#include <functional>

namespace {

constexpr auto kChallenge = "<1896.697170952@localhost>";
constexpr auto kNonce = "OA6MG9tEQGm2hh";

QByteArray Md5(const QByteArray& bytes)
{
    return QCryptographicHash::hash(bytes, QCryptographicHash::Md5);
}

QByteArray Captured(const QByteArray& text, const QString& pattern)
{
    return QRegularExpression(pattern).match(QString::fromUtf8(text)).captured(1).toUtf8();
}

} // namespace

// A child of the server that deletes itself on disconnection. It talks in the clear until
// startServerEncryption is called.
class LoopbackSmtpServer::Session : public QSslSocket {
public:
    Session(LoopbackSmtpServer& server, qintptr descriptor) : QSslSocket(&server), m_server(server)
    {
        setSocketDescriptor(descriptor);
        // Certificate and key must be in place before startServerEncryption, which may follow in
        // this constructor.
        setLocalCertificate(server.certificate.certificate);
        setPrivateKey(server.certificate.key);
        setPeerVerifyMode(VerifyNone);
        connect(this, &QSslSocket::disconnected, this, &QObject::deleteLater);
        connect(this, &QSslSocket::readyRead, this, [this] {
            while (canReadLine())
                TakeLine(readLine().chopped(2));
        });
        if (server.m_security == SmtpSecurity::Tls)
            startServerEncryption();
        // The empty command stands for the greeting, so a script can replace or withhold it.
        if (!PlayScripted(""))
            Reply("220 localhost ready");
    }

private:
    using LineHandler = std::function<void(const QByteArray&)>;

    void Reply(const QByteArray& text) { write(text + "\r\n"); }

    // An entry with an empty text counts as played but sends nothing, so the command stays
    // unanswered.
    bool PlayScripted(const QByteArray& command)
    {
        const auto reply = m_server.scripted.find(command);
        if (reply != m_server.scripted.end() && !reply->second.isEmpty())
            Reply(reply->second);
        return reply != m_server.scripted.end();
    }

    void TakeLine(const QByteArray& line)
    {
        // Cleared before it runs, because the handler may set the next one; clearing afterwards
        // would lose that.
        if (m_nextLine)
            return std::exchange(m_nextLine, {})(line);
        const QByteArrayList words = line.split(' ');
        m_server.commands << words[0];
        if (!PlayScripted(words[0]))
            Obey(words);
    }

    void Obey(const QByteArrayList& words)
    {
        const QByteArray& command = words[0];
        if (command == "EHLO") {
            ListExtensions();
        } else if (command == "STARTTLS") {
            // The second line is what an attacker on the way would add; the client must not read it.
            Reply("220 go ahead\r\n554 injected");
            // The reply must leave in the clear before the handshake starts.
            flush();
            startServerEncryption();
        } else if (command == "AUTH") {
            m_mail.authMethod = words.value(1);
            LogIn(QByteArray::fromBase64(words.value(2)));
        } else if (command == "MAIL" || command == "RCPT") {
            (command == "MAIL" ? m_mail.sender : m_mail.recipient) = Captured(words.join(' '), "<(.*)>");
            Reply("250 ok");
        } else if (command == "DATA") {
            Reply("354 go ahead");
            CollectData({});
        } else {
            Reply(command == "QUIT" ? "221 bye" : "500 unknown command");
        }
    }

    void ListExtensions()
    {
        Reply("250-localhost");
        // Sends the first line on its own, so the client may get this reply in pieces and has to
        // read on to the line with a space after 250.
        flush();
        // Under StartTls the AUTH line is held back until the connection is encrypted, so the
        // client has to send EHLO again to see it.
        if (m_server.m_security == SmtpSecurity::StartTls && !isEncrypted())
            Reply("250-STARTTLS");
        else if (!m_server.authMethods.isEmpty())
            Reply("250-AUTH " + m_server.authMethods);
        Reply("250 8BITMIME");
    }

    void Challenge(const QByteArray& text, const LineHandler& onAnswer)
    {
        Reply("334 " + text.toBase64());
        m_nextLine = [onAnswer](const QByteArray& line) { onAnswer(QByteArray::fromBase64(line)); };
    }

    void Judge(bool accepted) { Reply(accepted ? "235 welcome" : "535 bad account"); }

    void LogIn(const QByteArray& initialAnswer)
    {
        const QByteArray login = m_server.login;
        const QByteArray password = m_server.password;
        if (m_mail.authMethod == "PLAIN") {
            // Login a and password b must arrive as a, zero byte, a, zero byte, b.
            Judge(initialAnswer.split('\0') == QByteArrayList{login, login, password});
        } else if (m_mail.authMethod == "LOGIN") {
            // Captured by value: the handlers run when later lines arrive, after LogIn has
            // returned.
            Challenge("Username:", [=, this](const QByteArray& name) {
                Challenge("Password:", [=, this](const QByteArray& word) { Judge(name == login && word == password); });
            });
        } else if (m_mail.authMethod == "CRAM-MD5") {
            const QByteArray digest = QMessageAuthenticationCode::hash(kChallenge, password, QCryptographicHash::Md5);
            Challenge(kChallenge,
                      [=, this](const QByteArray& answer) { Judge(answer == login + ' ' + digest.toHex()); });
        } else {
            Challenge(QByteArray("nonce=\"") + kNonce + "\",qop=\"auth\"", [this](const QByteArray& answer) {
                // The client's reply to rspauth is ignored; the verdict rests on its first answer.
                Challenge("rspauth=0", [=, this](const QByteArray&) { Judge(IsDigestRight(answer)); });
            });
        }
    }

    bool IsDigestRight(const QByteArray& answer) const
    {
        const QByteArray clientNonce = Captured(answer, "cnonce=\"(.*?)\"");
        // The inner MD5 goes in as 16 raw bytes, not as hex. The empty place between the colons is
        // the realm, which the answer must not name.
        const QByteArray a1 = Md5(m_server.login + "::" + m_server.password) + ':' + kNonce + ':' + clientNonce;
        const QByteArray a2 = "AUTHENTICATE:smtp/127.0.0.1";
        const QByteArray expected =
            Md5(Md5(a1).toHex() + ':' + kNonce + ":00000001:" + clientNonce + ":auth:" + Md5(a2).toHex());
        return !answer.contains("realm") && Captured(answer, "response=(\\w+)") == expected.toHex();
    }

    void CollectData(const QByteArray& data)
    {
        // TakeLine clears the handler for each line, so it is set anew with the longer text. One
        // leading dot is removed, so a line of two dots is kept as one dot, while a lone dot ends
        // the mail.
        m_nextLine = [this, data](const QByteArray& line) {
            if (line != ".")
                return CollectData(data + line.mid(line.startsWith('.') ? 1 : 0) + "\r\n");
            // The header keeps its last line break and the body starts after the blank line: with
            // the break found at 4, the header is the first 6 bytes and the body begins at 8.
            m_mail.header = data.left(data.indexOf("\r\n\r\n") + 2);
            m_mail.body = data.mid(m_mail.header.size() + 2);
            m_mail.encrypted = isEncrypted();
            m_server.mails.push_back(m_mail);
            Reply("250 queued");
        };
    }

    LoopbackSmtpServer& m_server;
    LineHandler m_nextLine; ///< Set while the next line is not a command.
    ReceivedMail m_mail;
};

LoopbackSmtpServer::LoopbackSmtpServer(SmtpSecurity security) : m_security(security)
{
    if (security != SmtpSecurity::None) {
        certificate = TestCertificate::For("localhost");
        certificate.Trust();
    }
    listen(QHostAddress::LocalHost);
}

s_MailSetts LoopbackSmtpServer::Settings() const
{
    s_MailSetts setts;
    setts.m_mailsets_SMTP_SECURITY_TYPE = m_security;
    setts.m_MailServer = "localhost";
    setts.m_MailPort = Port();
    // Login and password are taken as they are now; a later change reaches only the server's side.
    setts.m_MailLogin = login;
    setts.SetPassword(password);
    return setts;
}

void LoopbackSmtpServer::incomingConnection(qintptr descriptor)
{
    ++connections;
    new Session(*this, descriptor);
}
