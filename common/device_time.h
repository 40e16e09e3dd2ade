#pragma once

#include <array>
#include <cstdint>

class QDateTime;
class QString;

/// A device's clock, in UTC. All zero means that the device gave no time.
struct s_bcd_datetime {
    /// Two BCD digits each: hour, minute, second, month, day, year minus 2000.
    std::array<std::uint8_t, 6> bytes{};

    bool IsEmpty() const { return *this == s_bcd_datetime{}; }
    /// Keeps the last two decimal digits of each number.
    void Set(unsigned year, unsigned month, unsigned day, unsigned hour, unsigned minute, unsigned second);
    /// Takes the fields as they stand, without converting the time zone.
    void FromDateTime(const QDateTime& time);
    void SetIfEmpty(const QDateTime& time);

    bool operator==(const s_bcd_datetime&) const = default;
};

/// Invalid when no such date or time exists, as for an empty clock.
QDateTime BcdDateTimeToUtc(const s_bcd_datetime& time);

/// "2018.11.12 13:14:15".
QString DevTimeToText(const s_bcd_datetime& time);
/// Empty unless the text holds all six numbers.
s_bcd_datetime DevTimeFromText(const QString& text);
