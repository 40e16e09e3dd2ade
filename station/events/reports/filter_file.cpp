#include "station/events/reports/filter_file.h"

#include "common/cp1251.h"
#include "platform/files.h"
#include "station/core/json.h"

#include <QRegularExpression>

namespace {

constexpr qint64 kLargestFile = 1024 * 1024;
constexpr char kPlainFormMarker[] = "#<-N,L->#";

constexpr char kClasses[] = "N";
constexpr char kKinds[] = "L";
constexpr char kZones[] = "Z_N";
constexpr char kCidCodes[] = "CIDcodes";
constexpr char kCidParts[] = "CIDparts";

s_MessFilter MakeFilter(const MessFilterTexts& texts, const QString& cidCodes, const QString& cidParts)
{
    s_MessFilter filter = MessFilter_ParseTexts(texts);
    MessFilter_SetCidTexts(filter, cidCodes, cidParts);
    return filter;
}

/// The texts simply follow each other, parted by any character that cannot belong to them.
s_MessFilter FromPlainText(QString text)
{
    text.replace(kPlainFormMarker, "$");
    int position = 0;
    const auto nextRun = [&](const char* pattern) {
        const auto run = QRegularExpression(pattern).match(text, position);
        position = run.hasMatch() ? run.capturedEnd() : text.size();
        return run.captured();
    };
    const MessFilterTexts texts{nextRun("[01FR]+"), nextRun("[01FR]+"), nextRun("[01FR]+")};
    return MakeFilter(texts, nextRun("[-0-9., ]+"), {});
}

} // namespace

Status WriteFilterFile(const QString& path, const s_MessFilter& filter)
{
    const MessFilterTexts texts = MessFilter_BuildTexts(filter);
    Json::Value json;
    json[kClasses] = JsonString(texts.classes);
    json[kKinds] = JsonString(texts.kinds);
    json[kZones] = JsonString(texts.zones);
    json[kCidCodes] = JsonString(filter.cidCodesText);
    json[kCidParts] = JsonString(filter.cidPartsText);
    return platform::ReplaceFile(path, WriteJson(json));
}

Result<s_MessFilter> ReadFilterFile(const QString& path)
{
    const auto bytes = platform::ReadFile(path, kLargestFile);
    if (!bytes)
        return Failure{bytes.Reason()};
    if (bytes->contains(kPlainFormMarker))
        return FromPlainText(FromCp1251(*bytes));

    const auto json = ReadJson(*bytes);
    if (!json || !json->isObject())
        return Failure{"Ошибка в формате файла!"};
    const auto text = [&](const char* key) { return JsonText((*json)[key]); };
    return MakeFilter({text(kClasses), text(kKinds), text(kZones)}, text(kCidCodes), text(kCidParts));
}
