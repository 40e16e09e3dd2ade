#include "station/database/firebird/firebird_folder.h"

#include "platform/process.h"
#include "platform/quit_signals.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/database/firebird/lock_files.h"
#include "station/database/firebird/status_vector.h"
#include "station/database/location.h"

#include <QDir>
#include <QLibraryInfo>
#include <QRegularExpression>

#include <mutex>
#include <tuple>

namespace {

// SuperClassic lets the station, its server and the backup tools have the file open together. Without the Loopback
// provider a file that cannot be opened is not tried again through whatever listens on port 3050. The lock table must
// never grow: see lock_files.h. The older ways of logging in would hand a false server the password in a form that it
// can search for at leisure. A client in another town reads its journal over a slow line.
constexpr char kCommonConfig[] = "# Written by the station at every start.\n"
                                 "ServerMode = SuperClassic\n"
                                 "Providers = Remote,Engine12\n"
                                 "DefaultDbCachePages = 2048\n"
                                 "LockMemSize = 16M\n"
                                 "AuthClient = Srp256, Srp\n"
                                 "WireCrypt = Required\n"
                                 "WireCompression = true\n";

constexpr char kSharedFolderVariable[] = "ZORVAN_FIREBIRD_FOLDER";

/// Where Debian 13 has Firebird's programs. On its search path are wrappers, which replace the $FIREBIRD that we set.
constexpr char kProgramsFolder[] = "/usr/lib/firebird/3.0/bin";

QString SystemFirebirdPath(const QString& name)
{
    return QLibraryInfo::path(QLibraryInfo::LibrariesPath) + "/firebird/3.0/" + name;
}

Status WriteIfChanged(const QString& path, const QByteArray& content)
{
    const auto present = platform::ReadFile(path);
    return present && *present == content ? Status() : platform::ReplaceFile(path, content);
}

Status CopySystemFile(const QString& folder, const QString& name)
{
    const auto content = platform::ReadFile(SystemFirebirdPath(name));
    return content ? WriteIfChanged(folder + '/' + name, *content) : Failure{content.Reason()};
}

/// Names the plug-ins by their true place: Firebird 4's client library, which Debian 13 has, loads none through a link.
Status ConfigurePlugins(const QString& folder)
{
    // Earlier versions had links to the system's there.
    for (const char* name : {"/plugins", "/plugins.conf"}) {
        if (const QFileInfo file(folder + name); file.isSymLink())
            QFile::remove(file.filePath());
    }
    QString config;
    for (const QString name : {"Engine12", "Srp"})
        config += QString("Plugin = %1 {\n    Module = %2\n}\n").arg(name, SystemFirebirdPath("plugins/" + name));
    return WriteIfChanged(folder + "/plugins.conf", config.toUtf8());
}

/// At its first connection the client library takes over SIGTERM and SIGINT, to shut the engine down and exit while
/// the station still has its last journal rows to write. This makes that first attempt and takes the signals back.
/// Not with an empty name: that is the folder of the databases, for which the engine would make a second lock file.
void StartClientLibrary()
{
    platform::KeepQuitSignalHandlers([] {
        isc_db_handle none = 0;
        isc_attach_database(StatusVector(), 0, "/none", &none, 0, nullptr);
    });
}

QString FirebirdFolder()
{
    return WithoutLinks(qEnvironmentVariable(kSharedFolderVariable, platform::InstallationPath("FB")));
}

} // namespace

QString WithoutLinks(const QString& path)
{
    const QFileInfo file(QDir(path).absolutePath());
    if (file.exists() || file.isRoot())
        return file.canonicalFilePath();
    return QDir(WithoutLinks(file.path())).filePath(file.fileName());
}

QString DatabaseFolder()
{
    return QFileInfo(WithoutLinks(s_DBLocation::Default().path)).path();
}

QString ServerRoot()
{
    return WithoutLinks(platform::InstallationPath("FB/server"));
}

QString ToolsRoot()
{
    return FirebirdFolder() + "/tools";
}

QString UsersFile()
{
    return ServerRoot() + "/security.fdb";
}

QString RestrictDatabaseAccess()
{
    static const QRegularExpression unreadable(R"([;"]|\.\.)");
    const QStringList places{DatabaseFolder(), UsersFile()};
    return places.join('/').contains(unreadable) ? QString()
                                                 : "DatabaseAccess = \"Restrict " + places.join(';') + "\"\n";
}

Status BuildFirebirdRoot(const QString& folder, const QString& extraConfig)
{
    if (!QFile::exists(SystemFirebirdPath("plugins")))
        return Failure{"Не установлен Firebird 3 (пакет firebird3.0-server-core)"};
    if (Status made = platform::MakeFolders(folder + "/intl"); !made)
        return made;
    if (Status configured = ConfigurePlugins(folder); !configured)
        return configured;
    // Through a link the engine finds WIN1251 "not installed".
    for (const char* name : {"intl/fbintl.conf", "intl/libfbintl.so"}) {
        if (Status copied = CopySystemFile(folder, name); !copied)
            return copied;
    }
    return WriteIfChanged(folder + "/firebird.conf", (kCommonConfig + extraConfig).toUtf8());
}

Status PrepareFirebirdClient()
{
    static std::mutex mutex;
    static bool prepared = false;
    const std::lock_guard lock(mutex);
    if (prepared)
        return {};

    const QString folder = FirebirdFolder();
    const bool isShared = qEnvironmentVariableIsSet(kSharedFolderVariable);
    if (Status built = BuildFirebirdRoot(folder, isShared ? QString() : RestrictDatabaseAccess()); !built)
        return built;
    // The first backup may be wanted when the disk is full. Alarms do not wait for it.
    std::ignore = BuildFirebirdRoot(ToolsRoot());
    if (Status made = platform::MakeFolders(folder + "/lock"); !made)
        return made;
    qputenv("FIREBIRD", QFile::encodeName(folder));
    qputenv("FIREBIRD_LOCK", QFile::encodeName(folder + "/lock"));
    // Whoever has started this process may have done it.
    if (const QByteArray path = qgetenv("PATH"); !path.contains(kProgramsFolder))
        qputenv("PATH", QByteArray(kProgramsFolder) + ':' + path);
    platform::UseUtf8WithoutLocale();
    if (Status room = MakeRoomForLockFiles(kRoomForLibrary); !room)
        return room;
    StartClientLibrary();
    prepared = true;
    return {};
}

Status CheckFirebirdIsOneVersion()
{
    // The locks are the C library's, their table is the engine's.
    static const QRegularExpression replaced(R"(/(libc\.so\.6|libEngine12\.so) \(deleted\))");
    const auto libraries = platform::ReadFile("/proc/self/maps");
    if (libraries && QString::fromUtf8(*libraries).contains(replaced))
        return Failure{"Система была обновлена. Закройте программу и запустите её снова."};
    return {};
}

void CloseFirebirdClient()
{
    constexpr unsigned kPatienceMs = 5000;
    ::fb_shutdown(kPatienceMs, fb_shutrsn_exit_called);
}
