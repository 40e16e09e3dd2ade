#include "station/database/database_server.h"

#include "common/threads/event_wait.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"
#include "station/database/firebird/firebird_folder.h"
#include "station/database/firebird/lock_files.h"
#include "station/database/firebird/tools.h"
#include "station/database/station_state.h"

#include <QDebug>
#include <QFileInfo>
#include <QNetworkProxy>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTcpServer>

#include <thread>
#include <utility>

namespace {

constexpr auto kRetryDelay = 3s;
/// How long a server may take to close its files before it is killed.
constexpr auto kStopPatience = 10s;
/// Firebird hangs when it is asked to end while it is still starting, so a young server is given this long first.
/// It must not be killed instead: it may hold a lock that it shares with our own engine, which would wait for ever.
constexpr auto kStartingTime = 2s;
constexpr auto kPortCheckPeriod = 10s;
/// For the server's own lock files and its list of users.
constexpr qint64 kRoomNeeded = 40 << 20;

QString TemporaryFolder()
{
    return ServerRoot() + "/temp";
}

QString ServerProgram()
{
    const QString onPath = QStandardPaths::findExecutable("firebird");
    return onPath.isEmpty() ? "/usr/sbin/firebird" : onPath;
}

/// Makes the server's list of users anew, so that it holds the account of the settings and no earlier one.
Status CreateSecurityDatabase(const QString& path, const DatabaseAccount& account)
{
    const QString user = account.user.toUpper();
    if (!QRegularExpression(R"(\A[A-Z][A-Z0-9_]{0,30}\z)").match(user).hasMatch() || account.password.isEmpty())
        return Failure{
            "Имя пользователя базы данных должно состоять из латинских букв и цифр, а пароль не может быть пустым"};

    QString script = QString("create database '%1';\ncreate user \"%2\" password '%3' using plugin Srp;\n")
                         .arg(SqlDoubleApostrophes(path), user, SqlDoubleApostrophes(account.password));
    if (user != kDatabaseOwner)
        script += QString("create global mapping STATION using plugin Srp from user \"%1\" to user %2;\n")
                      .arg(user, kDatabaseOwner);
    QFile::remove(path);
    return RunProgramAndWait(
        {"isql-fb", {"-quiet", "-bail", "-charset", "UTF8"}, (script + "commit;\n").toUtf8(), ServerRoot()});
}

bool IsPortFree(quint16 port)
{
    QTcpServer probe;
    probe.setProxy(QNetworkProxy::NoProxy);
    return probe.listen(QHostAddress::AnyIPv4, port);
}

Status PrepareServer(quint16 port, const DatabaseAccount& account)
{
    if (Status same = CheckFirebirdIsOneVersion(); !same)
        return same;
    // A server that finds its port taken just keeps waiting for it.
    if (!IsPortFree(port))
        return Failure{
            QString("Порт %1 занят другой программой, обычно системной службой Firebird. Её отключает команда\n"
                    "sudo systemctl disable --now firebird3.0")
                .arg(port)};

    const QString config = QString("RemoteServicePort = %1\nRemoteBindAddress = 0.0.0.0\nSecurityDatabase = \"%2\"\n")
                               .arg(QString::number(port), UsersFile());
    if (Status built = BuildFirebirdRoot(ServerRoot(), config + RestrictDatabaseAccess()); !built)
        return built;
    if (Status made = platform::MakeFolders(TemporaryFolder()); !made)
        return made;
    if (FreeRoomIn(ServerRoot()) < kRoomNeeded)
        return Failure{"Диск заполнен. Освободите на нём место: " + ServerRoot()};
    return CreateSecurityDatabase(UsersFile(), account);
}

/// Now and then Firebird starts without the thread that answers SIGTERM, and nothing but force ever ends that server.
/// It is killed once it is idle, and so holds no lock.
void EndServer(qint64 processId, QDeadlineTimer starting)
{
    std::this_thread::sleep_for(starting.remainingTimeAsDuration());
    platform::EndMarkedProcess(processId, "FIREBIRD=" + ServerRoot(), kStopPatience);
}

} // namespace

void StopFirebirdServer()
{
    for (const QString& root : {ServerRoot(), ToolsRoot()}) {
        for (const qint64 id : platform::FindProcessesByFolder("FIREBIRD", root))
            platform::EndMarkedProcess(id, "FIREBIRD=" + root, kStopPatience);
    }
}

