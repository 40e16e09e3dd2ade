#pragma once

#include "station/console/loader/level_points.h"

#include <QWidget>

#include <optional>

/// The curves of the direct and the repeated signal, oldest on the left. Dragging over them selects a range.
class CLevelsDiagramm : public QWidget {
    Q_OBJECT

public:
    explicit CLevelsDiagramm(QWidget* parent = nullptr);

    void Reset(std::vector<s_LevelPoint> points);
    const std::vector<s_LevelPoint>& Points() const { return m_points; }
    /// The curve on top is drawn bright, the other one dim.
    void SetRepeaterOnTop(bool onTop);
    /// Evens out both curves this many times, at most 200. Their ends stay where they are.
    void SetSmoothing(int passes);
    /// Where the points of one curve are drawn.
    QPolygon MapPoints(quint8 s_LevelPoint::*level) const;

signals:
    void RangeSelected(LevelIdRange range);

private:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

    QRect DataArea() const;
    int XOf(int index) const;
    int YOf(int level) const;
    /// The first and the last point between the ends of the drag; nothing unless there are two.
    std::optional<std::pair<int, int>> SelectedPoints() const;

    void PaintScale(QPainter& painter) const;
    void PaintCurve(QPainter& painter, quint8 s_LevelPoint::*level, const QPen& pen) const;
    void PaintLabels(QPainter& painter) const;

    std::vector<s_LevelPoint> m_points;
    bool m_repeaterOnTop = false;
    int m_smoothingPasses = 0;
    std::optional<int> m_pressX;
    int m_pointerX = 0;
};
