#include "platform/process.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QProcess>

#include <fcntl.h>
#include <langinfo.h>
#include <malloc.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <clocale>
#include <csignal>
#include <thread>

namespace platform {
namespace {

Status StartOpener(const QString& target)
{
    return StartDetached(qEnvironmentVariable("ZORVAN_OPENER", "xdg-open"), {target});
}

} // namespace

Status StartDetached(const QString& program, const QStringList& arguments, const QString& workingFolder)
{
    if (program.isEmpty() || !QProcess::startDetached(program, arguments, workingFolder))
        return Failure{"не удалось запустить " + program};
    return {};
}

Status OpenWithDefaultProgram(const QString& path)
{
    // An absolute path cannot be taken for an option.
    return StartOpener(QFileInfo(path).absoluteFilePath());
}

Status OpenLink(const QString& url)
{
    return StartOpener(url);
}

void PostponeScreenSaver()
{
    // Not QProcess: it forks, after which each page of a large station faults once more. This runs every minute.
    const char* const arguments[] = {"setsid", "--fork", "xdg-screensaver", "reset", nullptr};
    posix_spawn_file_actions_t files;
    ::posix_spawn_file_actions_init(&files);
    ::posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    pid_t starter = 0;
    if (::posix_spawnp(&starter, arguments[0], &files, nullptr, const_cast<char* const*>(arguments), environ) == 0)
        ::waitpid(starter, nullptr, 0);
    ::posix_spawn_file_actions_destroy(&files);
}

void ReturnFreedMemory()
{
    ::malloc_trim(0);
}

void EndMarkedProcess(qint64 id, const QString& mark, std::chrono::milliseconds patience)
{
    const auto isAlive = [&] {
        QFile environment(QString("/proc/%1/environ").arg(id));
        return environment.open(QIODevice::ReadOnly) &&
               environment.readAll().split('\0').contains(QFile::encodeName(mark));
    };
    for (const int signal : {SIGTERM, SIGKILL}) {
        if (!isAlive())
            return;
        ::kill(static_cast<pid_t>(id), signal);
        for (const QDeadlineTimer deadline(patience); isAlive() && !deadline.hasExpired();)
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
}

void UseUtf8WithoutLocale()
{
    std::setlocale(LC_CTYPE, "");
    if (qstrcmp(::nl_langinfo(CODESET), "ANSI_X3.4-1968") != 0)
        return;
    qputenv("LC_ALL", "C.UTF-8");
    std::setlocale(LC_CTYPE, "");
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
