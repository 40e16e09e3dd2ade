#include "common/device_time.h"

#include <QDateTime>
#include <QRegularExpression>

namespace {

constexpr int kCentury = 2000;

enum Field { Hour, Minute, Second, Month, Day, Year };

std::uint8_t ToBcd(unsigned number)
{
    return std::uint8_t(number / 10 % 10 << 4 | number % 10);
}

int FieldOf(const s_bcd_datetime& time, Field field)
{
    return (time.bytes[field] >> 4) * 10 + (time.bytes[field] & 0x0F);
}

} // namespace

void s_bcd_datetime::Set(unsigned year, unsigned month, unsigned day, unsigned hour, unsigned minute, unsigned second)
{
    bytes = {ToBcd(hour), ToBcd(minute), ToBcd(second), ToBcd(month), ToBcd(day), ToBcd(year)};
}

void s_bcd_datetime::FromDateTime(const QDateTime& time)
{
    bytes = {};
    if (!time.isValid())
        return;
    const QDate date = time.date();
    const QTime clock = time.time();
    Set(date.year(), date.month(), date.day(), clock.hour(), clock.minute(), clock.second());
}

void s_bcd_datetime::SetIfEmpty(const QDateTime& time)
{
    if (IsEmpty())
        FromDateTime(time);
}

QDateTime BcdDateTimeToUtc(const s_bcd_datetime& time)
{
    const QDate date(kCentury + FieldOf(time, Year), FieldOf(time, Month), FieldOf(time, Day));
    const QTime clock(FieldOf(time, Hour), FieldOf(time, Minute), FieldOf(time, Second));
    // QDateTime would take an invalid time of day for midnight.
    return date.isValid() && clock.isValid() ? QDateTime(date, clock, Qt::UTC) : QDateTime();
}

QString DevTimeToText(const s_bcd_datetime& time)
{
    return QString::asprintf("%04d.%02d.%02d %02d:%02d:%02d", kCentury + FieldOf(time, Year), FieldOf(time, Month),
                             FieldOf(time, Day), FieldOf(time, Hour), FieldOf(time, Minute), FieldOf(time, Second));
}

s_bcd_datetime DevTimeFromText(const QString& text)
{
    static const QRegularExpression syntax(R"(^\s*(\d+)\.\s*(\d+)\.\s*(\d+)\s+(\d+):\s*(\d+):\s*(\d+))");
    const QRegularExpressionMatch match = syntax.match(text);
    const auto number = [&match](int position) { return match.capturedView(position).right(2).toUInt(); };

    s_bcd_datetime time;
    if (match.hasMatch())
        time.Set(number(1), number(2), number(3), number(4), number(5), number(6));
    return time;
}
