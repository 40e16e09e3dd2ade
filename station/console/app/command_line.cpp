#include "station/console/app/command_line.h"

namespace {

constexpr auto kServiceCodeTail = "417";

CommandLine::Task TaskOf(const QString& line)
{
    if (line == "/maxnum")
        return CommandLine::Task::ShowNumberLimits;
    if (line == "/COPYitselfTOworkFOLDER")
        return CommandLine::Task::Nothing;
    return line.contains("/stopFireBird") ? CommandLine::Task::StopFirebird : CommandLine::Task::RunStation;
}

bool HasServiceCode(const QString& line, QTime now)
{
    const QString code = now.toString("HHmm").chopped(1) + kServiceCodeTail;
    return line.section('/', 1).section(' ', 0, 0) == code;
}

} // namespace

CommandLine CommandLine::Parse(const QStringList& arguments, QTime now)
{
    const QString line = arguments.join(' ');
    return {.task = TaskOf(line),
            .fireMonitoring = line.simplified().split(' ').contains("-sc"),
            .serviceView = HasServiceCode(line, now)};
}
