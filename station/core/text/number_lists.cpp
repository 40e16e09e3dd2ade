#include "station/core/text/number_lists.h"

#include "station/core/text/text_helpers.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>
#include <limits>

namespace {

/// The keys around the comma, in both keyboard layouts, are taken for a comma.
QString WithCommas(QString text)
{
    static const QRegularExpression kCommaKeys("[.><?/юЮбБ]");
    return text.replace(kCommaKeys, ",");
}

QString LeadingRun(const QString& text, const QString& alsoAllowed)
{
    const auto end = std::ranges::find_if(
        text, [&alsoAllowed](QChar c) { return (c < '0' || c > '9') && !alsoAllowed.contains(c); });
    return text.left(static_cast<int>(end - text.begin()));
}

struct Run {
    int first;
    int last;
};

std::vector<Run> Runs(int slotCount, int firstNumber, const std::function<bool(int)>& holds)
{
    std::vector<Run> runs;
    for (int slot = 0; slot < slotCount; ++slot) {
        if (!holds(slot))
            continue;
        const int number = firstNumber + slot;
        if (!runs.empty() && runs.back().last == number - 1)
            runs.back().last = number;
        else
            runs.push_back({number, number});
    }
    return runs;
}

QString RunText(Run run, const char* joint)
{
    return run.first == run.last ? QString::number(run.first)
                                 : QString::number(run.first) + joint + QString::number(run.last);
}

void ForSlots(qint64 low, qint64 high, int slotCount, int firstNumber, const std::function<void(int)>& take)
{
    const qint64 last = std::min<qint64>(high, qint64{firstNumber} + slotCount - 1);
    for (qint64 number = std::max<qint64>(low, firstNumber); number <= last; ++number)
        take(static_cast<int>(number - firstNumber));
}

} // namespace

QString AsNumberList(QString typed)
{
    static const QRegularExpression kDash(R"([\s\p{Zs}]*[\p{Pd}−][\s\p{Zs}\p{L}]*)");
    static const QRegularExpression kBetweenNumbers(R"((?<=\d)[^\d-]+(?=\d))");
    return typed.replace(kDash, "-").replace(kBetweenNumbers, ",");
}

void ParseNumberList(const QString& text, int slotCount, int firstNumber, const std::function<void(int slot)>& take)
{
    static const QRegularExpression kList(R"(\d[\d \t,-]*)");
    static const QRegularExpression kItem(R"((\d+)(?:[^-]*-\D*(\d+))?)");
    for (const QString& item : kList.match(WithCommas(text)).captured().split(',')) {
        const QRegularExpressionMatch match = kItem.match(item);
        if (!match.hasMatch())
            continue;
        const qint64 first = TextToInt64(match.captured(1));
        const qint64 last = match.capturedLength(2) > 0 ? TextToInt64(match.captured(2)) : first;
        ForSlots(std::min(first, last), last, slotCount, firstNumber, take);
    }
}

QString IndexSetToRangesText(int slotCount, int firstNumber, const std::function<bool(int slot)>& holds)
{
    QStringList items;
    for (const Run run : Runs(slotCount, firstNumber, holds))
        items << RunText(run, "-");
    return items.join(',');
}

void ParseNumberListToFlags(bool zeroBased, std::span<quint8> flags, quint8 mask, const QString& text)
{
    for (quint8& byte : flags)
        byte &= static_cast<quint8>(~mask);
    const int firstNumber = zeroBased ? 0 : 1;
    for (const QString& item : LeadingRun(WithCommas(text), " ,-").remove(' ').split(',')) {
        // "2-5-9" runs from its first number to its last, and "5-" is 5 alone.
        const QStringList ends = item.split('-', Qt::SkipEmptyParts);
        if (ends.isEmpty())
            continue;
        const qint64 from = TextToInt64(ends.first());
        const qint64 to = TextToInt64(ends.last());
        if (std::min(from, to) >= firstNumber) {
            ForSlots(std::min(from, to), std::max(from, to), static_cast<int>(flags.size()), firstNumber,
                     [&](int slot) { flags[static_cast<size_t>(slot)] |= mask; });
        }
    }
}

QString NumberListText(bool zeroBased, std::span<const quint8> flags, quint8 mask, const QString& textForNone)
{
    const auto holds = [&](int slot) { return (flags[static_cast<size_t>(slot)] & mask) != 0; };
    QStringList items;
    for (const Run run : Runs(static_cast<int>(flags.size()), zeroBased ? 0 : 1, holds))
        items << RunText(run, run.last == run.first + 1 ? ", " : "-");
    return items.isEmpty() ? textForNone : items.join(", ");
}

std::vector<quint32> ParseNumberListToArray(const QString& text, int maxCount, bool keepZeros)
{
    std::vector<quint32> numbers;
    for (const QString& item : LeadingRun(text, " ,.").remove(' ').replace('.', ',').split(',', Qt::SkipEmptyParts)) {
        const qint64 number = std::min<qint64>(TextToInt64(item), std::numeric_limits<quint32>::max());
        if ((number != 0 || keepZeros) && std::ssize(numbers) < maxCount)
            numbers.push_back(static_cast<quint32>(number));
    }
    return numbers;
}

QString FormatArrayAsNumberList(std::span<const quint32> numbers, bool keepZeros)
{
    QStringList items;
    for (const quint32 number : numbers) {
        if (number == 0 && !keepZeros)
            break;
        items << QString::number(number);
    }
    return items.join(',');
}

quint32 NumberRanges::Mask() const
{
    return static_cast<quint32>((numbers & decltype(numbers)(0xFFFFFFFF)).to_ulong());
}

QString NumberRanges::Text() const
{
    return IndexSetToRangesText(static_cast<int>(numbers.size()), 1,
                                [this](int slot) { return numbers[static_cast<size_t>(slot)]; });
}

NumberRanges ParseNumberRangesText(const QString& text)
{
    NumberRanges ranges;
    const auto count = static_cast<int>(ranges.numbers.size());
    for (const QString& item : text.split(',')) {
        const QStringList ends = item.split('-', Qt::SkipEmptyParts);
        if (ends.isEmpty())
            continue;
        const qint64 from = std::min<qint64>(TextToInt64(ends.first()), count);
        const qint64 other = std::min<qint64>(TextToInt64(ends.last()), count);
        const qint64 to = other > 0 ? other : from;
        if (from > 0) {
            ForSlots(std::min(from, to), std::max(from, to), count, 1,
                     [&ranges](int slot) { ranges.numbers.set(static_cast<size_t>(slot)); });
        }
    }
    return ranges;
}
