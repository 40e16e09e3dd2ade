#pragma once

#include <QHashFunctions>
#include <QString>

#include <compare>
#include <cstdint>

/// The address of a monitored object at the station. Both numbers 0 means "no object".
struct s_ObjAddr {
    static constexpr int kMaxObjectNumber = 16000;
    static constexpr int kMaxPartition = 16;

    std::uint16_t NOMER = 0; ///< Object number.
    std::uint8_t RAZDEL = 0; ///< Partition.

    static constexpr bool IsValidObjectNumber(std::int64_t number) { return number >= 1 && number <= kMaxObjectNumber; }
    static constexpr bool IsValidPartition(std::int64_t number) { return number >= 1 && number <= kMaxPartition; }
    constexpr bool IsValid() const { return IsValidObjectNumber(NOMER) && IsValidPartition(RAZDEL); }
    constexpr bool IsNull() const { return NOMER == 0 && RAZDEL == 0; }

    /// By number, then by partition.
    auto operator<=>(const s_ObjAddr&) const = default;
};

inline std::size_t qHash(s_ObjAddr address, std::size_t seed = 0)
{
    return qHashMulti(seed, address.NOMER, address.RAZDEL);
}

/// The address under which the control panel itself reports.
constexpr s_ObjAddr kControlPanelAddr{4000, 16};

struct ObjAddrStyle {
    QString separator = QStringLiteral("/");
    bool blanksAroundSeparator = false;
    bool zeroPadding = false;
    bool panelText = false;  ///< Show `kControlPanelAddr` as "ПКП".
    bool noNullText = false; ///< Show the null address as an empty text instead of "null".
    int numberWidth = 0;
    int partitionWidth = 0;

    /// As windows and notifications show an address: "12 / 1", "ПКП".
    static ObjAddrStyle Usual() { return {.blanksAroundSeparator = true, .panelText = true}; }
    /// The same for a table's cell, which stays empty when there is no object.
    static ObjAddrStyle Cell() { return {.blanksAroundSeparator = true, .panelText = true, .noNullText = true}; }
};

/// The address as operators see it. With `numberOnly` a partition of 0 or 1 is left out.
QString ObjAddrFormat(s_ObjAddr address, bool numberOnly, const ObjAddrStyle& style = {});
