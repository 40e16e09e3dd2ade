#pragma once

#include "platform/result.h"

#include <QFile>

#include <functional>

struct CJournalElement;

// A saved journal (*.ws) is a header of 32 bytes and the records of journal_record.h.

/// "log_<stamp>--<stamp>.ws".
QString SavedJournalName(const CJournalElement& first, const CJournalElement& second);

/// `name` in the folder, with a number before its extension while a file of that name exists.
QString UnusedFilePath(const QString& folder, const QString& name);

/// Writes one new file. It never replaces a file, and removes its own unless told to keep it.
class SavedJournalWriter {
public:
    SavedJournalWriter() = default;
    ~SavedJournalWriter();
    Q_DISABLE_COPY_MOVE(SavedJournalWriter)

    /// The folder must exist.
    Status Create(const QString& folder, const QString& name, quint8 workstation);
    /// One record or several.
    Status Add(const QByteArray& records);
    /// Marks the file as complete. It is on the disk when this returns.
    Status Complete();
    void Keep() { m_removeAtEnd = false; }

    QString Path() const { return m_file.fileName(); }
    quint32 Count() const { return m_count; }

private:
    Status Write(const QByteArray& bytes);
    Status WriteThrough(qint64 position, const QByteArray& bytes);

    QFile m_file;
    quint32 m_count = 0;
    bool m_removeAtEnd = false;
};

/// Reads the files of all versions, whatever their record size.
class SavedJournalReader {
public:
    /// Fails for a file without a header or with records of no size.
    Status Open(const QString& path);

    /// False when its writing was interrupted.
    bool IsMarkedComplete() const { return m_complete; }
    /// As the header claims.
    quint32 Count() const { return m_count; }
    /// As the length of the file allows.
    qint64 RecordsPresent() const;

    // Both give the records in the present size.
    Result<QByteArray> Record(quint32 index) { return Records(index, 1); }
    /// Hands over the first `count` records, many at a time. False when they cannot be read or `take` returns false.
    bool ReadRecords(quint32 count, const std::function<bool(const QByteArray&)>& take);

private:
    Result<QByteArray> Records(qint64 first, qint64 count);

    QFile m_file;
    bool m_complete = false;
    quint32 m_recordSize = 0;
    quint32 m_count = 0;
};
