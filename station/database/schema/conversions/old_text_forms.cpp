#include "station/database/schema/conversions/old_text_forms.h"

#include "station/core/text/text_helpers.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>

namespace {

constexpr long long kMaxUsers = 32;
constexpr int kMaxUserNumber = 32;
constexpr int kMaxNameLength = 100;

} // namespace

std::map<int, OldZoneText> ParseOldZoneTexts(const QString& text)
{
    static const QRegularExpression head(R"(^\d+\|)");
    static const QRegularExpression entry(R"((\d)\|(\d)\|(\d)\|([^|]*)\|)");

    auto match = head.match(text);
    if (!match.hasMatch())
        return {};
    std::map<int, OldZoneText> zones;
    while (match.capturedEnd() < text.size()) {
        match = entry.match(text, match.capturedEnd());
        if (!match.hasMatch())
            return {};
        const QString texts = match.captured(4);
        zones[match.captured(1).toInt() + 1] = {
            .breakText = texts.section('~', 0, 0),
            .breakColor = match.captured(3).toInt(),
            .breakQuit = match.captured(2).toInt(),
            .restoreText = texts.section('~', 1).replace('~', '-'),
        };
    }
    return zones;
}

std::vector<OldObjectUser> ParseOldObjectUsers(const QString& text)
{
    const QStringList fields = text.split('|');
    const long long count = std::min(TextToInt64(fields.first()), kMaxUsers);
    const int closedFields = fields.size() - 2; // without the count and what follows the last bar
    if (count <= 0 || closedFields % count != 0 || closedFields / count < 2)
        return {};

    // Records of more than two fields are of an unknown form: only the first can be trusted.
    const long long readable = closedFields / count == 2 ? count : 1;
    std::vector<OldObjectUser> users;
    for (int i = 0; i < readable; ++i) {
        const long long number = TextToInt64(fields[1 + 2 * i]);
        const bool fitsDevice = number >= 0 && number <= kMaxUserNumber;
        users.push_back({fitsDevice ? int(number) : 0, fields[2 + 2 * i].left(kMaxNameLength).trimmed()});
    }
    return users;
}

int CountOldFields(const QString& text)
{
    QStringList fields = text.split('|').mid(1);
    if (!fields.isEmpty() && fields.last().trimmed().isEmpty())
        fields.removeLast();
    return fields.size();
}
