#pragma once

#include <QColor>

/// A colour as the database and the settings hold it: 0x00BBGGRR, red in the low byte.
using ColorValue = quint32;

constexpr ColorValue RgbValue(quint8 red, quint8 green, quint8 blue)
{
    return ColorValue{red} | ColorValue{green} << 8 | ColorValue{blue} << 16;
}

inline QColor ColorFromValue(ColorValue value)
{
    return {int(value & 0xFF), int(value >> 8 & 0xFF), int(value >> 16 & 0xFF)};
}
