#pragma once

#include <QPoint>

#include <optional>

/// The geometry of the lamp panel, in pixels. The members named m_LD and m_wLD are stored under those names.
struct s_LampLayout {
    static constexpr int kRows = 1000;
    // Red in the low byte, then green, then blue.
    static constexpr quint32 kFirstLampColor = 0x53C653;
    static constexpr quint32 kSecondLampColor = 0xC6B04F;

    qint32 m_topBand = 26;
    quint16 m_wLDmaxLampsInGroup_nzb = 10; ///< Lamps along each side of one big cell.
    qint32 m_leftMargin = 0;               ///< The grid starts at twice this distance from the edge.
    qint32 m_LDlampSlotSize = 13;
    qint32 m_LDBigLampWidth = 36;
    qint32 m_LDtopSpaceForLamps = 62;
    qint32 m_LDlampBlueSeparator = 3; ///< The gap between two big cells.
    qint32 m_LDlampCornerShift = 2;
    quint16 m_wLDmaxLampsInLine_nzb = 30;
    qint32 m_LDZoneSlotSize = 18;
    qint32 m_LDZoneSlotMargin = 3;

    /// Brings every value into its range. Call it after loading and after every edit.
    void Normalize();
    /// The top left corner of a lamp; nothing for a place outside the grid.
    std::optional<QPoint> LampCorner(int column, int row) const;

    bool operator==(const s_LampLayout&) const = default;
};
