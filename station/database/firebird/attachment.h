#pragma once

#include "station/database/firebird/server_pulse.h"
#include "station/database/firebird/statement.h"
#include "station/database/firebird/statement_watchdog.h"
#include "station/database/location.h"

#include <atomic>
#include <functional>
#include <list>

/// The client library's side of one Database from connect to disconnect: its handles and prepared statements.
class Attachment {
public:
    using RowSink = std::function<bool(Row&&)>;

    static std::shared_ptr<Attachment> Open(s_DBLocation location, const DatabaseAccount& account, bool readOnly);
    static std::shared_ptr<Attachment> Create(const QString& path);

    Attachment(isc_db_handle db, bool remote, bool readOnly);
    ~Attachment();

    void Detach() noexcept;
    void SetTimeout(std::chrono::milliseconds timeout) { m_timeout = timeout; }

    /// False while a server on another computer keeps silent. Nothing but `Detach` may be called then.
    bool ServerAnswers(ServerPulse::Clock::duration patience);
    bool ServerAnswersPromptly() { return ServerAnswers(m_pulse.ShortPatience()); }

    /// Executes `sql` and feeds `sink` until it returns false. Returns the number of changed rows.
    int Run(const QString& sql, const SqlParams& params, const RowSink& sink);

    /// Starts the transaction, or a savepoint inside it, and returns the number by which it is ended.
    quint64 Begin();
    void Commit(quint64 level);
    /// Also ends the levels begun after it; does nothing for one that has ended.
    void Rollback(quint64 level) noexcept;
    bool InTransaction() const { return !m_levels.empty(); }

private:
    using Watch = StatementWatchdog::Watch;
    using CachedStatement = std::pair<QString, std::unique_ptr<Statement>>;

    void Ping();
    void StartTransaction(isc_tr_handle& transaction);
    void CommitTransaction(isc_tr_handle& transaction);
    void Abandon(isc_tr_handle& transaction) noexcept;
    int RunIn(isc_tr_handle& transaction, const QString& sql, const SqlParams& params, const RowSink& sink);
    std::unique_ptr<Statement> TakeStatement(isc_tr_handle& transaction, const QString& sql);
    void KeepStatement(const QString& sql, std::unique_ptr<Statement> statement);
    void RunSavepointCommand(const QString& command, std::ptrdiff_t depth);

    isc_db_handle m_db;
    bool m_remote;
    bool m_readOnly;
    isc_tr_handle m_transaction = 0;
    /// The transaction and its savepoints, outermost first.
    std::vector<quint64> m_levels;
    quint64 m_lastLevel = 0;
    /// Most recently used first. A statement is taken out while it runs, so its rows' reader may run it again.
    std::list<CachedStatement> m_statements;
    int m_runningStatements = 0;
    std::atomic<std::chrono::milliseconds> m_timeout{};
    StatementWatchdog m_watchdog;
    ServerPulse m_pulse{[this] { Ping(); }};
};
