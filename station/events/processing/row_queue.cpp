#include "station/events/processing/row_queue.h"

#include "common/text/cp1251.h"
#include "common/text/format_text.h"
#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/actions/notices/cabinet.h"
#include "station/events/event_context.h"

#include <QFile>

namespace {

QString Describe(const JournalInsert& row)
{
    const QString time = TimeKeyToLocalVariantTime(row.timeUtc).toString("dd.MM.yyyy hh:mm:ss");
    return FormatText("%s объект %s, сообщение %s %d, данные %d, пользователь %d, Contact ID %d", time,
                      ObjAddrFormat(row.address, false), QChar(row.kind), row.code, row.dataWord, row.user,
                      row.contactId);
}

void LogUnwritten(const JournalInsert& row, const QString& reason)
{
    const QString line = Describe(row) + ": " + reason.simplified();
    QFile log(platform::InstallationPath(JournalRowQueue::kFailureLog));
    if (!log.open(QIODevice::Append) || log.write(ToCp1251(line + "\r\n")) < 0 || !log.flush())
        qWarning("%s", qUtf8Printable(line));
}

/// An insert dates its row with the moment of writing, which for a row that had to wait is not that of its event.
void SetTimeOfEvent(Database& db, qint64 id, const JournalInsert& row)
{
    db.Execute("update MESS_LOG set DMESSAGE=? where MESSAGE_ID=?", {TimeKeyToLocalVariantTime(row.timeUtc), id});
}

QString RefusalHeading(char kind)
{
    switch (kind) {
    case kMessKindSystem:
        return "ошибка A_1 при записи в базу в\nSendMessageToBaseLog_NAU()";
    case kMessKindOperator:
        return "ошибка U_1 при записи в базу в ProMes_SendMesToBaseLog_NAU()";
    default:
        return "Сообщение от объекта не записано в журнал";
    }
}

QString WhereToLook()
{
    return "Незаписанные сообщения перечислены в файле " + platform::InstallationPath(JournalRowQueue::kFailureLog);
}

} // namespace

void JournalRowQueue::Add(JournalInsert row)
{
    if (m_outage)
        LogUnwritten(row, *m_outage);
    m_rows.push_back(std::move(row));
    if (m_rows.size() > kMaxWaitingRows) {
        m_rows.pop_front();
        ++m_givenUp;
    }
}

bool JournalRowQueue::HoldsAlarms() const
{
    return std::ranges::any_of(m_rows, [](const JournalInsert& row) { return row.quitReason == kQuitAwaited; });
}

JournalRowQueue::~JournalRowQueue()
{
    m_givenUp += m_rows.size();
    LogGivenUp();
}

void JournalRowQueue::LogGivenUp()
{
    if (m_givenUp > 0)
        qWarning("journal: rows that are in %s only: %zu", kFailureLog, std::exchange(m_givenUp, 0));
}

qint64 JournalRowQueue::Commit()
{
    return m_outage ? 0 : WriteAll();
}

void JournalRowQueue::Retry()
{
    WriteAll();
    LogGivenUp();
}

qint64 JournalRowQueue::WriteAll()
{
    qint64 lastId = 0;
    try {
        while (!m_rows.empty()) {
            for (const Attempt& attempt : WriteBatch()) {
                JournalInsert& row = m_rows.front();
                lastId = attempt.id;
                row.rowIdText = QString::number(attempt.id);
                if (attempt.refusal.isEmpty())
                    CZorvanNView_ProMes_SendMesToBaseLog_NAU__SendToPrivateCabinet(m_context, row);
                else
                    ReportRefusal(row, attempt.refusal);
                m_rows.pop_front();
            }
        }
    } catch (const DatabaseError& error) {
        if (m_outage != error.Text())
            qWarning("journal: the database takes no rows: %s", qUtf8Printable(error.Text().simplified()));
        if (!std::exchange(m_outage, error.Text()))
            BeginOutage(error.Text());
        return 0;
    }
    if (m_outage)
        qInfo("journal: the database takes rows again");
    m_outage.reset();
    return lastId;
}

/// Throws, with nothing written, when the fault is not that of a single row.
std::vector<JournalRowQueue::Attempt> JournalRowQueue::WriteBatch()
{
    Database& db = m_context.state.m_db;
    std::vector<Attempt> attempts(std::min(m_rows.size(), kRowsPerCommit));
    Transaction transaction(db);
    for (std::size_t i = 0; i < attempts.size(); ++i) {
        try {
            attempts[i].id = m_rows[i].InsertIntoMessLog(db);
            if (m_outage)
                SetTimeOfEvent(db, attempts[i].id, m_rows[i]);
        } catch (const DatabaseError& error) {
            if (db.IsLost() || error.IsDatabaseUnwritable() || error.IsLockConflict())
                throw;
            attempts[i].refusal = error.Text();
        }
    }
    transaction.Commit();
    return attempts;
}

void JournalRowQueue::BeginOutage(const QString& reason)
{
    for (const JournalInsert& row : m_rows)
        LogUnwritten(row, reason);
    const QString text = "Сообщения не записываются в журнал: база данных недоступна.\r\n"
                         "Они будут записаны, когда она снова заработает.\r\n";
    m_context.operatorInterface.Notify({.text = text + WhereToLook() + "\r\n" + reason, .severity = Severity::Error});
}

void JournalRowQueue::ReportRefusal(const JournalInsert& row, const QString& reason)
{
    LogUnwritten(row, reason);
    ++m_givenUp;
    if (!m_refusalNotices.RestartIfExpired())
        return;
    const QStringList lines = {RefusalHeading(row.kind), Describe(row), WhereToLook(), reason};
    m_context.operatorInterface.Notify({.text = lines.join("\r\n"), .severity = Severity::Error});
}
