#pragma once

#include <QByteArray>
#include <QDateTime>

#include <optional>

constexpr int kSystemTimeSize = 16;

/// A date and time as the station's peers expect it: eight little-endian words for the year, month, day of the week
/// (Sunday is 0), day, hour, minute, second and millisecond.
QByteArray SystemTimeImage(const QDateTime& moment);
/// The local time that an image stands for; nothing for another size or an impossible date.
std::optional<QDateTime> SystemTimeFromImage(const QByteArray& image);
