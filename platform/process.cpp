#include "platform/process.h"

#include <QDeadlineTimer>
#include <QDir>

#include <langinfo.h>
#include <malloc.h>
#include <strings.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <clocale>
#include <csignal>
#include <filesystem>
#include <thread>

namespace platform {
namespace {

/// None of its threads is at work, or waits for a processor or a disk.
bool IsAsleep(qint64 id)
{
    const QDir threads(QString("/proc/%1/task").arg(id));
    return std::ranges::all_of(threads.entryList(QDir::Dirs | QDir::NoDotAndDotDot), [&](const QString& thread) {
        QFile status(threads.filePath(thread + "/status"));
        return status.open(QIODevice::ReadOnly) && status.readAll().contains("State:\tS");
    });
}

bool IsMarked(qint64 id, const QString& mark)
{
    QFile environment(QString("/proc/%1/environ").arg(id));
    return environment.open(QIODevice::ReadOnly) && environment.readAll().split('\0').contains(QFile::encodeName(mark));
}

/// A library's own files and connections would stay open in the next program.
void KeepFilesFromNextProgram()
{
    ::close_range(STDERR_FILENO + 1, ~0U, CLOSE_RANGE_CLOEXEC);
}

} // namespace

Status StartDetached(const QString& program, const QStringList& arguments, const QString& workingFolder)
{
    KeepFilesFromNextProgram();
    if (program.isEmpty() || !QProcess::startDetached(program, arguments, workingFolder))
        return Failure{"не удалось запустить " + program};
    return {};
}

Status ReplaceThisProcess(const QString& program, const QStringList& arguments)
{
    std::vector<QByteArray> texts{QFile::encodeName(program)};
    std::ranges::transform(arguments, std::back_inserter(texts), [](const auto& text) { return text.toLocal8Bit(); });
    std::vector<char*> pointers;
    std::ranges::transform(texts, std::back_inserter(pointers), [](QByteArray& text) { return text.data(); });
    pointers.push_back(nullptr);

    KeepFilesFromNextProgram();
    ::execv(pointers.front(), pointers.data());
    return Failure{"не удалось запустить " + program};
}

void OpenWithDefaultProgram(const QString& target, const std::function<void()>& onFailure)
{
    // Nobody owns it, because it may last as long as the program that it has opened, which goes on without us.
    auto* opener = new ShelteredProcess;
    opener->setProcessChannelMode(QProcess::ForwardedChannels);
    const auto end = [=](int exitCode) {
        opener->deleteLater();
        if (exitCode != 0)
            onFailure();
    };
    QObject::connect(opener, &QProcess::finished, end);
    QObject::connect(opener, &QProcess::errorOccurred, [end](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            end(-1);
    });
    opener->start(qEnvironmentVariable("ZORVAN_OPENER", "xdg-open"), {target});
}

void ReturnFreedMemory()
{
    ::malloc_trim(0);
}

ShelteredProcess::ShelteredProcess()
{
    setChildProcessModifier([this] {
        ::setsid();
        // A logout sends it to every process of the user's session.
        std::signal(SIGHUP, SIG_IGN);
        confinement.Apply();
        KeepFilesFromNextProgram();
    });
}

std::vector<qint64> FindProcessesByFolder(const QString& variable, const QString& folder)
{
    std::vector<qint64> found;
    for (const QString& id : QDir("/proc").entryList({"[0-9]*"}, QDir::Dirs)) {
        std::error_code error;
        const QString asSeenThere = "/proc/" + id + "/root" + folder;
        if (IsMarked(id.toLongLong(), variable + '=' + folder) &&
            std::filesystem::equivalent(asSeenThere.toStdString(), folder.toStdString(), error))
            found.push_back(id.toLongLong());
    }
    return found;
}

void EndMarkedProcess(qint64 id, const QString& mark, std::chrono::milliseconds patience)
{
    constexpr std::chrono::milliseconds kLookPeriod{20};
    constexpr int kLooksAtSleeper = 50;
    const auto isAlive = [&] { return IsMarked(id, mark); };
    for (const int signal : {SIGTERM, SIGKILL}) {
        if (!isAlive())
            return;
        ::kill(static_cast<pid_t>(id), signal);
        const QDeadlineTimer deadline(patience);
        for (int asleep = 0; asleep < kLooksAtSleeper && isAlive() && !deadline.hasExpired();) {
            std::this_thread::sleep_for(kLookPeriod);
            asleep = IsAsleep(id) ? asleep + 1 : 0;
        }
    }
}

void UseUtf8WithoutLocale()
{
    std::setlocale(LC_CTYPE, "");
    // In Turkish "i" is not the small "I".
    if (qstrcmp(::nl_langinfo(CODESET), "ANSI_X3.4-1968") != 0 && ::strcasecmp("I", "i") == 0)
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
