#include "platform/storage/files.h"
#include "station/database/backup/database_files.h"
#include "station/database/database_server.h"
#include "station/database/maintenance.h"
#include "station/notify/sendways/sms_providers.h"
#include "station/objects/storage/send_ways_storage.h"
#include "tests/support/notify/http_server.h"
#include "tests/support/notify/smtp_server.h"
#include "tests/support/runtime/recipients.h"
#include "tests/system/client_workstation.h"
#include "tests/system/station_program.h"

#include <QDirIterator>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using platform::InstallationPath;

namespace {

// No character is repeated: a backup packs such runs, which would hide a password from the search.
constexpr auto kOperatorPassword = "oper4821";
constexpr auto kWorkstationPassword = "post5932";
constexpr auto kDatabasePassword = "base6043";
constexpr auto kServicePassword = "serv7154";

/// The passwords that stand in `bytes`, in any letter case.
std::string PasswordsIn(const QByteArray& bytes)
{
    const QByteArray lowerCase = bytes.toLower();
    std::string found;
    for (const char* password : {kOperatorPassword, kWorkstationPassword, kDatabasePassword, kServicePassword}) {
        if (lowerCase.contains(password))
            found += password;
    }
    return found;
}

/// Writes down the command line and the environment of each Firebird program that is started, however short its life.
class ToolRecorder {
public:
    ToolRecorder()
    {
        // Where Debian 13 has them. The station puts this folder first on its search path, unless it is there already.
        const QString programs = "/usr/lib/firebird/3.0/bin";
        for (const QString tool : {"gbak", "isql-fb", "firebird"}) {
            const QString real = QStandardPaths::findExecutable(tool, {programs, "/usr/bin", "/usr/sbin"});
            const QString script =
                QString("#!/bin/sh\n{ echo \"ran %1 $*\"; env; } >>'%2'\nexec %3 \"$@\"\n").arg(tool, m_record, real);
            EXPECT_TRUE(platform::ReplaceFile(m_folder.filePath(tool), script.toUtf8()));
            QFile::setPermissions(m_folder.filePath(tool), QFile::ReadOwner | QFile::ExeOwner);
        }
        qputenv("PATH", QFile::encodeName(m_folder.path() + ':' + programs + ':') + m_path);
    }

    ~ToolRecorder() { qputenv("PATH", m_path); }

    QByteArray Record() const { return *platform::ReadFile(m_record); }

private:
    // Beside the test program, because nothing may be allowed to run from the temporary folder.
    const QTemporaryDir m_folder{QCoreApplication::applicationDirPath() + "/tools-XXXXXX"};
    // The database server may write only near its databases.
    const QString m_record = platform::InstallationPath("BASE/record");
    const QByteArray m_path = qgetenv("PATH");
};

class StationPasswords : public StationProgram {
protected:
    ~StationPasswords() override
    {
        m_station.reset();
        StopFirebirdServer();
    }

    /// All three services turn the station down, which gives it the most to say.
    void RegisterShopWithServices()
    {
        m_fireService.answer = m_smsService.answer = [](const HttpRequest&) { return HttpAnswer{.status = 401}; };
        ObjectConfig shop;
        shop.m_bFireMonAbsent = false;
        shop.FIREMON_ISON = true;
        shop.FIREMON_LASTSENT_SERV_UTC = GetUtcNowTimeKey();
        s_SendWaysSetts ways;
        s_MailSetts& mail = AddRecipient(shop, 0, "owner@example.org", ways).m_mail_setts = m_smtp.Settings();
        mail.SetPassword(kServicePassword);
        AddRecipient(shop, 1, "+79001234567", ways).m_sms_setts = {
            .m_provider = kSmsProviderGateway, .m_host_port = m_smsService.Port(), .m_userpass = kServicePassword};
        RegisterShop(shop);
        EXPECT_TRUE(m_a_SendWays_SaveToBase(m_db, ways));
        EXPECT_TRUE(SaveToBase(
            m_db, {true, kServerWorkstation, m_fireService.Port(), "127.0.0.1", "station", kServicePassword}));
    }

    void StorePasswordsAsEarlierVersionsDid()
    {
        m_db.Execute("insert into OPERS (OPERID, NAME, OPERPASSWORD) values (7, 'Иванов', ?)", {kOperatorPassword});
        m_db.Execute("insert into WS_RIGHTS (WS_CLIENT_NUM, LOGIN_FOR, PASSW_FOR) values (3, 'post', ?)",
                     {kWorkstationPassword});
    }

    LoopbackHttpServer m_fireService;
    LoopbackHttpServer m_smsService;
    LoopbackSmtpServer m_smtp;
};

TEST_F(StationPasswords, NoneStandsInALogASettingsFileOrACommandLineAndOnlyTheServicesOnesInABackup)
{
    const ToolRecorder tools;
    m_settings.m_databasePort = FreePort();
    m_settings.m_databasePassword = kDatabasePassword;
    RegisterShopWithServices();
    ClientWorkstation::Admit(m_db, {2});
    StorePasswordsAsEarlierVersionsDid();
    StartReceiver();
    StartStation("Zorvan3+", {"-sc"});
    ASSERT_TRUE(ReportAlarm(5));
    const auto allWereTried = [&] {
        return m_smtp.commands.contains("AUTH") && !m_smsService.requests.empty() && !m_fireService.requests.empty();
    };
    ASSERT_TRUE(WaitFor(allWereTried, 60s));
    Database client;
    const auto server = s_DBLocation::MakeClientLocation("127.0.0.1", m_settings.m_databasePort, m_db.Location().path);
    const auto connect = [&] { client.Open(server, {m_settings.m_databaseUser, kDatabasePassword}); };
    ASSERT_TRUE(WaitFor([&] { return bool(TryDatabase(connect)); }, 60s));
    client.Close();
    EXPECT_EQ(m_station->Stop(), 0);

    const QString backup = InstallationPath("BASE/new.fbk");
    ASSERT_TRUE(DB_GbakBackup(m_db.Location().path, backup));
    EXPECT_EQ(PasswordsIn(*platform::ReadFile(backup)), kServicePassword);

    const QByteArray started = tools.Record();
    EXPECT_TRUE(started.contains("ran gbak") && started.contains("ran isql-fb") && started.contains("ran firebird"));
    EXPECT_EQ(PasswordsIn(started), "");
    EXPECT_EQ(PasswordsIn((m_station->Output() + m_receiver->Output()).toUtf8()), "");
    QDirIterator files(platform::InstallationFolder(), QDir::Files | QDir::Hidden | QDir::NoSymLinks,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        if (const auto bytes = platform::ReadFile(path); bytes && !path.startsWith(InstallationPath("BASE/"))) {
            EXPECT_EQ(PasswordsIn(*bytes), "") << path.toStdString();
        }
    }
}

} // namespace
