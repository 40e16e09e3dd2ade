#pragma once

#include "platform/result.h"

#include <QStringList>

#include <stop_token>

/// Saved journals of one folder that are to become one file. Their records are neither sorted nor compared; a file
/// that is incomplete, or whose length does not match its header, is left out and left where it is.
struct JournalJoin {
    QString folder;
    QStringList names; ///< In the order in which they are joined.
    QString targetFolder;
    QString processedFolder;
    bool moveSources = true; ///< To `processedFolder`.

    /// Sorts the chosen files by name and proposes the sub-folders JOINED and PROCESSED.
    static JournalJoin OfFiles(const QStringList& paths);
};

struct JoinedJournal {
    QString path;         ///< Its name has a number added when the target's was taken.
    QStringList notMoved; ///< Sources that were to be moved and could not be.
    QString message;      ///< For the operator.
};

// The reason of a failure is the text for the operator.

/// From the times of the first and the last record.
Result<QString> JoinedJournalName(const JournalJoin& join);
/// Replaces no file, and moves nothing before the target is on the disk. It blocks for as long as the files take; a
/// `stop` that comes while they are copied makes it fail, with nothing changed.
Result<JoinedJournal> JoinJournals(const JournalJoin& join, quint8 workstation, const std::stop_token& stop = {});
