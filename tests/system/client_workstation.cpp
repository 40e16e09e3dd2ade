#include "tests/system/client_workstation.h"

#include "platform/storage/settings_store.h"
#include "station/core/rights/operator_record.h"
#include "station/core/rights/password_hash.h"
#include "station/core/settings/program_settings.h"
#include "station/core/settings/settings_documents.h"
#include "station/database/connection.h"
#include "station/objects/objects_list.h"
#include "tests/support/wait_for.h"

#include <QScopeGuard>

#include <sys/inotify.h>
#include <unistd.h>

namespace {

constexpr auto kLogin = "post";
constexpr auto kPassword = "secret";

/// While the result lives, the folder is the test's own installation.
[[nodiscard]] auto VisitInstallation(const QString& folder)
{
    const QByteArray own = qgetenv("ZORVAN_HOME");
    qputenv("ZORVAN_HOME", QFile::encodeName(folder));
    return qScopeGuard([own] { qputenv("ZORVAN_HOME", own); });
}

void StoreClientSettings(int number, const s_ProgramSettings& server)
{
    s_ProgramSettings settings;
    settings.SetWorkStation(number);
    settings.SetNetAccount(kLogin, kPassword);
    settings.m_netClientAddress = "127.0.0.1";
    settings.m_netClientPort = server.m_netServerPort;
    settings.m_databasePort = server.m_databasePort;
    EXPECT_TRUE(platform::CreateInstallationFolder());
    EXPECT_TRUE(settings.SaveLoadJson(true));
    platform::s_RegistryKey(kSettingsStoreKey).WriteDword("LastOperator", kLastOperatorNumber);
}

} // namespace

void ClientWorkstation::Admit(Database& serverDatabase, const std::vector<int>& numbers)
{
    serverDatabase.Execute("delete from WS_RIGHTS");
    QString workstations = "1|";
    for (const int number : numbers) {
        serverDatabase.Execute(
            "insert into WS_RIGHTS (DELETED_MARK, WS_CLIENT_NUM, CAN_QUIT, ISENABLETOCONNECT, LOGIN_FOR, PASSWORD_HASH) "
            "values (0, ?, 1, 1, ?, ?)",
            {number, kLogin, HashPassword(kPassword)});
        workstations += QString::number(number) + '|';
    }
    serverDatabase.Execute("update OBJ_GROUPS set DEST_WS = ?", {workstations});
}

ClientWorkstation::ClientWorkstation(int number, const s_ProgramSettings& server)
    : m_number(quint8(number)), m_sirenWatch(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
{
    {
        const auto visit = VisitInstallation(m_folder.path());
        StoreClientSettings(number, server);
    }
    m_program.emplace("Zorvan3+", m_folder.path());
    // The program makes the file when it starts.
    const QByteArray siren = QFile::encodeName(m_folder.filePath("alarm.wav"));
    EXPECT_TRUE(WaitFor([&] { return inotify_add_watch(m_sirenWatch, siren.constData(), IN_OPEN) >= 0; }));
}

ClientWorkstation::~ClientWorkstation()
{
    ::close(m_sirenWatch);
}

bool ClientWorkstation::TakeSiren()
{
    char events[4096];
    return ::read(m_sirenWatch, events, sizeof events) > 0;
}

LampSnapshot ClientWorkstation::SavedLamps() const
{
    const auto visit = VisitInstallation(m_folder.path());
    CZV3ObjectsList objects;
    EXPECT_TRUE(m_a_SnapShot_FrFile(objects, m_number, {}));
    return objects.m_a_SnapShot;
}
