#pragma once

#include <QWidget>

#include <optional>

/// A plain bar that fills with one colour, from the left or from the bottom.
class CColorProBarVyx : public QWidget {
public:
    explicit CColorProBarVyx(Qt::Orientation orientation = Qt::Horizontal, QWidget* parent = nullptr);

    /// Without a colour the bar is green.
    void SetColour(std::optional<QColor> color);
    /// The position stays between the two, and neither passes the other.
    void SetMin(quint32 minimum);
    void SetMax(quint32 maximum);
    quint32 SetPos(quint32 position);
    quint32 GetPos() const { return m_position; }

    QSize sizeHint() const override;

private:
    void paintEvent(QPaintEvent* event) override;

    const bool m_horizontal;
    quint32 m_minimum = 0;
    quint32 m_maximum = 0;
    quint32 m_position = 0;
    QColor m_color = Qt::green;
};
