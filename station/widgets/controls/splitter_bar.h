#pragma once

#include <QWidget>

#include <optional>

/// A bar that the operator drags to share room between two panes, and that doubles as a gauge.
/// It is placed by its owner, not by a layout: the owner lays the panes out around it on `Moved`.
class CSplitterVyx : public QWidget {
    Q_OBJECT

public:
    static constexpr int kThickness = 8;

    /// A horizontal bar moves up and down.
    CSplitterVyx(Qt::Orientation orientation, QWidget* parent);

    /// The distances that the bar keeps from its parent's edges.
    void SetLimitsAndLayout(const QMargins& limits);
    /// Asks for a top (for a vertical bar, a left) edge. The bar returns there whenever the limits allow.
    void MoveTo(int position);
    /// Brings the bar within its limits; call it when the parent was resized.
    void RecalcLayout();
    void SetDraggable(bool draggable);

    /// Sets range and position to 0 and turns the gauge on or off.
    void ResetProgress(bool shown);
    void SetMinPos(quint32 minimum);
    void SetMaxPos(quint32 maximum);
    void SetPosClamped(quint32 position);
    void SetProgressColor(const QColor& color);
    /// A thin line at a position of the range.
    void SetMarker(std::optional<quint32> position);

signals:
    /// The operator dragged the bar.
    void Moved();

private:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

    QRect FillUpTo(quint32 position) const;

    bool m_horizontal;
    bool m_draggable = true;
    QMargins m_limits;
    std::optional<int> m_wantedPosition;

    bool m_progressShown = false;
    quint32 m_minimum = 0;
    quint32 m_maximum = 0;
    quint32 m_position = 0;
    std::optional<quint32> m_marker;
    QColor m_progressColor{0, 128, 255};
};
