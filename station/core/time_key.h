#pragma once

#include <QDateTime>
#include <QString>

#include <chrono>

/// A moment whose decimal digits spell YYYYMMDDhhmmssmmm, so keys sort as numbers. 0 stands for no time.
/// A key carries no zone; it is UTC wherever the name of its field or column says so.
using TimeKey = qint64;

/// The key of the date and time as they read, whatever their zone; 0 for an invalid date.
TimeKey SystemTimeToTimeKey(const QDateTime& time);
/// The same without the milliseconds.
TimeKey VariantTimeToTimeKey(const QDateTime& time);

/// The key's fields as a date marked UTC; invalid when they form no date.
QDateTime TimeKeyToSystemTime(TimeKey key);
/// The same without the milliseconds.
QDateTime TimeKeyToVariantTime(TimeKey key);
/// A UTC key in local time, to the second, by the zone rules of that date; invalid when it forms no date.
QDateTime TimeKeyToLocalVariantTime(TimeKey utcKey);

/// The key of a moment that much later, or earlier. One that forms no time of day, as counting on from a key can make,
/// stands for what its fields add up to.
TimeKey ShiftTimeKey(TimeKey key, std::chrono::milliseconds by);

/// Reads the date and time as local and gives that moment in UTC; invalid for an invalid date.
/// A time that the spring clock change skips is moved forward an hour.
QDateTime LocalOleDateTimeToUtc(const QDateTime& local);

TimeKey GetUtcNowTimeKey();

/// Whole seconds from 1970-01-01 00:00:00 to the key; "0" when it forms no date.
QString TimeKeyToUnixTimeText(TimeKey key);
