#include "station/events/reports/filter_file.h"

#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "station/core/json.h"

#include <QRegularExpression>

namespace {

constexpr auto kPlainFormMarker = "#<-N,L->#";
constexpr qint64 kMaxFileSize = 1 << 20;

s_MessFilter MakeFilter(const MessFilterTexts& texts, const QString& cidCodes, const QString& cidParts)
{
    s_MessFilter filter = MessFilter_ParseTexts(texts);
    MessFilter_SetCidTexts(filter, cidCodes, cidParts);
    return filter;
}

s_MessFilter FromPlainForm(QString text)
{
    static const QRegularExpression set("[01FR]+");
    static const QRegularExpression numberList("[0-9., -]+");

    text.replace(kPlainFormMarker, "$");
    const auto takeNext = [&text](const QRegularExpression& run) {
        const QRegularExpressionMatch match = run.match(text);
        text = match.hasMatch() ? text.mid(match.capturedEnd()) : QString();
        return match.captured();
    };
    const MessFilterTexts texts{takeNext(set), takeNext(set), takeNext(set)};
    return MakeFilter(texts, takeNext(numberList), {});
}

} // namespace

Status SaveFilterFile(const QString& path, const s_MessFilter& filter)
{
    const MessFilterTexts texts = MessFilter_BuildTexts(filter);
    Json::Value json;
    json["N"] = JsonString(texts.classes);
    json["L"] = JsonString(texts.kinds);
    json["Z_N"] = JsonString(texts.zones);
    json["CIDcodes"] = JsonString(filter.cidCodesText);
    json["CIDparts"] = JsonString(filter.cidPartsText);
    return platform::ReplaceFile(path, WriteJson(json));
}

Result<s_MessFilter> LoadFilterFile(const QString& path)
{
    const Result<QByteArray> content = platform::ReadFile(path, kMaxFileSize);
    if (!content)
        return Failure{content.Reason()};
    if (content->contains(kPlainFormMarker))
        return FromPlainForm(FromCp1251(*content));

    const std::optional<Json::Value> json = ReadJson(*content);
    if (!json || !json->isObject())
        return Failure{path + ": это не файл фильтра сообщений"};
    const auto text = [&json](const char* key) { return JsonText((*json)[key]); };
    return MakeFilter({text("N"), text("L"), text("Z_N")}, text("CIDcodes"), text("CIDparts"));
}
