#pragma once

#include <QString>

#include <functional>

class OperatorInterface;
class StationState;

/// What a file dialog is to show.
struct FileRequest {
    enum class Purpose { Open, Save };

    Purpose purpose;
    QString title;
    QString filterDescription;
    QString extension; ///< Of the files listed, and added to a name typed without one.
    QString proposedName = {};
};

/// Shows a file dialog and returns the chosen path, or nothing when it was cancelled.
using AskFileName = std::function<QString(const FileRequest&)>;

/// Lets the operator pick a database and a backup file, and writes the backup. A failure is told to the operator.
bool DB_ArchiveWithDialogs(OperatorInterface& ui, const AskFileName& askFileName);

/// Lets the server's operator pick a backup and a database file, and restores the one into the other. A failure is told
/// to the operator. `stopWork` stops the station and closes its database, once the operator has agreed to that; the
/// program then has to end, whatever comes of the restore.
bool DB_RestoreWithDialogs(StationState& state, OperatorInterface& ui, const AskFileName& askFileName,
                           const std::function<void()>& stopWork);
