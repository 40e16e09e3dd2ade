#include "station/events/archive/saved_journal_file.h"

#include "common/bytes/byte_io.h"
#include "platform/storage/files.h"
#include "station/events/archive/journal_record.h"

#include <QDir>

namespace {

constexpr int kHeaderSize = 32;
constexpr int kMarkSize = 3;
constexpr int kCountOffset = 8;
constexpr char kCompleteMark[] = "UUU";
constexpr qint64 kRecordsAtOnce = 10000;

Failure FailureOf(const QFile& file)
{
    return {file.fileName() + ": " + platform::WriteErrorText(file)};
}

} // namespace

QString SavedJournalName(const CJournalElement& first, const CJournalElement& second)
{
    return "log_" + first.FileStampText() + "--" + second.FileStampText() + ".ws";
}

QString UnusedFilePath(const QString& folder, const QString& name)
{
    const QDir dir(folder);
    const int extension = name.contains('.') ? name.lastIndexOf('.') : name.size();
    QString candidate = name;
    for (int number = 2; dir.exists(candidate); ++number)
        candidate = QString(name).insert(extension, '_' + QString::number(number));
    return dir.filePath(candidate);
}

SavedJournalWriter::~SavedJournalWriter()
{
    if (!m_removeAtEnd)
        return;
    // By its name: an open file is first written to its end, and stays where a full disk refuses that.
    m_file.close();
    QFile::remove(Path());
}

Status SavedJournalWriter::Create(const QString& folder, const QString& name, quint8 workstation)
{
    m_file.setFileName(UnusedFilePath(folder, name));
    if (!m_file.open(QIODevice::WriteOnly | QIODevice::NewOnly))
        return FailureOf(m_file);
    m_removeAtEnd = true;
    return Write(
        ByteWriter().Fill(kMarkSize).U8(workstation).U32(kJournalRecordSize).U32(0).PadTo(kHeaderSize, ' ').Data());
}

Status SavedJournalWriter::Add(const QByteArray& records)
{
    m_count += records.size() / kJournalRecordSize;
    return Write(records);
}

Status SavedJournalWriter::Complete()
{
    // The mark must not reach the disk before the records that it vouches for.
    if (Status counted = WriteThrough(kCountOffset, ByteWriter().U32(m_count).Data()); !counted)
        return counted;
    return WriteThrough(0, kCompleteMark);
}

Status SavedJournalWriter::Write(const QByteArray& bytes)
{
    if (m_file.write(bytes) != bytes.size())
        return FailureOf(m_file);
    return {};
}

Status SavedJournalWriter::WriteThrough(qint64 position, const QByteArray& bytes)
{
    if (!m_file.flush() || !m_file.seek(position) || !Write(bytes) || !m_file.flush())
        return FailureOf(m_file);
    return platform::FlushToDisk(Path());
}

Status SavedJournalReader::Open(const QString& path)
{
    m_file.setFileName(path);
    if (!m_file.open(QIODevice::ReadOnly))
        return FailureOf(m_file);
    ByteReader header(m_file.read(kHeaderSize));
    m_complete = header.Bytes(kMarkSize) == kCompleteMark;
    header.Skip(1); // The workstation that wrote it.
    m_recordSize = header.U32();
    m_count = header.U32();
    header.Seek(kHeaderSize);
    if (!header.Ok() || m_recordSize == 0)
        return Failure{path + ": это не файл журнала событий"};
    return {};
}

qint64 SavedJournalReader::RecordsPresent() const
{
    return (m_file.size() - kHeaderSize) / m_recordSize;
}

bool SavedJournalReader::ReadRecords(quint32 count, const std::function<bool(const QByteArray&)>& take)
{
    // The records of other versions are fitted one by one.
    const qint64 step = m_recordSize == kJournalRecordSize ? kRecordsAtOnce : 1;
    for (qint64 first = 0; first < count; first += step) {
        const Result<QByteArray> records = Records(first, std::min(step, count - first));
        if (!records || !take(*records))
            return false;
    }
    return true;
}

/// `count` is 1 unless the file's records are of the present size.
Result<QByteArray> SavedJournalReader::Records(qint64 first, qint64 count)
{
    const qint64 position = kHeaderSize + first * m_recordSize;
    const qint64 size = count * std::min<qint64>(m_recordSize, kJournalRecordSize);
    if (m_file.pos() != position && !m_file.seek(position))
        return FailureOf(m_file);
    const QByteArray records = m_file.read(size);
    if (records.size() != size)
        return Failure{m_file.fileName() + ": не удалось прочитать запись"};
    return m_recordSize == kJournalRecordSize ? records : FitJournalRecord(records);
}
