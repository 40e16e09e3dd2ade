#pragma once

#include <QString>

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <type_traits>
#include <variant>

/// One value for `FormatText`: a whole number, a real number or a text.
struct FormatArg {
    template <std::integral T>
    FormatArg(T number)
        : value(std::conditional_t<std::is_signed_v<T>, std::int64_t, std::uint64_t>(number)), isWide(sizeof(T) > 4)
    {
    }
    FormatArg(double number) : value(number) {}
    FormatArg(QString text) : value(std::move(text)) {}
    FormatArg(const char* utf8) : value(QString::fromUtf8(utf8)) {}
    FormatArg(QChar character) : value(QString(character)) {}

    std::variant<std::int64_t, std::uint64_t, double, QString> value;
    bool isWide = false; ///< A negative number under %u or %X shows 64 bits rather than 32.
};

QString FormatTextArgs(const QString& pattern, std::initializer_list<FormatArg> args);

/// Fills a printf-style pattern (%d %i %u %x %X %f %c %s %%, with flags, width and precision) and is safe for patterns
/// that operators edit: a placeholder without a value is left empty, surplus values are ignored, a value of another
/// kind is shown as what it is, and anything else after a '%' stays as typed. The decimal separator is always a point.
template <typename... Args>
QString FormatText(const QString& pattern, const Args&... args)
{
    return FormatTextArgs(pattern, {FormatArg(args)...});
}
