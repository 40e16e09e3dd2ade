#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QString>

namespace platform {

/// $ZORVAN_HOME, by default ~/.local/share/zorvan2. Absolute, without a trailing slash.
QString InstallationFolder();

/// A file or folder inside the installation folder, such as "BASE/Zorvan2.fdb".
QString InstallationPath(const QString& relativePath);

/// Creates what is missing of the folder and its sub-folders, readable by their owner only.
Status CreateInstallationFolder();

/// A path as settings store it, made usable here: "C:\ZORVAN2\" is the installation folder, backslashes are slashes.
/// Empty for any other folder of a Windows computer: it is nowhere here.
QString MapStoredPath(const QString& storedPath);

/// Sixteen bytes that differ between machines, also between one and its renamed copy, and between the installations of
/// one machine. They change only with the names of the machine and the folder.
QByteArray InstallationIdentity();

} // namespace platform
