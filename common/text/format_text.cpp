#include "common/text/format_text.h"

#include <QRegularExpression>

#include <algorithm>
#include <optional>

namespace {

// Keeps a typing error such as "%999999999d" from asking for gigabytes.
constexpr int kMaxWidth = 255;
constexpr int kDefaultDecimals = 6;

struct Placeholder {
    QString flags;
    int width;
    std::optional<int> precision;
    char conversion;
};

/// A value before padding. Zeros go between the sign and the digits.
struct Rendered {
    QString sign;
    QString body;
    bool isNumber = false;
};

int BoundedCount(const QString& digits)
{
    return int(std::min<double>(digits.toDouble(), kMaxWidth));
}

Placeholder ReadPlaceholder(const QRegularExpressionMatch& match)
{
    const QString precision = match.captured(3);
    return {.flags = match.captured(1),
            .width = BoundedCount(match.captured(2)),
            .precision = precision.isEmpty() ? std::nullopt : std::optional(BoundedCount(precision.mid(1))),
            .conversion = match.captured(4).at(0).toLatin1()};
}

QString SignOf(bool negative, const Placeholder& placeholder)
{
    return negative ? "-" : placeholder.flags.contains('+') ? "+" : "";
}

Rendered RenderReal(double number, const Placeholder& placeholder)
{
    const QString digits =
        placeholder.conversion == 'f'
            ? QString::number(std::abs(number), 'f', placeholder.precision.value_or(kDefaultDecimals))
            : QString::number(std::abs(number));
    return {SignOf(number < 0, placeholder), digits, true};
}

Rendered RenderWhole(std::uint64_t bits, bool negative, bool isWide, const Placeholder& placeholder)
{
    const char conversion = placeholder.conversion;
    const std::uint64_t magnitude = negative ? 0 - bits : bits;
    if (conversion == 'f')
        return RenderReal(negative ? -double(magnitude) : double(magnitude), placeholder);
    if (conversion == 'c')
        return {{}, QChar(std::uint16_t(bits))};

    const bool isUnsigned = conversion == 'u' || conversion == 'x' || conversion == 'X';
    const qulonglong shown = !isUnsigned ? magnitude : isWide ? bits : std::uint32_t(bits);
    const QString digits = QString::number(shown, isUnsigned && conversion != 'u' ? 16 : 10)
                               .rightJustified(placeholder.precision.value_or(0), '0');
    return {isUnsigned ? QString() : SignOf(negative, placeholder), conversion == 'X' ? digits.toUpper() : digits,
            true};
}

Rendered Render(const FormatArg& arg, const Placeholder& placeholder)
{
    if (const auto* text = std::get_if<QString>(&arg.value))
        return {{}, placeholder.conversion == 's' ? text->left(placeholder.precision.value_or(text->size())) : *text};
    if (const auto* real = std::get_if<double>(&arg.value))
        return RenderReal(*real, placeholder);
    if (const auto* number = std::get_if<std::int64_t>(&arg.value))
        return RenderWhole(std::uint64_t(*number), *number < 0, arg.isWide, placeholder);
    return RenderWhole(std::get<std::uint64_t>(arg.value), false, arg.isWide, placeholder);
}

QString Pad(const Rendered& value, const Placeholder& placeholder)
{
    const QString text = value.sign + value.body;
    if (placeholder.flags.contains('-'))
        return text.leftJustified(placeholder.width);
    if (placeholder.flags.contains('0') && value.isNumber)
        return value.sign + value.body.rightJustified(placeholder.width - value.sign.size(), '0');
    return text.rightJustified(placeholder.width);
}

} // namespace

QString FormatTextArgs(const QString& pattern, std::initializer_list<FormatArg> args)
{
    // The blank flag is left out on purpose: "100% done" is prose.
    static const QRegularExpression syntax(R"(%%|%([-+0]*+)([0-9]*+)(\.[0-9]*+)?(?:I64|ll|l|h)?([diuxXfcs]))");

    QString result;
    int copied = 0;
    const FormatArg* next = args.begin();
    for (auto matches = syntax.globalMatch(pattern); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        result += QStringView(pattern).mid(copied, match.capturedStart() - copied);
        copied = match.capturedEnd();
        if (match.capturedView(4).isEmpty()) {
            result += '%';
        } else if (next != args.end()) {
            const Placeholder placeholder = ReadPlaceholder(match);
            result += Pad(Render(*next++, placeholder), placeholder);
        }
    }
    return result.append(QStringView(pattern).mid(copied));
}
