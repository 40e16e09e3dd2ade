#pragma once

#include <QString>

#include <functional>

class OperatorInterface;
class Progress;
class ReferenceData;
class StationState;

/// What the import needs of the window that starts it.
struct ObjectImportHost {
    /// Asks for the *.obj_json file, offering the given path; empty when the operator cancels.
    std::function<QString(const QString& offeredPath)> chooseFile;
    /// Polls and reloads the tables once the objects are stored.
    std::function<void(Progress&)> reload;
};

/// Writes the objects of an export file to the database, on the server only. An object that the database refuses keeps
/// its old rows; the stop button undoes everything. Messages are held meanwhile. The refused objects, and those that
/// the file does not mention, are listed in a report, which is then opened.
///
/// True when some object was stored; the caller then touches all tables and refreshes its windows.
bool CZorvanNView_MakeImport_new_FrJson(ReferenceData& data, StationState& state, OperatorInterface& ui,
                                        const ObjectImportHost& host);

QString ImportReportPath();