DatabaseServer::DatabaseServer(OperatorInterface& ui)
    : m_ui(ui), m_nextAttempt([this] { CarryOutPlan(); }), m_portCheck([this] { CheckPort(); })
{
    m_process.setStandardInputFile(QProcess::nullDevice());
    m_process.setStandardOutputFile(QProcess::nullDevice());
    m_process.setStandardErrorFile(QProcess::nullDevice());
    QObject::connect(&m_process, &QProcess::stateChanged, &m_process, [this](QProcess::ProcessState state) {
        if (state != QProcess::NotRunning)
            return;
        // Any stranger's malformed packet does that. The delay before the next start bounds the lines.
        qWarning("The database server for the client workstations has ended by itself");
        RetryLater("Сервер завершил работу и будет запущен снова.");
    });
}

DatabaseServer::~DatabaseServer()
{
    const QSignalBlocker quiet(m_process);
    if (m_process.state() == QProcess::NotRunning)
        return;
    EndServer(m_process.processId(), m_starting);
    m_process.close();
}

void DatabaseServer::Follow(const StationState& state)
{
    std::optional<Plan> plan;
    if (state.IsServer() && state.m_workstations.AnyEnabled())
        plan = Plan{state.m_settings.m_databasePort, state.Account()};
    if (plan == m_plan)
        return;
    m_plan = plan;
    m_reportedTrouble.clear();
    m_nextAttempt.StartOnce(0ms);
}

void DatabaseServer::Stop()
{
    m_plan.reset();
    m_nextAttempt.Stop();
    EndProcess();
}

void DatabaseServer::EndProcess()
{
    const QSignalBlocker quiet(m_process);
    if (const qint64 id = m_process.processId(); id != 0) {
        // Unlike a wait in the event loop, this one is not cut short when the program is told to quit.
        RunBesideEventLoop([id, starting = m_starting] { EndServer(id, starting); });
        if (m_process.processId() == id)
            m_process.close();
    }
    m_users.Close();
}

void DatabaseServer::CarryOutPlan()
{
    EndProcess();
    if (!m_plan)
        return;
    const Plan plan = *m_plan;
    Status prepared;
    RunBesideEventLoop([&] { prepared = PrepareServer(plan.port, plan.account); });
    // The event loop has run, and with it perhaps Follow or Stop.
    if (m_plan != plan)
        return;
    if (prepared)
        Launch();
    else
        RetryLater(prepared.Reason());
}

void DatabaseServer::Launch()
{
    if (!QFile::exists(ServerProgram()))
        return RetryLater("Не установлен пакет firebird3.0-server.");
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("FIREBIRD", ServerRoot());
    environment.insert("FIREBIRD_TMP", TemporaryFolder());
    m_process.setProcessEnvironment(environment);
    // Through the backup services whoever has the database password could otherwise write any file of ours.
    const QString lockFolder = QFile::decodeName(qgetenv("FIREBIRD_LOCK"));
    if (const Status confined =
            m_process.confinement.Prepare({DatabaseFolder(), lockFolder, TemporaryFolder(), UsersFile()});
        !confined)
        qWarning().noquote() << "The database server is not kept from writing other files:" << confined.Reason();
    // While we have it open, the lock files of the list of users keep the room that they get with it. Without that a
    // login on a full disk ends the server, perhaps with a lock that it shares with our own engine.
    if (const Status held = TryDatabase([this] { m_users.Open(s_DBLocation::LocalFile(UsersFile())); }); !held)
        qWarning().noquote() << "The database server's list of users could not be opened:"
                             << held.Reason().simplified();
    m_starting.setRemainingTime(kStartingTime);
    m_process.start(ServerProgram(), QStringList());
    m_listens = true;
    m_portCheck.Start(kPortCheckPeriod);
}

/// When it has run out of connections, perhaps before the first check, the server lives on but never takes one again.
void DatabaseServer::CheckPort()
{
    const bool listens = m_plan && !IsPortFree(m_plan->port);
    if (std::exchange(m_listens, listens) && !listens && IsRunning())
        RetryLater("Сервер перестал принимать подключения и будет запущен снова.");
}

void DatabaseServer::RetryLater(QString trouble)
{
    // Whatever has ended the last server, another one then has to wait for the program's next start.
    if (const Status same = CheckFirebirdIsOneVersion(); !same)
        trouble = same.Reason();
    if (std::exchange(m_reportedTrouble, trouble) != trouble)
        m_ui.Notify({"Рабочие станции не могут подключиться к базе данных.\n" + trouble, "Сервер базы данных",
                     Severity::Error});
    m_nextAttempt.StartOnce(kRetryDelay);
}
