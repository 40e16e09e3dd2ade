#include "station/database/firebird/attachment.h"

#include "common/connect_to_host.h"
#include "station/database/database_error.h"
#include "station/database/firebird/firebird_folder.h"
#include "station/database/firebird/lock_files.h"
#include "station/database/firebird/status_vector.h"

#include <QFile>
#include <QHostAddress>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QTcpSocket>
#include <QtEndian>

#include <algorithm>

namespace {

constexpr std::size_t kMaxKeptStatements = 200;
constexpr qint32 kLoginTimeoutSeconds = 5;
constexpr int kMaxParameterLength = 255;
constexpr char kCharset[] = "WIN1251";

/// The options of a connection, in the client library's tag-length-value form.
class ConnectOptions {
public:
    explicit ConnectOptions(const QString& user)
    {
        AddText(isc_dpb_utf8_filename, {});
        AddText(isc_dpb_lc_ctype, kCharset);
        AddText(isc_dpb_user_name, user.toUtf8());
        AddNumber(isc_dpb_sql_dialect, SQL_DIALECT_V6);
    }

    void AddText(char tag, const QByteArray& value)
    {
        if (value.size() > kMaxParameterLength)
            throw DatabaseError("Слишком длинное имя пользователя или пароль базы данных");
        m_bytes.append(tag).append(static_cast<char>(value.size())).append(value);
    }

    void AddNumber(char tag, qint32 value)
    {
        QByteArray bytes(sizeof value, 0);
        qToLittleEndian(value, bytes.data());
        AddText(tag, bytes);
    }

    short Size() const { return static_cast<short>(m_bytes.size()); }
    const char* Data() const { return m_bytes.constData(); }

private:
    QByteArray m_bytes = QByteArray(1, isc_dpb_version1);
};

void Require(const Status& status)
{
    if (!status)
        throw DatabaseError(status.Reason());
}

/// The address at which the server answers. For a computer that keeps silent the client library would wait two minutes,
/// and nothing could cut that short. Of a name it would try an IPv6 address first, where no server listens.
QString FindServer(const s_DBLocation& location)
{
    QTcpSocket socket;
    ConnectToHost(socket, location.host.trimmed(), location.port);
    if (!socket.waitForConnected(kLoginTimeoutSeconds * 1000))
        throw DatabaseError("Сервер базы данных не отвечает: " + socket.errorString(), {isc_network_error});
    return socket.peerAddress().toString();
}

} // namespace

std::shared_ptr<Attachment> Attachment::Open(s_DBLocation location, const DatabaseAccount& account, bool readOnly)
{
    Require(PrepareFirebirdClient());
    if (location.IsLocal())
        Require(MakeRoomForLockFiles(kRoomForDatabase));
    ConnectOptions options(location.IsLocal() ? kDatabaseOwner : account.user);
    if (!location.IsLocal()) {
        location.host = FindServer(location);
        options.AddText(isc_dpb_password, account.password.toUtf8());
        options.AddNumber(isc_dpb_connect_timeout, kLoginTimeoutSeconds);
    }
    StatusVector status;
    isc_db_handle db = 0;
    isc_attach_database(status, 0, location.MakeDbName().toUtf8().constData(), &db, options.Size(), options.Data());
    status.Check();
    auto attachment = std::make_shared<Attachment>(db, !location.IsLocal(), readOnly);
    if (location.IsLocal())
        Require(FillLockFiles());
    return attachment;
}

std::shared_ptr<Attachment> Attachment::Create(const QString& path)
{
    Require(PrepareFirebirdClient());
    Require(MakeRoomForLockFiles(kRoomForDatabase));
    ConnectOptions options(kDatabaseOwner);
    options.AddNumber(isc_dpb_page_size, kDatabasePageSize);
    options.AddText(isc_dpb_set_db_charset, kCharset);
    // Without this the engine silently replaces an existing file.
    options.AddNumber(isc_dpb_overwrite, 0);
    StatusVector status;
    isc_db_handle db = 0;
    isc_create_database(status, 0, path.toUtf8().constData(), &db, options.Size(), options.Data(), 0);
    status.Check();
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner);
    auto attachment = std::make_shared<Attachment>(db, /*remote=*/false, /*readOnly=*/false);
    Require(FillLockFiles());
    return attachment;
}

Attachment::Attachment(isc_db_handle db, bool remote, bool readOnly)
    : m_db(db), m_remote(remote), m_readOnly(readOnly), m_watchdog(db, remote)
{
}

Attachment::~Attachment()
{
    Detach();
}

void Attachment::Detach() noexcept
{
    // Without a farewell that nobody may answer: the server ends by itself what a broken connection has left open.
    if (m_db && !ServerAnswersPromptly())
        m_pulse.EndQuestion([this] { fb_cancel_operation(StatusVector(), &m_db, fb_cancel_abort); });
    m_levels.clear();
    Abandon(m_transaction);
    const Watch watch(m_watchdog, m_timeout);
    m_statements.clear();
    if (!m_db)
        return;
    isc_detach_database(StatusVector(), &m_db);
    if (!m_remote)
        KeepSpareRoom();
}

