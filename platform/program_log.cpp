#include "platform/program_log.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

#include <mutex>
#include <set>

namespace platform {
namespace {

struct ProgramLog {
    QString path;
    QtMessageHandler printToTerminal = nullptr;
    std::set<QString> saidOnce; ///< By the threads whose repeats are left out.
    std::mutex mutex;
};

thread_local bool leaveOutRepeats = false;

ProgramLog& Log()
{
    // Never destroyed, because Qt still reports while the program ends.
    static auto* log = new ProgramLog;
    return *log;
}

void WriteLine(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    ProgramLog& log = Log();
    const std::lock_guard lock(log.mutex);
    if (leaveOutRepeats && !log.saidOnce.insert(text).second)
        return;
    if (QFileInfo(log.path).size() >= kMaxProgramLogSize)
        std::ignore = RenameOver(log.path, log.path + ".old");
    // Opened for each line, so that the file may be moved away at any time and a crash loses nothing of it.
    if (QFile file(log.path); file.open(QIODevice::Append))
        file.write((QDateTime::currentDateTime().toString("yyyy-MM-dd hh:mm:ss.zzz ") + text + '\n').toUtf8());
    log.printToTerminal(type, context, text);
}

} // namespace

void KeepProgramLog(const QString& fileName)
{
    Log().path = InstallationPath("LOG/" + fileName);
    Log().printToTerminal = qInstallMessageHandler(WriteLine);
}

void LogNoRepeatsOfThisThread()
{
    leaveOutRepeats = true;
}

} // namespace platform
