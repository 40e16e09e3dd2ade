#include "station/notify/mail/sasl.h"
#include "station/notify/mail/smtp_client.h"
#include "tests/support/notify/smtp_server.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QRegularExpression>
#include <QTimeZone>

#include <gmock/gmock.h>
#include <netdb.h>

#include <future>

namespace {

/// As the system's list of services has it. 0 when it has none.
quint16 mailServicePort = 0;

const MailMessage kMail{"station@example.org", {{"guard@example.org"}}, "Тревога", "Объект 15\n.\r.ещё\r\nконец"};

/// The code of the error, or 0.
std::future<int> StartSending(const LoopbackSmtpServer& server, const std::function<void(SmtpAccount&)>& change = {},
                              const MailMessage& mail = kMail)
{
    const s_MailSetts setts = server.Settings();
    SmtpAccount account{setts.m_MailServer, setts.m_MailPort, setts.m_mailsets_SMTP_SECURITY_TYPE, setts.m_MailLogin,
                        setts.GetPasswordText()};
    if (change)
        change(account);
    return std::async(std::launch::async, [account, mail]() -> int {
        try {
            CSmtp(account).SendMail(mail);
            return 0;
        } catch (const ECSmtp& error) {
            return error.GetCode();
        }
    });
}

int Outcome(std::future<int> sending)
{
    EXPECT_TRUE(WaitFor([&] { return sending.wait_for(0s) == std::future_status::ready; }));
    return sending.get();
}

} // namespace

/// Stands in for the system's own, whose list only an administrator can change.
int getservbyname_r(const char* name, const char* protocol, servent* entry, char* /*texts*/, size_t /*size*/,
                    servent** found)
{
    const bool isListed = mailServicePort != 0 && QByteArray(name) == "mail" && QByteArray(protocol) == "tcp";
    entry->s_port = htons(mailServicePort);
    *found = isListed ? entry : nullptr;
    return 0;
}

TEST(Smtp, DeliversACyrillicMailWithADotLineInEveryModeAndWithEveryLogin)
{
    const std::pair<QByteArray, QByteArray> offeredAndUsed[] = {{"PLAIN LOGIN", "LOGIN"},
                                                                {"CRAM-MD5 PLAIN", "PLAIN"},
                                                                {"CRAM-MD5", "CRAM-MD5"},
                                                                {"DIGEST-MD5", "DIGEST-MD5"},
                                                                {}};
    for (const auto security : {SmtpSecurity::None, SmtpSecurity::StartTls, SmtpSecurity::Tls}) {
        for (const auto& [offered, used] : offeredAndUsed) {
            SCOPED_TRACE(testing::Message() << int(security) << ' ' << offered.data());
            LoopbackSmtpServer server(security);
            server.authMethods = offered;

            ASSERT_EQ(Outcome(StartSending(server)), 0);
            ASSERT_EQ(server.mails.size(), 1u);
            const ReceivedMail& mail = server.mails[0];
            EXPECT_EQ(mail.recipient, "guard@example.org");
            EXPECT_EQ(mail.body, "Объект 15\r\n.\r\n.ещё\r\nконец\r\n\r\n");
            EXPECT_EQ(mail.authMethod, used);
            EXPECT_EQ(mail.encrypted, security != SmtpSecurity::None);
            EXPECT_EQ(server.commands.back(), "QUIT");
        }
    }
}

TEST(Smtp, PortZeroIsTheSystemsMailService)
{
    const LoopbackSmtpServer server;
    mailServicePort = server.Port();
    EXPECT_EQ(Outcome(StartSending(server, [](auto& account) { account.port = 0; })), 0);
    mailServicePort = 0;
}

TEST(Smtp, NeverLogsInAtAServerThatCannotProveItsName)
{
    for (const auto security : {SmtpSecurity::StartTls, SmtpSecurity::Tls}) {
        LoopbackSmtpServer server(security);
        server.certificate = TestCertificate::For("localhost");
        EXPECT_EQ(Outcome(StartSending(server)), ECSmtp::TlsProblem) << "not trusted";

        server.certificate = TestCertificate::For("mail.example.org");
        server.certificate.Trust();
        EXPECT_EQ(Outcome(StartSending(server)), ECSmtp::TlsProblem) << "another name";
        EXPECT_FALSE(server.commands.contains("AUTH"));
    }
}

