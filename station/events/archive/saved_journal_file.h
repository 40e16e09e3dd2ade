#pragma once

#include "platform/result.h"

#include <QFile>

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
    Status Add(const QByteArray& record);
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
    quint32 RecordSize() const { return m_recordSize; }
    /// As the header claims.
    quint32 Count() const { return m_count; }
    /// As the length of the file allows.
    qint64 RecordsPresent() const;

    /// In the present record size. Fast when read in order.
    Result<QByteArray> Record(quint32 index);

private:
    QFile m_file;
    bool m_complete = false;
    quint32 m_recordSize = 0;
    quint32 m_count = 0;
};
