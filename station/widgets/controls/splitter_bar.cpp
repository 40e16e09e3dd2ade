#include "station/widgets/controls/splitter_bar.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

namespace {

constexpr QColor kMarkerColor(200, 0, 0);

} // namespace

CSplitterVyx::CSplitterVyx(Qt::Orientation orientation, QWidget* parent)
    : QWidget(parent), m_horizontal(orientation == Qt::Horizontal)
{
    if (m_horizontal)
        setFixedHeight(kThickness);
    else
        setFixedWidth(kThickness);
    SetDraggable(true);
}

void CSplitterVyx::SetLimitsAndLayout(const QMargins& limits)
{
    m_limits = limits;
    RecalcLayout();
}

void CSplitterVyx::MoveTo(int position)
{
    m_wantedPosition = position;
    RecalcLayout();
}

void CSplitterVyx::RecalcLayout()
{
    if (!parentWidget())
        return;
    const QRect room = parentWidget()->rect().marginsRemoved(m_limits);
    const auto fit = [this](int now, int start, int length) {
        return std::max(start, std::min(m_wantedPosition.value_or(now), start + length - kThickness));
    };
    if (m_horizontal)
        move(x(), fit(y(), room.y(), room.height()));
    else
        move(fit(x(), room.x(), room.width()), y());
}

void CSplitterVyx::SetDraggable(bool draggable)
{
    m_draggable = draggable;
    if (draggable)
        setCursor(m_horizontal ? Qt::SizeVerCursor : Qt::SizeHorCursor);
    else
        unsetCursor();
}

void CSplitterVyx::ResetProgress(bool shown)
{
    m_progressShown = shown;
    m_minimum = m_maximum = 0;
    SetPosClamped(0);
}

void CSplitterVyx::SetMinPos(quint32 minimum)
{
    m_minimum = std::min(minimum, m_maximum);
    SetPosClamped(m_position);
}

void CSplitterVyx::SetMaxPos(quint32 maximum)
{
    m_maximum = std::max(maximum, m_minimum);
    SetPosClamped(m_position);
}

void CSplitterVyx::SetPosClamped(quint32 position)
{
    m_position = std::clamp(position, m_minimum, m_maximum);
    update();
}

void CSplitterVyx::SetProgressColor(const QColor& color)
{
    m_progressColor = color;
    update();
}

void CSplitterVyx::SetMarker(std::optional<quint32> position)
{
    m_marker = position;
    update();
}

QRect CSplitterVyx::FillUpTo(quint32 position) const
{
    QRect fill = rect().adjusted(1, 1, -2, -2);
    const qint64 share = std::max<qint64>(0, qint64{position} - m_minimum);
    const int length =
        std::max(1, int(share * (m_horizontal ? fill.width() : fill.height()) / (m_maximum - m_minimum)));
    if (m_horizontal)
        fill.setWidth(length);
    else
        fill.setTop(fill.bottom() - length + 1);
    return fill;
}

void CSplitterVyx::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const QRect bar = rect();
    painter.fillRect(bar, Qt::black);
    painter.fillRect(bar.adjusted(0, 0, -1, -1), Qt::white);
    painter.fillRect(bar.adjusted(1, 1, -1, -1), palette().button());
    if (m_maximum == m_minimum)
        return;
    if (m_progressShown && m_position != 0)
        painter.fillRect(FillUpTo(m_position), m_progressColor);
    if (m_marker) {
        const QRect upTo = FillUpTo(*m_marker > m_maximum ? 0 : *m_marker);
        painter.setPen(kMarkerColor);
        painter.drawLine(upTo.topRight(), m_horizontal ? upTo.bottomRight() : upTo.topLeft());
    }
}

void CSplitterVyx::mousePressEvent(QMouseEvent* event)
{
    event->setAccepted(m_draggable);
}

void CSplitterVyx::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_draggable || !event->buttons().testFlag(Qt::LeftButton))
        return;
    const QPoint pointer = mapToParent(event->pos());
    MoveTo((m_horizontal ? pointer.y() : pointer.x()) - kThickness / 2);
    emit Moved();
}
