#pragma once

#include <QString>

#include <bitset>
#include <functional>
#include <span>
#include <vector>

// Operators type sets of numbers as lists such as "1,3-5". There are several grammars, which differ in small ways
// that stored texts rely on.

/// What somebody has typed, as all of them understand it: of "5 8", "5;8" or "5–8" they would read the first number
/// alone, or another one.
QString AsNumberList(QString typed);

/// Calls `take` with n - firstNumber for every listed n that falls into the slots.
/// Blanks do not separate numbers, and "5-3" means 3 alone.
void ParseNumberList(const QString& text, int slotCount, int firstNumber, const std::function<void(int slot)>& take);
/// The shortest list of the slots that `holds` accepts: "1-3,5,7-8".
QString IndexSetToRangesText(int slotCount, int firstNumber, const std::function<bool(int slot)>& holds);

/// Sets `mask` in the listed flag bytes and clears it in the others. Here "7-5" means 5 to 7.
void ParseNumberListToFlags(bool zeroBased, std::span<quint8> flags, quint8 mask, const QString& text);
/// The bytes that hold `mask`: "1-3, 5, 7, 8".
QString NumberListText(bool zeroBased, std::span<const quint8> flags, quint8 mask, const QString& textForNone);

/// Plain numbers in their order, without ranges; a point separates like a comma.
std::vector<quint32> ParseNumberListToArray(const QString& text, int maxCount, bool keepZeros);
/// "1,2,3". Stops at the first zero unless `keepZeros`.
QString FormatArrayAsNumberList(std::span<const quint32> numbers, bool keepZeros);

/// Numbers 1..256 and ranges in either order; larger numbers count as 256.
struct NumberRanges {
    std::bitset<256> numbers; ///< Number n is bit n - 1.

    quint32 Mask() const; ///< Of the numbers 1..32.
    QString Text() const; ///< The list, normalised.
};
NumberRanges ParseNumberRangesText(const QString& text);
