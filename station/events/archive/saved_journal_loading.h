#pragma once

#include <stop_token>

class CSavedLogArray;
class OperatorInterface;
class QString;

/// Replaces the viewer's rows by those of a saved journal, numbered from 0, and switches its object filter off.
/// Warns of a damaged or over-long file and offers to delete an empty one. False when nothing was loaded; the
/// earlier rows then stay only if the file could not be opened. The event loop runs while the file is read.
bool LoadSavedJournal(const QString& path, CSavedLogArray& rows, OperatorInterface& operatorInterface,
                      const std::stop_token& stop = {});
