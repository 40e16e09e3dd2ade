#include "station/core/xml/xml_text.h"

#include "common/text/cp1251.h"

#include <QRegularExpression>

#include <optional>

namespace {

constexpr int kMaxReferenceLength = 9;

struct NamedCharacter {
    const char* name;
    char16_t code;
};

// Those of HTML 4.01 that Windows-1251 has, and "apos".
constexpr NamedCharacter kNamedCharacters[] = {
    {"quot", '"'},     {"amp", '&'},       {"apos", '\''},     {"lt", '<'},        {"gt", '>'},
    {"nbsp", 0xA0},    {"curren", 0xA4},   {"brvbar", 0xA6},   {"sect", 0xA7},     {"copy", 0xA9},
    {"laquo", 0xAB},   {"not", 0xAC},      {"shy", 0xAD},      {"reg", 0xAE},      {"deg", 0xB0},
    {"plusmn", 0xB1},  {"micro", 0xB5},    {"para", 0xB6},     {"middot", 0xB7},   {"raquo", 0xBB},
    {"ndash", 0x2013}, {"mdash", 0x2014},  {"lsquo", 0x2018},  {"rsquo", 0x2019},  {"sbquo", 0x201A},
    {"ldquo", 0x201C}, {"rdquo", 0x201D},  {"bdquo", 0x201E},  {"dagger", 0x2020}, {"Dagger", 0x2021},
    {"bull", 0x2022},  {"hellip", 0x2026}, {"permil", 0x2030}, {"lsaquo", 0x2039}, {"rsaquo", 0x203A},
    {"euro", 0x20AC},  {"trade", 0x2122},
};

uint CodePointOf(const QString& reference)
{
    static const QRegularExpression kNumeric("^#(?:[xX]([0-9a-fA-F]+)|([0-9]+))");
    if (const auto match = kNumeric.match(reference); match.hasMatch())
        return match.capturedLength(1) > 0 ? match.captured(1).toUInt(nullptr, 16) : match.captured(2).toUInt();
    for (const NamedCharacter& character : kNamedCharacters) {
        if (reference == QLatin1String(character.name))
            return character.code;
    }
    return 0;
}

std::optional<QChar> Resolve(const QString& reference)
{
    const uint code = CodePointOf(reference);
    if (code == 0 || QChar::requiresSurrogates(code))
        return std::nullopt;
    const QChar character(code);
    return FromCp1251(ToCp1251(character)) == character ? std::optional(character) : std::nullopt;
}

} // namespace

QString XmlEscapeText(const QString& text, XmlQuotes quotes)
{
    QString escaped = text;
    escaped.replace('&', "&amp;").replace('<', "&lt;").replace('>', "&gt;");
    if (quotes == XmlQuotes::Escape)
        escaped.replace('"', "&quot;").replace('\'', "&apos;");
    return escaped;
}

QString XmlUnescapeText(const QString& text)
{
    QString result;
    for (int at = 0; at < text.size(); ++at) {
        const int length = text[at] == '&' ? QStringView(text).mid(at + 1, kMaxReferenceLength + 1).indexOf(';') : -1;
        const auto character = length > 0 ? Resolve(text.mid(at + 1, length)) : std::nullopt;
        result += character.value_or(text[at]);
        if (character)
            at += length + 1;
    }
    return result;
}
