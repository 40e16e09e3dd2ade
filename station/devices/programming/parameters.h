#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QStringList>

/// One parameter of a device: how it is shown, and where and within which bounds it lives in the parameter map.
struct s_SDT_ParamInfo {
    enum class Type {
        CheckBox = 4,
        Decimal = 5,
        ComboIndex = 10,
        TwoChoices = 18, ///< The first choice is the clear bit.
    };

    const char* name; ///< Of its control.
    Type type;
    int address;
    int bits;        ///< 1..7 with a mask, or whole little-endian bytes.
    quint8 mask = 0; ///< Adjacent bits of the byte at `address`.
    quint64 minimum = 0;
    quint64 maximum = 0; ///< 0: whatever the bits can hold.
    QString caption = {};
    QStringList choices = {};

    /// Whether the description is sound and fits into a map of this size. Only then may the others be used.
    Status Check(int mapSize) const;
    quint64 Load(const QByteArray& map) const;
    /// Brings the value into the bounds, and leaves all other bits of the map alone.
    void Store(QByteArray& map, quint64 value) const;
};

/// The number that the decimal digits of a text make up; other characters are skipped, and too large a number
/// saturates.
quint64 DigitsOf(const QString& text);
