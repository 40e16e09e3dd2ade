#include "station/widgets/controls/check_cells.h"

#include "station/widgets/look.h"

#include <QMouseEvent>
#include <QPainter>
#include <QtEndian>

#include <algorithm>
#include <bit>
#include <map>

namespace {

constexpr int kMaxCells = 32;
constexpr int kFontPixels = 10;
constexpr double kDeadMargin = 0.1;
constexpr double kDotRadius = 2.5;
constexpr quint32 kNaturalOrderFlag = 0x08;
constexpr QColor kHoverColor(168, 211, 255);
constexpr QColor kLabelColor(128, 0, 0);

struct ParameterForm {
    int style;
    int fixedCount = 0;
};

using Cells = CChecksStaticVyx;
const std::map<int, ParameterForm> kParameterForms = {
    {14, {Cells::ShowNumber}},
    {15, {Cells::ShowNumber, 15}},
    {16, {Cells::ShowNumber | Cells::AtMostOne}},
    {17, {Cells::ChoiceOfOne}},
    {18, {Cells::ChoiceOfOne | Cells::Vertical}},
    {19, {Cells::ChoiceOfOne | Cells::ShowNumber}},
};

quint32 LowestBit(quint32 bits)
{
    return bits & (~bits + 1);
}

} // namespace

CChecksStaticVyx::CChecksStaticVyx(QWidget* parent) : QWidget(parent)
{
    setMouseTracking(true);
    setFocusPolicy(Qt::ClickFocus);
    setFont(SansFont(kFontPixels));
    FitToCells();
}

bool CChecksStaticVyx::Configure(int parameterType, int count, quint32 parameterFlags)
{
    const auto found = kParameterForms.find(parameterType);
    if (found == kParameterForms.end())
        return false;
    const ParameterForm& form = found->second;
    SetStyle(quint16(form.style | ((parameterFlags & kNaturalOrderFlag) ? 0 : Reversed)));
    SetCount(form.fixedCount != 0 ? form.fixedCount : count);
    return true;
}

void CChecksStaticVyx::SetStyle(quint16 style)
{
    m_style = style;
    FitToCells();
}

void CChecksStaticVyx::SetCount(int count)
{
    if (count > 0)
        m_count = std::min(count + (Has(ChoiceOfOne) ? 1 : 0), kMaxCells);
    FitToCells();
}

void CChecksStaticVyx::SetLabels(int labelBase, int extraWidth)
{
    m_labelBase = labelBase;
    m_extraWidth = extraWidth;
    FitToCells();
}

void CChecksStaticVyx::SetCellColor(const QColor& color)
{
    m_cellColor = color;
    update();
}

void CChecksStaticVyx::FitToCells()
{
    setFixedSize(CellRect(0).united(CellRect(m_count - 1)).size());
    update();
}

/// Its own inverse, so it also turns cells back into the caller's bits.
quint32 CChecksStaticVyx::InCellOrder(quint32 bits) const
{
    if (!Has(Reversed) || Has(ChoiceOfOne))
        return bits;
    quint32 mirrored = 0;
    for (int bit = 0; bit < m_count; ++bit)
        mirrored |= (bits >> bit & 1) << (m_count - 1 - bit);
    return mirrored;
}

void CChecksStaticVyx::SetValue(quint32 value)
{
    if (Has(ChoiceOfOne))
        m_checked = 1u << std::min(value, quint32(m_count - 1));
    else
        m_checked = InCellOrder(Has(AtMostOne) ? LowestBit(value) : value);
    update();
}

quint32 CChecksStaticVyx::GetValue() const
{
    if (Has(ChoiceOfOne))
        return m_checked == 0 ? 0 : quint32(std::countr_zero(m_checked));
    const quint32 bits = InCellOrder(m_checked);
    return Has(AtMostOne) ? LowestBit(bits) : bits;
}

void CChecksStaticVyx::SetDisabled(quint32 bits, bool invert, bool merge)
{
    m_disabled = InCellOrder(invert ? ~bits : bits) | (merge ? m_disabled : 0);
    update();
}

void CChecksStaticVyx::SetDisabledFromBytes(const QByteArray& bytes, bool invert, bool merge)
{
    SetDisabled(qFromLittleEndian<quint32>(bytes.leftJustified(sizeof(quint32), '\0').constData()), invert, merge);
}

QRect CChecksStaticVyx::CellRect(int index) const
{
    const int width = kCellSide + m_extraWidth;
    const QPoint corner = Has(Vertical) ? QPoint(0, index * kCellSide) : QPoint(index * width, 0);
    return {corner, QSize(width - 1, kCellSide - 1)};
}

/// -1 outside the cells and at their very edges, where a click could be meant for the neighbour.
int CChecksStaticVyx::CellAt(const QPoint& point) const
{
    if (!rect().contains(point))
        return -1;
    const int pitch = Has(Vertical) ? kCellSide : kCellSide + m_extraWidth;
    const int along = Has(Vertical) ? point.y() : point.x();
    const double share = double(along % pitch + 1) / pitch;
    return share <= kDeadMargin || share >= 1 - kDeadMargin ? -1 : along / pitch;
}

void CChecksStaticVyx::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), palette().dark());
    painter.setRenderHint(QPainter::Antialiasing);
    for (int index = 0; index < m_count; ++index)
        PaintCell(painter, index);
}

void CChecksStaticVyx::PaintCell(QPainter& painter, int index) const
{
    const QRect cell = CellRect(index);
    const bool disabled = !isEnabled() || (m_disabled >> index & 1);
    if (disabled)
        painter.fillRect(cell, palette().window());
    else
        painter.fillRect(cell, index == m_hoverCell ? kHoverColor : m_cellColor);
    if (!(m_checked >> index & 1))
        return;
    if (Has(ChoiceOfOne) && !Has(ShowNumber)) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(disabled ? Qt::darkGray : Qt::black);
        painter.drawEllipse(QRectF(cell).center(), kDotRadius, kDotRadius);
    } else {
        painter.setPen(kLabelColor);
        painter.drawText(cell, Qt::AlignCenter, QString::number(m_labelBase + index + 1));
    }
}

void CChecksStaticVyx::mousePressEvent(QMouseEvent* event)
{
    const int cell = CellAt(event->pos());
    if (cell < 0 || event->buttons() != Qt::LeftButton || event->modifiers())
        return;
    // A click on a grey cell changes nothing.
    if (const quint32 bit = 1u << cell & ~m_disabled; bit != 0) {
        if (Has(ChoiceOfOne))
            m_checked = bit;
        else
            m_checked = (Has(AtMostOne) ? m_checked & bit : m_checked) ^ bit;
    }
    update();
    emit Clicked();
}

void CChecksStaticVyx::mouseMoveEvent(QMouseEvent* event)
{
    m_hoverCell = CellAt(event->pos());
    update();
}

void CChecksStaticVyx::leaveEvent(QEvent*)
{
    m_hoverCell = -1;
    update();
}
