#pragma once

#include "station/events/journal/journal_element.h"

#include <QByteArray>

class ByteReader;

/// The size of a journal row in the files that this version writes.
constexpr int kJournalRecordSize = 72;

/// The row as a saved journal holds it: without its id and its comment.
QByteArray JournalElementToRecord(const CJournalElement& element);
/// From a record of `kJournalRecordSize` bytes. The acknowledgement flags of old files become a reason.
CJournalElement JournalElementFromRecord(const QByteArray& record);
/// Of one record among many, without the cost of reading the rest of it.
s_ObjAddr JournalRecordAddress(ByteReader& records, int index);
/// Likewise: a later row has a larger one.
quint64 JournalRecordStamp(ByteReader& records, int index);

/// A record of another version, cut or filled up with the values of an empty row.
QByteArray FitJournalRecord(const QByteArray& record);
