#pragma once

#include "platform/result.h"

#include <stop_token>

class OperatorInterface;

// These three block for as long as the file takes, so the GUI thread calls them through RunBesideEventLoop. Each makes
// its target readable by its owner only, and on a failure leaves an earlier file of that name as it was.

/// Writes a backup of a database, which may be in use.
Status DB_GbakBackup(const QString& databaseFile, const QString& backupFile);

/// Builds a database from a backup. It refuses to replace a database that is in use.
Status DB_GbakRestore(const QString& backupFile, const QString& databaseFile);

/// Copies a file that nobody writes to meanwhile.
Status CopyDatabaseFile(const QString& from, const QString& to, const std::stop_token& stop = {});

/// Asks the operator to stop whoever else has the database open. False when he gives up.
bool AskToStopClients(OperatorInterface& ui);

enum class FileWait { Free, GivenUp };

/// Asks so until nobody has the file open or the operator gives up.
FileWait WaitDatabaseFileFree(const QString& path, OperatorInterface& ui);
