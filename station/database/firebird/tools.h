#pragma once

#include "platform/result.h"

#include <QStringList>

struct ToolRun {
    QString program;
    QStringList arguments = {};
    /// All of the tool's standard input; a tool that asks for more gets the end of the file.
    QByteArray input = {};
    /// Another Firebird root folder than that of the tools.
    QString root = {};
    /// Beside the station's databases the tool may change only these: the folder that it works in, and perhaps a file.
    /// For one that runs what SQL a database holds: whoever has the database password can put some there.
    QStringList changes = {};
};

/// Runs one of Firebird's tools on local files, as their owner, and blocks until it ends: keep it off the GUI thread.
/// Fails, with the last lines that the tool printed, unless its exit code is 0.
Status RunProgramAndWait(const ToolRun& run);
