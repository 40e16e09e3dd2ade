#pragma once

#include <QRegularExpression>
#include <QString>

/// What gfix printed, without its counts of warnings; counts of errors and any other text stay. A file caught between
/// two page writes may hold an unused page or a stale hint of free space, which costs no data.
inline QString WithoutValidationWarnings(const QByteArray& output)
{
    const QRegularExpression harmless(R"(Summary of validation errors|Number of [\w ]+ warnings\s*: \d+)");
    return QString::fromUtf8(output).remove(harmless).trimmed();
}
