#pragma once

#include <QByteArray>

class QDateTime;

/// A date and time as the station's peers expect it: eight little-endian words for the year, month, day of the week
/// (Sunday is 0), day, hour, minute, second and millisecond.
QByteArray SystemTimeImage(const QDateTime& moment);
