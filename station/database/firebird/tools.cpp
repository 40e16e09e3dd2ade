#include "station/database/firebird/tools.h"

#include "platform/process.h"
#include "station/database/firebird/firebird_folder.h"

#include <QFile>

#include <tuple>

namespace {

QString LastLines(const QByteArray& output)
{
    constexpr int kLinesShown = 4;
    return QString::fromUtf8(output).trimmed().section('\n', -kLinesShown);
}

} // namespace

Status RunProgramAndWait(const ToolRun& run)
{
    if (Status ready = PrepareFirebirdClient(); !ready)
        return ready;
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("ISC_USER", kDatabaseOwner);
    environment.insert("FIREBIRD", run.root.isEmpty() ? ToolsRoot() : run.root);

    platform::ShelteredProcess tool;
    if (!run.changes.isEmpty()) {
        environment.insert("FIREBIRD_TMP", run.changes.first());
        // Where the system cannot do that, the tool has to run all the same.
        std::ignore = tool.confinement.Prepare(
            run.changes + QStringList{DatabaseFolder(), QFile::decodeName(qgetenv("FIREBIRD_LOCK"))});
    }
    tool.setProcessEnvironment(environment);
    tool.setProcessChannelMode(QProcess::MergedChannels);
    tool.start(run.program, run.arguments);
    if (!tool.waitForStarted(-1))
        return Failure{"Не удалось запустить программу " + run.program + " (пакет firebird3.0-utils)"};
    tool.write(run.input);
    tool.closeWriteChannel();
    tool.waitForFinished(-1);
    if (tool.exitStatus() != QProcess::NormalExit || tool.exitCode() != 0)
        return Failure{"Программа " + run.program + " завершилась с ошибкой:\n" + LastLines(tool.readAll())};
    return {};
}