TEST(Smtp, NamesTheStepThatFailed)
{
    const struct {
        QByteArray command, reply;
        int error;
        bool quits;
    } cases[] = {
        {"", "554 no service", 402, false},
        {"EHLO", "500 100%s", 301, false},
        {"AUTH", "530 use TLS", 303, false},
        {"RCPT", "550-no such\r\n550 user", 309, true},
        {"DATA", "451 later", 307, true},
        {"QUIT", "500 what", 0, true},
        {"MAIL", QByteArray(20000, 'x'), 408, false},
    };
    for (const auto& [command, reply, error, quits] : cases) {
        LoopbackSmtpServer server;
        server.scripted[command] = reply;
        EXPECT_EQ(Outcome(StartSending(server)), error) << command.data();
        EXPECT_EQ(server.commands.contains("QUIT"), quits) << command.data();
    }

    LoopbackSmtpServer server;
    EXPECT_EQ(Outcome(StartSending(server, [](auto& account) { account.password = "wrong"; })), 406);
    EXPECT_EQ(Outcome(StartSending(server, [](auto& account) { account.password.clear(); })), 205);
    EXPECT_EQ(Outcome(StartSending(server, [](auto& account) { account.security = SmtpSecurity::StartTls; })), 416);
    EXPECT_EQ(Outcome(StartSending(server, [](auto& account) { account.port = 1; })), 104);
    server.authMethods = "XOAUTH2";
    EXPECT_EQ(Outcome(StartSending(server)), 417);
}

TEST(Smtp, NamesEveryRecipientAndWantsAnAddressForEach)
{
    LoopbackSmtpServer server;
    const auto sendTo = [&server](std::vector<MailRecipient> recipients) {
        return Outcome(StartSending(server, {}, {"a@b.ru", std::move(recipients), "", "text"}));
    };
    EXPECT_EQ(sendTo({}), 203);
    EXPECT_EQ(sendTo({{"c@d.ru"}, {"", "Nobody"}}), 209);
    EXPECT_EQ(sendTo({{"c@d.ru"}, {"e@f.ru", "Guard, night"}, {"g@h.ru", "Я"}}), 0);

    EXPECT_EQ(server.commands.count("RCPT"), 3);
    ASSERT_EQ(server.mails.size(), 1U);
    EXPECT_EQ(server.mails[0].recipient, "g@h.ru");
    EXPECT_THAT(server.mails[0].header.toStdString(),
                testing::HasSubstr("To: <c@d.ru>,\"Guard, night\"<e@f.ru>,=?UTF-8?B?0K8=?= <g@h.ru>\r\n"));
}

TEST(Smtp, GivesUpOnASilentServerAfterFiveMinutes)
{
    TestClock clock;
    LoopbackSmtpServer server;
    server.scripted["MAIL"] = "";
    auto sending = StartSending(server);
    ASSERT_TRUE(WaitFor([&] { return server.commands.contains("MAIL"); }));
    RunEventsFor(100ms);

    clock.Advance(299s);
    EXPECT_EQ(sending.wait_for(50ms), std::future_status::timeout);
    clock.Advance(2s);
    EXPECT_EQ(Outcome(std::move(sending)), ECSmtp::NotResponding);
}

