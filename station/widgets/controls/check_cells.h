#pragma once

#include <QWidget>

/// A row or column of up to 32 small numbered cells that edits a bit mask or a choice of one.
class CChecksStaticVyx : public QWidget {
    Q_OBJECT

public:
    /// From one cell to the next.
    static constexpr int kCellSide = 14;

    enum Style : quint16 {
        ChoiceOfOne = 0x01, ///< the value is the index of the checked cell
        ShowNumber = 0x02,  ///< a choice of one shows its number instead of a dot
        AtMostOne = 0x04,
        Vertical = 0x08,
        Reversed = 0x10, ///< bit 0 belongs to the last cell
    };

    explicit CChecksStaticVyx(QWidget* parent = nullptr);

    /// Takes the form of a device parameter of type 14..19; false for any other type.
    bool Configure(int parameterType, int count, quint32 parameterFlags);
    void SetStyle(quint16 style);
    /// A choice of one gets one more cell, so that it can hold the values 0..count.
    void SetCount(int count);
    int CellCount() const { return m_count; }
    /// Cell i is labelled `labelBase` + i + 1; long labels need `extraWidth`.
    void SetLabels(int labelBase, int extraWidth);
    void SetCellColor(const QColor& color);

    void SetValue(quint32 value);
    quint32 GetValue() const;
    /// Greys out the cells of the given bits (with `invert`, all others); `merge` keeps those that are grey already.
    void SetDisabled(quint32 bits, bool invert = false, bool merge = false);
    /// The same with up to four little-endian bytes.
    void SetDisabledFromBytes(const QByteArray& bytes, bool invert = false, bool merge = false);

    /// Cell `index`, counted from 0, without the line that follows it.
    QRect CellRect(int index) const;

signals:
    /// Every plain click on a cell, also one that changed nothing.
    void Clicked();

private:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

    bool Has(Style style) const { return (m_style & style) != 0; }
    quint32 InCellOrder(quint32 bits) const;
    int CellAt(const QPoint& point) const;
    void PaintCell(QPainter& painter, int index) const;
    void FitToCells();

    quint16 m_style = 0;
    int m_count = 8;
    int m_labelBase = 0;
    int m_extraWidth = 0;
    int m_hoverCell = -1;
    quint32 m_checked = 0;  ///< bit i is cell i
    quint32 m_disabled = 0; ///< bit i is cell i
    QColor m_cellColor = Qt::white;
};