bool Attachment::ServerAnswers(ServerPulse::Clock::duration patience)
{
    // What has begun must be able to go on, or at least to be rolled back.
    return !m_remote || InTransaction() || m_runningStatements > 0 || m_pulse.Beats(patience);
}

/// A failure stays with the handle, and the next statement reports it.
void Attachment::Ping()
{
    const Watch watch(m_watchdog, m_timeout);
    fb_ping(StatusVector(), &m_db);
}

void Attachment::StartTransaction(isc_tr_handle& transaction)
{
    // Without rec_version a read would fail while another workstation is writing the row.
    const char options[] = {isc_tpb_version3, static_cast<char>(m_readOnly ? isc_tpb_read : isc_tpb_write),
                            isc_tpb_read_committed, isc_tpb_rec_version, isc_tpb_nowait};
    const Watch watch(m_watchdog, m_timeout);
    StatusVector status;
    isc_start_transaction(status, &transaction, 1, &m_db, static_cast<int>(sizeof options), options);
    status.Check();
}

void Attachment::CommitTransaction(isc_tr_handle& transaction)
{
    const Watch watch(m_watchdog, m_timeout);
    StatusVector status;
    isc_commit_transaction(status, &transaction);
    status.Check();
    m_pulse.NoteAnswer();
}

void Attachment::Abandon(isc_tr_handle& transaction) noexcept
{
    if (!transaction)
        return;
    const Watch watch(m_watchdog, m_timeout);
    isc_rollback_transaction(StatusVector(), &transaction);
    transaction = 0;
}

int Attachment::Run(const QString& sql, const SqlParams& params, const RowSink& sink)
{
    const QScopedValueRollback running(m_runningStatements, m_runningStatements + 1);
    if (InTransaction())
        return RunIn(m_transaction, sql, params, sink);

    isc_tr_handle own = 0;
    const auto guard = qScopeGuard([&] { Abandon(own); });
    StartTransaction(own);
    const int changed = RunIn(own, sql, params, sink);
    CommitTransaction(own);
    return changed;
}

int Attachment::RunIn(isc_tr_handle& transaction, const QString& sql, const SqlParams& params, const RowSink& sink)
{
    Watch watch(m_watchdog, m_timeout);
    auto statement = TakeStatement(transaction, sql);
    if (statement->ChangesSchema())
        m_statements.clear();
    statement->Execute(transaction, params);
    while (auto row = statement->Fetch(transaction)) {
        watch.Pause();
        const bool wantsMore = sink(std::move(*row));
        watch.Restart();
        if (!wantsMore)
            break;
    }
    const int changed = statement->Finish();
    if (!statement->ChangesSchema())
        KeepStatement(sql, std::move(statement));
    return changed;
}

std::unique_ptr<Statement> Attachment::TakeStatement(isc_tr_handle& transaction, const QString& sql)
{
    const auto kept = std::ranges::find(m_statements, sql, &CachedStatement::first);
    if (kept == m_statements.end())
        return std::make_unique<Statement>(m_db, transaction, sql);
    auto statement = std::move(kept->second);
    m_statements.erase(kept);
    return statement;
}

void Attachment::KeepStatement(const QString& sql, std::unique_ptr<Statement> statement)
{
    m_statements.emplace_front(sql, std::move(statement));
    if (m_statements.size() > kMaxKeptStatements)
        m_statements.pop_back();
}

void Attachment::RunSavepointCommand(const QString& command, std::ptrdiff_t depth)
{
    RunIn(m_transaction, command + " LEVEL_" + QString::number(depth), {}, {});
}

quint64 Attachment::Begin()
{
    if (InTransaction())
        RunSavepointCommand("savepoint", std::ssize(m_levels));
    else
        StartTransaction(m_transaction);
    return m_levels.emplace_back(++m_lastLevel);
}

void Attachment::Commit(quint64 level)
{
    const auto found = std::ranges::find(m_levels, level);
    if (found == m_levels.end())
        throw DatabaseError("Транзакция уже завершена");
    if (found == m_levels.begin())
        CommitTransaction(m_transaction);
    else
        RunSavepointCommand("release savepoint", found - m_levels.begin());
    m_levels.erase(found, m_levels.end());
}

void Attachment::Rollback(quint64 level) noexcept
{
    const auto found = std::ranges::find(m_levels, level);
    if (found == m_levels.end())
        return;
    const auto depth = found - m_levels.begin();
    m_levels.erase(found, m_levels.end());
    if (depth == 0) {
        Abandon(m_transaction);
        return;
    }
    try {
        RunSavepointCommand("rollback to savepoint", depth);
        RunSavepointCommand("release savepoint", depth);
    } catch (const DatabaseError&) {
        // Half-done work must never be committed. With the handle gone, all that the outer levels try now fails.
        Abandon(m_transaction);
    }
}
