#include "station/core/json.h"

#include "common/text/cp1251.h"

#include <json/reader.h>
#include <json/writer.h>

#include <algorithm>
#include <memory>

namespace {

template <typename T>
bool GetUnsigned(const Json::Value& object, const char* name, T& out, T defaultValue)
{
    const Json::Value& member = object[name];
    out = member.isNull() ? defaultValue : static_cast<T>(member.asUInt());
    return !member.isNull();
}

} // namespace

QByteArray WriteJson(const Json::Value& value, JsonLayout layout, JsonEncoding encoding)
{
    Json::StreamWriterBuilder builder;
    builder["emitUTF8"] = true;
    builder["commentStyle"] = "None";
    builder["indentation"] = layout == JsonLayout::Styled ? "   " : "";
    const QByteArray utf8 = QByteArray::fromStdString(Json::writeString(builder, value) + '\n');
    return encoding == JsonEncoding::Utf8 ? utf8 : ToCp1251(QString::fromUtf8(utf8));
}

Result<Json::Value> ParseJson(const QByteArray& text, JsonEncoding encoding)
{
    const QByteArray utf8 = encoding == JsonEncoding::Utf8 ? text : FromCp1251(text).toUtf8();
    Json::CharReaderBuilder builder;
    builder["collectComments"] = false;
    const std::unique_ptr<Json::CharReader> reader(builder.newCharReader());
    try {
        Json::Value value;
        std::string errors;
        if (reader->parse(utf8.cbegin(), utf8.cend(), &value, &errors))
            return value;
        return Failure{QString::fromStdString(errors)};
    } catch (const Json::Exception&) {
        return Failure{};
    }
}

std::optional<Json::Value> ReadJson(const QByteArray& text, JsonEncoding encoding)
{
    auto parsed = ParseJson(text, encoding);
    return parsed ? std::optional(std::move(*parsed)) : std::nullopt;
}

Json::Value JsonString(const QString& text)
{
    return text.toStdString();
}

QString JsonText(const Json::Value& value)
{
    return value.isString() ? QString::fromStdString(value.asString()) : QString();
}

bool Json_GetInt_Def(const Json::Value& object, const char* name, qint32& out, qint32 defaultValue)
{
    const Json::Value& member = object[name];
    out = member.isNull() ? defaultValue : member.asInt();
    return !member.isNull();
}

bool Json_GetUnsigned_Def_A(const Json::Value& object, const char* name, quint32& out, quint32 defaultValue)
{
    return GetUnsigned(object, name, out, defaultValue);
}

bool Json_GetUnsigned_Def_B(const Json::Value& object, const char* name, quint16& out, quint16 defaultValue)
{
    return GetUnsigned(object, name, out, defaultValue);
}

bool Json_GetUnsigned_Def_C(const Json::Value& object, const char* name, quint8& out, quint8 defaultValue)
{
    return GetUnsigned(object, name, out, defaultValue);
}

bool Json_GetUnsigned_Def_D(const Json::Value& object, const char* name, bool& out, bool defaultValue)
{
    return GetUnsigned(object, name, out, defaultValue);
}

bool Json_GetString_Def(const Json::Value& object, const char* name, QString& out, const QString& defaultValue,
                        int maxLength)
{
    const Json::Value& member = object[name];
    out = (member.isString() ? JsonText(member) : defaultValue).left(std::max(maxLength, 0));
    return member.isString();
}
