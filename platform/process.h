#pragma once

#include "platform/confinement.h"
#include "platform/result.h"

#include <QProcess>
#include <QStringList>

#include <chrono>
#include <functional>
#include <vector>

namespace platform {

/// Starts a program that lives on by itself. No shell sees the arguments.
Status StartDetached(const QString& program, const QStringList& arguments = {}, const QString& workingFolder = {});

/// Goes on as another program in the same process, so that whoever watches or stops it by its number still can.
/// Returns only a failure. No destructor runs: close and save everything first.
Status ReplaceThisProcess(const QString& program, const QStringList& arguments);

/// Shows an absolute path, or an address that begins with its scheme, in the desktop's own program for it.
/// $ZORVAN_OPENER names another opener than xdg-open. `onFailure` tells that it could not, and may come later.
void OpenWithDefaultProgram(const QString& target, const std::function<void()>& onFailure);

/// Hands back to the system the memory that the program has freed; the allocator would keep it for good.
void ReturnFreedMemory();

/// A child that a closed terminal or Ctrl-C does not reach, so that its parent can end it at the right moment.
class ShelteredProcess : public QProcess {
public:
    ShelteredProcess();

    /// To be prepared before the start.
    WriteConfinement confinement;
};

/// The processes that were started with `folder` in that environment variable. One of another container, where the same
/// path is another folder, is none of them.
std::vector<qint64> FindProcessesByFolder(const QString& variable, const QString& folder);

/// Ends process `id` and waits for it: politely at first, by force after `patience`, or as soon as it has slept through
/// a whole second and so has not heard. It does so only when the process was started with `mark` ("NAME=value") in its
/// environment, as the id may since have passed to another one.
void EndMarkedProcess(qint64 id, const QString& mark, std::chrono::milliseconds patience);

/// A process started without a locale, as by a service manager, gets UTF-8 for itself and the programs it starts.
/// Libraries that convert file names through the locale refuse Russian ones otherwise. The same goes for a Turkish
/// locale, under which Firebird cannot read its own configuration.
void UseUtf8WithoutLocale();

/// Lets the process have as many open files as the system allows: every connected device takes one.
void RaiseOpenFilesLimit();

} // namespace platform
