#include "platform/process.h"

#include <QFileInfo>
#include <QProcess>

#include <sys/resource.h>

namespace platform {

Status StartDetached(const QString& program, const QStringList& arguments, const QString& workingFolder)
{
    if (program.isEmpty() || !QProcess::startDetached(program, arguments, workingFolder))
        return Failure{"не удалось запустить " + program};
    return {};
}

Status OpenWithDefaultProgram(const QString& path)
{
    // An absolute path cannot be taken for an option.
    return StartDetached(qEnvironmentVariable("ZORVAN_OPENER", "xdg-open"), {QFileInfo(path).absoluteFilePath()});
}

void RaiseOpenFilesLimit()
{
    rlimit limit{};
    if (::getrlimit(RLIMIT_NOFILE, &limit) != 0)
        return;
    limit.rlim_cur = limit.rlim_max;
    ::setrlimit(RLIMIT_NOFILE, &limit);
}

} // namespace platform
