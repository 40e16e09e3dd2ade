#include "station/core/records/lamp_layout.h"

#include <algorithm>

void s_LampLayout::Normalize()
{
    m_topBand = std::clamp(m_topBand, 10, 100);
    m_wLDmaxLampsInGroup_nzb = std::clamp<quint16>(m_wLDmaxLampsInGroup_nzb, 1, 50);
    m_leftMargin = std::clamp(m_leftMargin, 0, 30);
    m_LDlampSlotSize = std::clamp(m_LDlampSlotSize, 10, 100);
    m_LDBigLampWidth = std::clamp(m_LDBigLampWidth, 36, 100);
    m_LDtopSpaceForLamps = std::min(std::max(m_LDtopSpaceForLamps, m_topBand + m_LDBigLampWidth), 100);
    m_LDlampBlueSeparator = std::clamp(m_LDlampBlueSeparator, 1, 7);
    m_LDlampCornerShift = std::clamp(m_LDlampCornerShift, 2, m_LDlampSlotSize / 2);
    m_wLDmaxLampsInLine_nzb = std::clamp<quint16>(m_wLDmaxLampsInLine_nzb, 1, 100);
    m_LDZoneSlotSize = std::clamp(m_LDZoneSlotSize, 18, m_LDBigLampWidth / 2);
    m_LDZoneSlotMargin = std::clamp(m_LDZoneSlotMargin, 0, m_LDZoneSlotSize / 2);
}

std::optional<QPoint> s_LampLayout::LampCorner(int column, int row) const
{
    if (column < 0 || column >= m_wLDmaxLampsInLine_nzb || row < 0 || row >= kRows)
        return std::nullopt;
    const auto offset = [this](int index) {
        return index * m_LDlampSlotSize + index / m_wLDmaxLampsInGroup_nzb * m_LDlampBlueSeparator;
    };
    return QPoint(offset(column) + 2 * m_leftMargin, offset(row) + m_LDtopSpaceForLamps);
}