TEST(Smtp, AnswersTheChallengesOfTheRfcs)
{
    EXPECT_EQ(CramMd5Answer({"tim", "tanstaaftanstaaf"}, "<1896.697170952@postoffice.reston.mci.net>"),
              "tim b913a602c7eda7a495b4e6e7334d3890");
    EXPECT_EQ(DigestMd5Answer({"chris", "secret"}, R"(realm="elwood.innosoft.com",nonce="OA6MG9tEQGm2hh",qop="auth")",
                              "imap/elwood.innosoft.com", "OA6MHXh6VqTrRk"),
              R"(charset=utf-8,username="chris",realm="elwood.innosoft.com",nonce="OA6MG9tEQGm2hh",nc=00000001,)"
              R"(cnonce="OA6MHXh6VqTrRk",digest-uri="imap/elwood.innosoft.com",)"
              R"(response=d388dad90d4bbd760a152321f2143af7,qop=auth)");
    EXPECT_FALSE(DigestMd5Answer({"chris", "secret"}, R"(nonce="unclosed)", "smtp/1.2.3.4", "1"));
}

TEST(MailMessage, HeaderCannotBeExtendedThroughItsValues)
{
    const QDateTime time(QDate(2021, 3, 4), QTime(5, 6, 7), Qt::OffsetFromUTC, 3 * 3600);
    QString data = MailDataBlock({"a@b.ru",
                                  {{"c@d.ru\r\nBcc: e@f.ru"}},
                                  "Alarm\n",
                                  ".",
                                  "a@b.ru\n",
                                  "a@b.ru\r",
                                  {},
                                  MailPriority::High,
                                  "UTF-8\"\r\n"},
                                 time);
    const QRegularExpression messageId("Message-ID: <[0-9a-f-]{36}@b.ru>\r\n");
    EXPECT_TRUE(data.contains(messageId));
    EXPECT_EQ(data.remove(messageId),
              "Date: 04 Mar 2021 05:06:07 +0300\r\nFrom: \"a@b.ru\" <a@b.ru>\r\nReply-To: a@b.ru\r\n"
              "X-Priority: 2 (High)\r\nTo: <c@d.ruBcc: e@f.ru>\r\nSubject: Alarm\r\nMIME-Version: 1.0\r\n"
              "Content-type: text/plain; charset=\"UTF-8\"\r\nContent-Transfer-Encoding: 8bit\r\n\r\n..\r\n");
}

TEST(MailMessage, HeaderAndTextFollowTheOptions)
{
    const struct {
        void (*change)(MailMessage&);
        const char* piece;
    } cases[] = {
        {[](MailMessage&) {}, "From:  <a@b.ru>\r\nX-Priority: 3 (Normal)\r\nTo: <c@d.ru>\r\nSubject:  \r\n"},
        {[](MailMessage& mail) { mail.priority = MailPriority::Low; }, "X-Priority: 4 (Low)\r\n"},
        {[](MailMessage& mail) { mail.priority = MailPriority{1}; }, "X-Priority: 3 (Normal)\r\n"},
        {[](MailMessage& mail) { mail.mailerName = "Zor\r\nvan"; }, "<a@b.ru>\r\nX-Mailer: Zorvan\r\nX-Priority"},
        {[](MailMessage& mail) { mail.recipients.resize(200, {"c@d.ru"}); }, "To: <c@d.ru>,\r\n <c@d.ru>,"},
        {[](MailMessage& mail) { mail.text = "ASCII"; }, "charset=\"US-ASCII\""},
        {[](MailMessage& mail) { mail.characterSet = "koi8-r"; },
         "\"KOI8-R\"\r\nContent-Transfer-Encoding: 8bit\r\n\r\n\xF1\r\n"},
        {[](MailMessage&) {}, "\"UTF-8\"\r\nContent-Transfer-Encoding: 8bit\r\n\r\nЯ\r\n"},
        {[](MailMessage& mail) { mail.characterSet = "UTF-16"; }, "charset=\"UTF-8\""},
        {[](MailMessage& mail) { mail.characterSet = "no such"; }, "charset=\"UTF-8\""},
        {[](MailMessage& mail) { mail.characterSet = "utf;8\\"; }, "charset=\"UTF-8\""},
        {[](MailMessage& mail) { mail.text += QChar(0) + QString("the rest"); }, "the rest\r\n"},
    };
    for (const auto& [change, piece] : cases) {
        MailMessage mail{"a@b.ru", {{"c@d.ru"}}, "", "Я"};
        change(mail);
        EXPECT_THAT(MailDataBlock(mail, platform::LocalNow()).toStdString(), testing::HasSubstr(piece));
    }
}

TEST(MailMessage, LongCyrillicTextsAreCutBetweenCharacters)
{
    const QString subject = QString("Пожар № 1 ").repeated(12);
    const QByteArray data = MailDataBlock({"a@b.ru", {{"c@d.ru"}}, subject, QString(1000, u'ж')}, platform::LocalNow());

    QString decoded;
    for (auto words = QRegularExpression(R"(=\?UTF-8\?B\?(.{1,63}?)\?=)").globalMatch(data); words.hasNext();)
        decoded += QString::fromUtf8(QByteArray::fromBase64(words.next().captured(1).toLatin1()));
    EXPECT_EQ(decoded, subject);
    EXPECT_EQ(QString::fromUtf8(data).count(u'ж'), 1000);
    for (const QByteArray& line : data.split('\n'))
        EXPECT_LT(line.size(), 1000);
}
