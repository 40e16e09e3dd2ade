#include "station/console/loader/levels_diagram.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <ranges>

namespace {

constexpr int kTopLevel = 15;
constexpr QMargins kMargins(20, 50, 10, 10);
constexpr int kMostSmoothingPasses = 200;
constexpr int kLabelHeight = 20;
constexpr int kSinglePointReach = 4;
constexpr QRgb kBackground = 0x000014;
constexpr QRgb kDimDirect = 0x004C00;
constexpr QRgb kDimRepeater = 0x4C0000;
constexpr QColor kSelectionColor(255, 255, 0, 50);

/// Every inner point goes half the way to the straight line between its neighbours.
QPolygon Smoothed(const QPolygon& curve)
{
    QPolygon smoothed = curve;
    for (int index = 1; index + 1 < curve.size(); ++index) {
        const QPoint left = curve[index - 1];
        const QPoint span = curve[index + 1] - left;
        // Points that crowd into one column of pixels have no line between them.
        const int rise = span.x() == 0 ? span.y() / 2 : span.y() * (curve[index].x() - left.x()) / span.x();
        smoothed[index].setY((curve[index].y() + left.y() + rise) / 2);
    }
    return smoothed;
}

} // namespace

CLevelsDiagramm::CLevelsDiagramm(QWidget* parent) : QWidget(parent)
{
    setObjectName("diagram");
    setMinimumSize(600, 360);
}

void CLevelsDiagramm::Reset(std::vector<s_LevelPoint> points)
{
    m_points = std::move(points);
    m_pressX.reset();
    update();
}

void CLevelsDiagramm::SetRepeaterOnTop(bool onTop)
{
    m_repeaterOnTop = onTop;
    update();
}

void CLevelsDiagramm::SetSmoothing(int passes)
{
    m_smoothingPasses = std::clamp(passes, 0, kMostSmoothingPasses);
    update();
}

QPolygon CLevelsDiagramm::MapPoints(quint8 s_LevelPoint::*level) const
{
    QPolygon curve;
    for (int index = 0; const s_LevelPoint& point : m_points)
        curve << QPoint(XOf(index++), YOf(point.*level));
    for (int pass = 0; pass < m_smoothingPasses; ++pass)
        curve = Smoothed(curve);
    return curve;
}

QRect CLevelsDiagramm::DataArea() const
{
    return rect().marginsRemoved(kMargins);
}

int CLevelsDiagramm::XOf(int index) const
{
    const QRect area = DataArea();
    const qint64 steps = std::max<qint64>(1, std::ssize(m_points) - 1);
    return area.left() + static_cast<int>(qint64{index} * (area.width() - 1) / steps);
}

int CLevelsDiagramm::YOf(int level) const
{
    const QRect area = DataArea();
    return area.bottom() - level * (area.height() - 1) / kTopLevel;
}

std::optional<std::pair<int, int>> CLevelsDiagramm::SelectedPoints() const
{
    if (!m_pressX || *m_pressX == m_pointerX)
        return std::nullopt;
    const auto pointsLeftOf = [this](int x) {
        const auto indexes = std::views::iota(0, static_cast<int>(m_points.size()));
        return *std::ranges::partition_point(indexes, [&](int index) { return XOf(index) < x; });
    };
    const int first = pointsLeftOf(std::min(*m_pressX, m_pointerX));
    const int last = pointsLeftOf(std::max(*m_pressX, m_pointerX) + 1) - 1;
    return first < last ? std::optional(std::pair(first, last)) : std::nullopt;
}

void CLevelsDiagramm::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), QColor(kBackground));
    if (m_points.empty())
        return;

    PaintScale(painter);
    if (m_repeaterOnTop) {
        PaintCurve(painter, &s_LevelPoint::direct, QPen(QColor(kDimDirect), 1));
        PaintCurve(painter, &s_LevelPoint::repeater, QPen(Qt::red, 2));
    } else {
        PaintCurve(painter, &s_LevelPoint::repeater, QPen(QColor(kDimRepeater), 1));
        PaintCurve(painter, &s_LevelPoint::direct, QPen(Qt::green, 2));
    }
    PaintLabels(painter);
}

void CLevelsDiagramm::PaintScale(QPainter& painter) const
{
    const QRect area = DataArea();
    const int count = static_cast<int>(m_points.size());
    const int grey = count <= 20 ? 25 : 200 / count + 15;
    painter.setPen(QColor(grey, grey, grey));
    for (int index = 0, lastX = 0; index < count; ++index) {
        if (const int x = XOf(index); x > lastX + 1) {
            painter.drawLine(x, area.top(), x, area.bottom());
            lastX = x;
        }
    }
    painter.drawLine(area.topRight(), area.bottomRight());

    painter.setPen(Qt::white);
    for (int level = 0; level <= kTopLevel; ++level) {
        const int y = YOf(level);
        painter.drawLine(area.left(), y, area.right(), y);
        painter.drawText(QRect(0, y - kLabelHeight / 2, area.left(), kLabelHeight), Qt::AlignCenter,
                         QString::number(level, 16).toUpper());
    }
}

void CLevelsDiagramm::PaintCurve(QPainter& painter, quint8 s_LevelPoint::*level, const QPen& pen) const
{
    const QPolygon curve = MapPoints(level);
    painter.setPen(pen);
    if (curve.size() == 1)
        painter.drawLine(curve[0] - QPoint(kSinglePointReach, 0), curve[0] + QPoint(kSinglePointReach, 0));
    // Line by line: a wide polyline of many thousand points takes Qt seconds to outline.
    for (int index = 1; index < curve.size(); ++index)
        painter.drawLine(curve[index - 1], curve[index]);
}

void CLevelsDiagramm::PaintLabels(QPainter& painter) const
{
    const QRect area = DataArea();
    QRect line(area.left(), 2, area.width(), kLabelHeight);
    painter.setPen(Qt::white);
    painter.drawText(line, Qt::AlignLeft | Qt::AlignVCenter, m_points.front().label);
    painter.drawText(line, Qt::AlignRight | Qt::AlignVCenter, m_points.back().label);
    if (!m_pressX)
        return;

    painter.fillRect(QRect(QPoint(*m_pressX, area.top()), QPoint(m_pointerX, area.bottom())).normalized(),
                     kSelectionColor);
    if (const auto selected = SelectedPoints()) {
        line.translate(0, kLabelHeight);
        painter.setPen(Qt::yellow);
        painter.drawText(line, Qt::AlignLeft | Qt::AlignVCenter, m_points[selected->first].label + " ->");
        painter.drawText(line, Qt::AlignRight | Qt::AlignVCenter, "<- " + m_points[selected->second].label);
    }
}

void CLevelsDiagramm::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        m_pressX = m_pointerX = event->pos().x();
    update();
}

void CLevelsDiagramm::mouseMoveEvent(QMouseEvent* event)
{
    m_pointerX = event->pos().x();
    update();
}

void CLevelsDiagramm::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_pointerX = event->pos().x();
    const auto selected = SelectedPoints();
    m_pressX.reset();
    update();
    if (selected)
        emit RangeSelected({m_points[selected->first].id, m_points[selected->second].id});
}
