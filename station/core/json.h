#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QString>

#include <json/value.h>

#include <limits>
#include <optional>

// Every station document, message and file goes through this pair. Strings inside a Json::Value are always UTF-8;
// JsonCpp's other writers destroy Windows-1251 bytes, and Qt's JSON rounds time keys.

enum class JsonEncoding { Cp1251, Utf8 };
enum class JsonLayout { Styled, Compact };

/// The text of the value, ending in a line feed.
QByteArray WriteJson(const Json::Value& value, JsonLayout layout = JsonLayout::Styled,
                     JsonEncoding encoding = JsonEncoding::Cp1251);

/// Nothing when the text is not JSON or is nested too deeply.
std::optional<Json::Value> ReadJson(const QByteArray& text, JsonEncoding encoding = JsonEncoding::Cp1251);
/// The same; the reason is the parser's list of syntax errors, and empty for a text that is nested too deeply.
Result<Json::Value> ParseJson(const QByteArray& text, JsonEncoding encoding = JsonEncoding::Cp1251);

Json::Value JsonString(const QString& text);
/// The text of a string value; empty for every other type.
QString JsonText(const Json::Value& value);

// Each reader stores the named member, or the default when it is missing or null, and tells whether it was present.
// A member that is no number of the wanted range, or an `object` that is neither an object nor null, throws
// Json::Exception and leaves the variable alone.

bool Json_GetInt_Def(const Json::Value& object, const char* name, qint32& out, qint32 defaultValue);
bool Json_GetUnsigned_Def_A(const Json::Value& object, const char* name, quint32& out, quint32 defaultValue);
/// Keeps the low 16 bits.
bool Json_GetUnsigned_Def_B(const Json::Value& object, const char* name, quint16& out, quint16 defaultValue);
/// Keeps the low 8 bits.
bool Json_GetUnsigned_Def_C(const Json::Value& object, const char* name, quint8& out, quint8 defaultValue);
/// Any number but 0 is true.
bool Json_GetUnsigned_Def_D(const Json::Value& object, const char* name, bool& out, bool defaultValue);
/// A member that is not a string counts as missing. The default is cut to `maxLength` too.
bool Json_GetString_Def(const Json::Value& object, const char* name, QString& out, const QString& defaultValue,
                        int maxLength = std::numeric_limits<int>::max());
