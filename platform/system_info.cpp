#include "platform/system_info.h"

#include "platform/storage/files.h"

#include <QRegularExpression>

namespace platform {

MemoryStatus ReadMemoryStatus()
{
    const auto report = ReadFile("/proc/meminfo");
    if (!report)
        return {};
    const auto bytes = [text = QString::fromLatin1(*report)](const QString& name) {
        const QRegularExpression line('^' + name + ": *([0-9]+) kB", QRegularExpression::MultilineOption);
        return line.match(text).captured(1).toULongLong() * 1024;
    };
    return {bytes("MemTotal"), bytes("MemAvailable"), bytes("SwapTotal"), bytes("SwapFree")};
}

} // namespace platform
