#include "station/database/connection.h"

#include "common/threads/event_wait.h"
#include "station/database/firebird/attachment.h"

#include <utility>

Database::Database() = default;

Database::~Database()
{
    Close();
}

void Database::Open(const s_DBLocation& location, const DatabaseAccount& account, Access access)
{
    Close();
    m_location = location;
    m_account = account;
    m_access = access;
    Connect();
}

void Database::Create(const QString& path)
{
    Close();
    m_location = s_DBLocation::LocalFile(path);
    m_access = Access::ReadWrite;
    Adopt(Attachment::Create(path));
}

void Database::Reopen()
{
    if (!m_loss)
        m_loss = DatabaseError("База данных не открыта");
    Connect();
}

void Database::Connect()
{
    std::shared_ptr<Attachment> attachment;
    const auto attach = [&attachment, location = m_location, account = m_account, access = m_access] {
        attachment = Attachment::Open(location, account, access == Access::ReadOnly);
    };
    if (m_location.IsLocal())
        attach();
    else
        RunBesideEventLoop(attach);
    Adopt(std::move(attachment));
}

void Database::Adopt(std::shared_ptr<Attachment> attachment)
{
    Close();
    m_attachment = std::move(attachment);
    m_attachment->SetTimeout(m_timeout);
}

void Database::Close()
{
    // A query that is being read keeps the object alive, but must not keep the file open.
    if (const auto attachment = std::exchange(m_attachment, nullptr))
        attachment->Detach();
    m_loss.reset();
}

bool Database::IsAnswering()
{
    return m_attachment && !m_loss && m_attachment->ServerAnswersPromptly();
}

void Database::Use(const std::function<void(Attachment&)>& work)
{
    if (m_loss)
        throw *m_loss;
    const auto attachment = m_attachment;
    if (!attachment)
        throw DatabaseError("База данных не открыта");
    if (!attachment->ServerAnswers(ServerPulse::kFullPatience))
        throw DatabaseError("Сервер базы данных не отвечает", {isc_network_error});
    try {
        work(*attachment);
    } catch (const DatabaseError& error) {
        if (error.IsConnectionLost() && attachment == m_attachment && !m_loss) {
            m_loss = error;
            if (m_lossHandler)
                m_lossHandler(error);
        }
        throw;
    }
}

int Database::Execute(const QString& sql, const SqlParams& params)
{
    int changed = 0;
    Use([&](Attachment& attachment) { changed = attachment.Run(sql, params, [](Row&&) { return true; }); });
    return changed;
}

Rows Database::Query(const QString& sql, const SqlParams& params)
{
    Rows rows;
    Use([&](Attachment& attachment) {
        attachment.Run(sql, params, [&](Row&& row) {
            rows.push_back(std::move(row));
            return true;
        });
    });
    return rows;
}

std::optional<Row> Database::QueryRow(const QString& sql, const SqlParams& params)
{
    std::optional<Row> first;
    ForEachWhile(sql, params, [&](const Row& row) {
        first = row;
        return false;
    });
    return first;
}

qint64 Database::QueryInt(const QString& sql, const SqlParams& params, qint64 ifNone)
{
    const auto row = QueryRow(sql, params);
    return row ? row->Int64(0, ifNone) : ifNone;
}

void Database::ForEach(const QString& sql, const SqlParams& params, const std::function<void(const Row&)>& visit)
{
    ForEachWhile(sql, params, [&](const Row& row) {
        visit(row);
        return true;
    });
}

void Database::ForEachWhile(const QString& sql, const SqlParams& params, const std::function<bool(const Row&)>& visit)
{
    Use([&](Attachment& attachment) { attachment.Run(sql, params, visit); });
}

bool Database::InTransaction() const
{
    return m_attachment && m_attachment->InTransaction();
}

void Database::SetStatementTimeout(std::chrono::milliseconds timeout)
{
    m_timeout = timeout;
    if (m_attachment)
        m_attachment->SetTimeout(timeout);
}

Transaction::Transaction(Database& db) : m_db(db), m_attachment(db.m_attachment)
{
    db.Use([this](Attachment& attachment) { m_level = attachment.Begin(); });
}

Transaction::~Transaction()
{
    Rollback();
}

void Transaction::Commit()
{
    if (m_attachment.expired() || m_attachment.lock() != m_db.m_attachment)
        throw DatabaseError("Транзакция прервана: соединение с базой данных было закрыто");
    try {
        m_db.Use([this](Attachment& attachment) { attachment.Commit(m_level); });
    } catch (const DatabaseError&) {
        Rollback();
        throw;
    }
}

void Transaction::Rollback() noexcept
{
    if (const auto attachment = m_attachment.lock())
        attachment->Rollback(m_level);
}

Status TryDatabase(const std::function<void()>& work)
{
    try {
        work();
        return {};
    } catch (const DatabaseError& error) {
        return Failure{error.Text()};
    }
}

Status TryTransaction(Database& db, const std::function<void()>& work)
{
    return TryDatabase([&] {
        Transaction transaction(db);
        work();
        transaction.Commit();
    });
}
