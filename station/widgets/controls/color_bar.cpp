#include "station/widgets/controls/color_bar.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr QColor kBorderColor(0x37, 0x37, 0x37);
constexpr QSize kHorizontalSize(160, 16);

} // namespace

CColorProBarVyx::CColorProBarVyx(Qt::Orientation orientation, QWidget* parent)
    : QWidget(parent), m_horizontal(orientation == Qt::Horizontal)
{
}

void CColorProBarVyx::SetColour(std::optional<QColor> color)
{
    m_color = color.value_or(Qt::green);
    update();
}

void CColorProBarVyx::SetMin(quint32 minimum)
{
    m_minimum = std::min(minimum, m_maximum);
    SetPos(m_position);
}

void CColorProBarVyx::SetMax(quint32 maximum)
{
    m_maximum = std::max(maximum, m_minimum);
    SetPos(m_position);
}

quint32 CColorProBarVyx::SetPos(quint32 position)
{
    m_position = std::clamp(position, m_minimum, m_maximum);
    update();
    return m_position;
}

QSize CColorProBarVyx::sizeHint() const
{
    return m_horizontal ? kHorizontalSize : kHorizontalSize.transposed();
}

void CColorProBarVyx::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QRect fill = rect().adjusted(1, 1, -1, -1);
    painter.fillRect(rect(), kBorderColor);
    painter.fillRect(fill, palette().button());
    if (m_position == m_minimum)
        return;
    const double share = double(m_position - m_minimum) / (m_maximum - m_minimum);
    if (m_horizontal)
        fill.setWidth(int(share * fill.width()));
    else
        fill.setTop(fill.bottom() + 1 - int(share * fill.height()));
    painter.fillRect(fill, m_color);
}
