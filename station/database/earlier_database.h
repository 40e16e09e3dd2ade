#pragma once

#include "platform/result.h"

class OperatorInterface;

/// Readies a database file that was copied from the computer of an earlier version. One whose name differs from `path`
/// only in its letters' case gets that name. One of an older Firebird, which cannot be opened here, is put aside if the
/// operator agrees, so that he can restore its backup. Fails when the station must not go on with a new database.
Status AdoptEarlierDatabase(const QString& path, OperatorInterface& ui);
