#pragma once

#include "platform/result.h"
#include "station/database/database_error.h"
#include "station/database/location.h"
#include "station/database/row.h"

#include <chrono>
#include <functional>
#include <memory>

class Attachment;

/// One connection to a Firebird database, used by one thread at a time. Every failure is a DatabaseError.
///
///     db.Execute("update OBJECTS set NAME=? where NOMER=? and RAZDEL=?", {SqlCut(name, 50), number, partition});
///     for (const Row& row : db.Query("select NOMER, NAME from OBJECTS where RAZDEL=?", {partition}))
///         names[row.Int("NOMER")] = row.Text("NAME");
///
/// A statement joins the open Transaction, or commits by itself when there is none. A statement that fails changes
/// nothing and leaves the transaction usable. Statements are prepared once and kept by their text, so pass values
/// as parameters.
class Database {
public:
    enum class Access { ReadWrite, ReadOnly };
    static constexpr std::chrono::milliseconds kDefaultStatementTimeout = std::chrono::seconds(30);
    static constexpr std::chrono::milliseconds kNoTimeout{0};

    Database();
    ~Database();
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;

    /// Closes what was open and connects; after a failure the connection is closed. The event loop runs while
    /// another computer is waited for.
    void Open(const s_DBLocation& location, const DatabaseAccount& account = {}, Access access = Access::ReadWrite);
    /// Makes a new database without any table in a local file that does not exist yet, and opens it.
    void Create(const QString& path);
    /// Rolls back an open transaction and disconnects.
    void Close();
    /// True from Open to Close, also while the connection is lost.
    bool IsOpen() const { return m_attachment || m_loss; }
    const s_DBLocation& Location() const { return m_location; }

    /// A statement has found the connection dead. Every further one fails at once until Reopen succeeds.
    bool IsLost() const { return m_loss.has_value(); }
    /// False while a server on another computer keeps silent; it is waited for only a moment. For a poll, which can
    /// skip its turn. A statement waits up to 3 s from the beginning of the silence, and fails at once from then on as
    /// if the connection were lost; that it really is only once the silence has outlasted the statement timeout.
    bool IsAnswering();
    /// Connects again to the same place, also after a Close. After a failure the connection is lost. What an open
    /// Transaction had written is gone, and its Commit throws.
    void Reopen();
    /// Told once per loss, from inside the failing statement: it must not use the connection.
    void SetLossHandler(std::function<void(const DatabaseError&)> handler) { m_lossHandler = std::move(handler); }

    /// Runs any statement, DDL included. Returns the rows that an UPDATE or DELETE changed, else 0.
    int Execute(const QString& sql, const SqlParams& params = {});
    /// All rows of a SELECT, or the one row of an EXECUTE PROCEDURE or a RETURNING clause.
    Rows Query(const QString& sql, const SqlParams& params = {});
    /// The first row, if there is one.
    std::optional<Row> QueryRow(const QString& sql, const SqlParams& params = {});
    /// The first field of the first row; `ifNone` for NULL or no row.
    qint64 QueryInt(const QString& sql, const SqlParams& params = {}, qint64 ifNone = 0);
    /// Hands over the rows one by one without keeping them. `visit` may run other statements.
    void ForEach(const QString& sql, const SqlParams& params, const std::function<void(const Row&)>& visit);
    /// The same until `visit` returns false.
    void ForEachWhile(const QString& sql, const SqlParams& params, const std::function<bool(const Row&)>& visit);

    bool InTransaction() const;

    /// A statement that keeps the caller waiting longer is cancelled.
    void SetStatementTimeout(std::chrono::milliseconds timeout);
    std::chrono::milliseconds StatementTimeout() const { return m_timeout; }

private:
    friend class Transaction;

    /// Runs `work` on the live attachment and takes note when it turns out to be dead.
    void Use(const std::function<void(Attachment&)>& work);
    void Connect();
    void Adopt(std::shared_ptr<Attachment> attachment);

    std::shared_ptr<Attachment> m_attachment;
    s_DBLocation m_location;
    DatabaseAccount m_account;
    Access m_access = Access::ReadWrite;
    std::chrono::milliseconds m_timeout = kDefaultStatementTimeout;
    std::optional<DatabaseError> m_loss;
    std::function<void(const DatabaseError&)> m_lossHandler;
};

/// Makes the statements of its lifetime all-or-nothing: without Commit they are rolled back.
///
/// Inside another Transaction it is a savepoint: its rollback undoes only its own statements, and what it commits
/// becomes durable with the outermost one. So a function may open one without knowing whether its caller has.
class Transaction {
public:
    explicit Transaction(Database& db);
    ~Transaction();
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;

    /// Throws, with everything rolled back, when the work could not be kept.
    void Commit();
    void Rollback() noexcept;

private:
    Database& m_db;
    std::weak_ptr<Attachment> m_attachment;
    quint64 m_level = 0;
};

/// Runs `work` and turns a DatabaseError into a failure with its text.
Status TryDatabase(const std::function<void()>& work);

/// The same inside a Transaction, which is committed when `work` returns.
Status TryTransaction(Database& db, const std::function<void()>& work);
