#pragma once

#include "platform/result.h"

#include <QStringList>

namespace platform {

/// Starts a program that lives on by itself. No shell sees the arguments.
Status StartDetached(const QString& program, const QStringList& arguments = {}, const QString& workingFolder = {});

/// Shows a file or a folder in the desktop's own program for it. $ZORVAN_OPENER names another opener than xdg-open.
Status OpenWithDefaultProgram(const QString& path);

/// Lets the process have as many open files as the system allows: every connected device takes one.
void RaiseOpenFilesLimit();

} // namespace platform
