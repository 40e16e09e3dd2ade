#pragma once

#include "platform/result.h"

#include <QByteArray>

#include <variant>
#include <vector>

struct ParameterSubTable;

/// A number (a negative one in two's complement), or the bytes of a text or of a grid's elements.
using ParameterValue = std::variant<quint64, QByteArray>;

/// One parameter of a device: which control shows it, and where, how and within which bounds it lives in the
/// parameter map.
struct s_SDT_ParamInfo {
    enum class Type : quint8 {
        CheckBox = 4,

        // Edit boxes.
        Decimal = 5,
        Bcd = 6,
        Hexadecimal = 7,
        Signed = 8, ///< One byte.
        Text = 9,   ///< `elementSize` bytes of Windows-1251.

        ComboIndex = 10,

        // Check cells: a mask has one for each bit, a choice one more.
        CellMask = 14,
        CellMaskOf15 = 15, ///< Fifteen cells over two bytes.
        AtMostOneCell = 16,
        ChoiceInRow = 17,
        ChoiceInColumn = 18,
        NumberedChoice = 19,

        // Controls that a page brings itself. A grid is `elementCount` times `elementSize` bytes.
        OwnWord = 13,
        OwnGrid20 = 20,
        OwnGridOfOne = 21,
        OwnGrid22 = 22,
        OwnGrid23 = 23,
        OwnNumber24 = 24,
        OwnGrid25 = 25,
        OwnNumber26 = 26,
    };

    enum class Control { CheckBox, Edit, Combo, Cells, Own };

    enum Flag : quint16 {
        ShownPlusOne = 0x0001,
        BigEndian = 0x0002,
        SwappedDigits = 0x0004,    ///< Of BCD, within each byte.
        NaturalCellOrder = 0x0008, ///< Bit 0 belongs to the first cell.
        Hidden = 0x0020,           ///< Noted at binding.
        NotExchanged = 0x0100,     ///< Neither loaded nor stored.
        Disabled = 0x0200,
        ReadOnly = 0x0400,        ///< The map is never written.
        PassesSelection = 0x0800, ///< The list of the mirror follows this one at once.
        Unterminated = 0x1000,    ///< A text may use its last byte too.
        MadeAnew = 0x4000,        ///< The page holds only a placeholder.
    };

    /// As `bits`: a list that stores nothing, and chooses which repetition of `subTable` is shown.
    static constexpr int kChoosesStep = -8;
    static constexpr int kAddressLimit = 1 << 24;

    quint16 number;
    QString control; ///< Its object name.
    Type type;
    int address;
    int bits;        ///< 1..7 with a mask, or whole bytes.
    quint8 mask = 0; ///< Adjacent bits of the byte at `address`.
    quint64 minimum = 0;
    quint64 maximum = 0; ///< 0: whatever the bits can hold.
    quint16 flags = 0;
    QString mirror = {}; ///< The control of a parameter of the same page that takes over each change of this one.
    quint16 elementCount = 0;
    quint16 elementSize = 0;
    const ParameterSubTable* subTable = nullptr;
    quint8 page = 1;

    bool Has(Flag flag) const { return (flags & flag) != 0; }
    /// Its value is bytes, not a number.
    bool HoldsBytes() const;

    /// Whether the description is sound and fits into a map of this size. Only then may the rest be used.
    Status Check(int mapSize) const;
    Control ControlKind() const;

    ParameterValue Load(const QByteArray& map) const;
    /// Brings the value into the bounds, and leaves all other bits of the map alone. True when the map has changed.
    bool Store(QByteArray& map, const ParameterValue& value) const;
    /// Stores the minimum, an empty text or a grid of zeros.
    void Reset(QByteArray& map) const;

    // For the types that an edit box shows.
    QString ToText(const ParameterValue& value) const;
    /// A decimal number skips stray characters and saturates; a hexadecimal one ends at the first.
    ParameterValue FromText(const QString& text) const;
};

/// Parameters that the map repeats, such as those of each zone: once for every value from their owner's minimum to
/// its maximum. Their addresses count from the start of a repetition, and the first one starts at the owner's address.
struct ParameterSubTable {
    int stepSize; ///< Bytes from one repetition to the next.
    std::vector<s_SDT_ParamInfo> rows;
};
