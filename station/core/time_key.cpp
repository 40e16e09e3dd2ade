#include "station/core/time_key.h"

#include "platform/time/clock.h"

namespace {

constexpr TimeKey kMillisecondsPerSecond = 1000;

TimeKey WholeSeconds(TimeKey key)
{
    return key - key % kMillisecondsPerSecond;
}

} // namespace

TimeKey SystemTimeToTimeKey(const QDateTime& time)
{
    if (!time.isValid())
        return 0;
    const QDate date = time.date();
    const QTime clock = time.time();
    TimeKey key = date.year();
    for (const int field : {date.month(), date.day(), clock.hour(), clock.minute(), clock.second()})
        key = key * 100 + field;
    return key * kMillisecondsPerSecond + clock.msec();
}

TimeKey VariantTimeToTimeKey(const QDateTime& time)
{
    return WholeSeconds(SystemTimeToTimeKey(time));
}

QDateTime TimeKeyToSystemTime(TimeKey key)
{
    if (key <= 0)
        return {};
    const auto take = [&key](int base) {
        const auto field = static_cast<int>(key % base);
        key /= base;
        return field;
    };
    const int millisecond = take(1000);
    const int second = take(100);
    const int minute = take(100);
    const int hour = take(100);
    const int day = take(100);
    const int month = take(100);
    const QDate date(take(10000), month, day);
    const QTime clock(hour, minute, second, millisecond);
    return date.isValid() && clock.isValid() ? QDateTime(date, clock, Qt::UTC) : QDateTime();
}

QDateTime TimeKeyToVariantTime(TimeKey key)
{
    return TimeKeyToSystemTime(WholeSeconds(key));
}

QDateTime TimeKeyToLocalVariantTime(TimeKey utcKey)
{
    const QDateTime utc = TimeKeyToVariantTime(utcKey);
    return utc.isValid() ? utc.toLocalTime() : QDateTime();
}

TimeKey ShiftTimeKey(TimeKey key, std::chrono::milliseconds by)
{
    constexpr TimeKey kSecond = kMillisecondsPerSecond;
    constexpr TimeKey kMinute = kSecond * 100;
    constexpr TimeKey kHour = kMinute * 100;
    constexpr TimeKey kDay = kHour * 100;
    const QDateTime day = TimeKeyToSystemTime(key - key % kDay);
    if (!day.isValid())
        return key + by.count();
    const std::chrono::milliseconds clock =
        std::chrono::hours(key % kDay / kHour) + std::chrono::minutes(key % kHour / kMinute) +
        std::chrono::seconds(key % kMinute / kSecond) + std::chrono::milliseconds(key % kSecond);
    return SystemTimeToTimeKey(day.addMSecs((clock + by).count()));
}

QDateTime LocalOleDateTimeToUtc(const QDateTime& local)
{
    if (!local.date().isValid() || !local.time().isValid())
        return {};
    const QDateTime reading(local.date(), local.time(), Qt::UTC);
    for (const QDateTime& fields : {reading, reading.addSecs(3600)}) {
        const QDateTime moment(fields.date(), fields.time(), Qt::LocalTime);
        if (moment.isValid())
            return moment.toUTC();
    }
    return {};
}

TimeKey GetUtcNowTimeKey()
{
    return SystemTimeToTimeKey(platform::UtcNow());
}

QString TimeKeyToUnixTimeText(TimeKey key)
{
    const QDateTime time = TimeKeyToVariantTime(key);
    return QString::number(time.isValid() ? time.toSecsSinceEpoch() : 0);
}
