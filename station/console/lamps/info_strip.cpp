#include "station/console/lamps/info_strip.h"

#include "station/console/lamps/lamp_pictures.h"
#include "station/core/records/lamp_layout.h"
#include "station/objects/lamps/lamp_filter.h"
#include "station/objects/reference_data.h"
#include "station/widgets/interval_bars.h"
#include "station/widgets/look.h"

#include <QPainter>

#include <bit>

namespace {

constexpr QRgb kEdgeColor = 0x141478;
constexpr QRgb kSelectedNameColor = 0x000A00;
constexpr QRgb kDarkGreen = 0x008000;
constexpr QRgb kSwitchedOffLabelColor = 0x464646;
constexpr int kLabelPixels = 12;
constexpr int kNamePixels = 16;
constexpr int kTimerBarGap = 30;
constexpr int kMaskBits = 32;

/// Without a colour the strip's background shows through.
QColor StateColor(quint32 bit, quint32 faulty, quint32 alarmed, quint32 armed)
{
    return faulty & bit ? Qt::blue : alarmed & bit ? Qt::red : armed & bit ? Qt::green : Qt::transparent;
}

/// The squares to the right of the big lamp, each with a label under it.
class SquareRow {
public:
    SquareRow(QPainter& painter, const s_LampLayout& layout)
        : m_painter(painter), m_layout(layout), m_x(layout.m_LDBigLampWidth)
    {
    }

    void PaintPartitions(const CObjectCondition& object)
    {
        for (int index = 0; index < std::min<int>(object.M_PARTSCOUNT, kMaskBits); ++index) {
            PaintSquare(StateColor(1u << index, object.pm_b, object.pm_a, object.pm_g));
            PaintLabel(QString::number(index + 1), Qt::black);
            m_x += m_layout.m_LDZoneSlotSize;
        }
        m_painter.setPen(QColor(kDarkGreen));
        m_painter.drawText(QRect(m_x + m_layout.m_LDZoneSlotMargin, 0, 0, m_layout.m_LDZoneSlotSize),
                           Qt::AlignVCenter | Qt::TextDontClip, "< РАЗДЕЛЫ");
    }

    void PaintZones(const CObjectCondition& object, quint32 hiddenZones)
    {
        int slot = 0;
        for (int index = 0; index < int(std::bit_width(object.ZONE_BEING_MASK)); ++index) {
            const quint32 bit = 1u << index;
            if (hiddenZones & bit)
                continue;
            ++slot;
            if (object.DEVICE_TYPE != kDeviceType4p2 || !(object.ZONE_SHUTDOWN_MASK & bit))
                PaintZone(object, bit, slot);
            m_x += m_layout.m_LDZoneSlotSize;
        }
    }

private:
    void PaintZone(const CObjectCondition& object, quint32 bit, int slot)
    {
        const bool off = object.ZONE_SHUTDOWN_MASK & bit;
        const QRect square =
            PaintSquare(off ? QColor(Qt::black) : StateColor(bit, object.ma_BZM, object.ma_AZM, object.ma_GZM));
        if (object.ZONE_ENTER_MASK & bit)
            m_painter.drawLine(square.left(), square.center().y(), square.right(), square.center().y());
        if (object.ZONE_PASSAGE_MASK & bit)
            m_painter.drawLine(square.bottomLeft(), square.topRight());

        const QString label = object.ZONE_FIRE_MASK & bit           ? QString("П")
                              : object.ZONE_ALARM_BUTTON_MASK & bit ? QString("Т")
                                                                    : QString::number(slot);
        PaintLabel(label, off ? QColor(kSwitchedOffLabelColor) : QColor(Qt::black));
    }

    QRect PaintSquare(const QColor& color)
    {
        const int margin = m_layout.m_LDZoneSlotMargin;
        const int side = m_layout.m_LDZoneSlotSize - 2 * margin;
        const QRect square(m_x + margin, margin, side, side);
        m_painter.setPen(Qt::black);
        m_painter.setBrush(color);
        m_painter.drawRect(square.adjusted(0, 0, -1, -1));
        return square;
    }

    void PaintLabel(const QString& text, const QColor& color)
    {
        const int slot = m_layout.m_LDZoneSlotSize;
        m_painter.setPen(color);
        m_painter.drawText(QRect(m_x, slot, slot, m_layout.m_LDBigLampWidth - slot),
                           Qt::AlignHCenter | Qt::AlignTop | Qt::TextDontClip, text);
    }

    QPainter& m_painter;
    const s_LampLayout& m_layout;
    int m_x;
};

QPoint TimerBarsCorner(const s_LampLayout& layout)
{
    return {layout.m_LDBigLampWidth + 5, layout.m_LDBigLampWidth - 2};
}

void PaintSelected(QPainter& painter, const s_LampLayout& layout, LampPictureCache& pictures, const ReferenceData& data,
                   s_ObjAddr address)
{
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object)
        return;
    painter.drawPixmap(1, 1, pictures.CNewLampDialog_LoadLampBitmaps(data.LampCodeOf(address, true), layout));

    painter.setFont(SansFont(kLabelPixels));
    SquareRow row(painter, layout);
    if (object->M_PARTSISUSED)
        row.PaintPartitions(*object);
    else
        row.PaintZones(*object, HiddenZonesOf(data, *object));

    const s_ObjTimers& timers = *data.m_Objects.m_a_ObjTimers_GetRawPtr(address);
    DrawIntervalBars(
        painter,
        {timers.protection, timers.test, timers.access, timers.reglament, object->Has(ObjectLiveFlag::DisarmDelay)},
        TimerBarsCorner(layout), kTimerBarGap);
}

void PaintName(QPainter& painter, const QRect& line, const ReferenceData& data, s_ObjAddr address, QRgb color)
{
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    // Laying a text out is dear, and most repaints are for the timer bars alone.
    if (!object || !painter.clipRegion().intersects(line))
        return;
    const QString text = GetDisplayText(address, data.m_Objects) + ' ' + object->NAME;
    painter.setFont(SansFont(kNamePixels, QFont::Bold));
    painter.setPen(QColor(color));
    painter.drawText(line, Qt::AlignLeft | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, line.width()));
}

} // namespace

void CNewLampDialog_PaintLampInfo(QPainter& painter, const QRect& strip, const s_LampLayout& layout,
                                  LampPictureCache& pictures, const ReferenceData& data, s_ObjAddr selected,
                                  s_ObjAddr pointed)
{
    painter.save();
    painter.setClipRect(strip, Qt::IntersectClip);
    painter.fillRect(0, strip.bottom() - 1, strip.width(), 1, QColor(kEdgeColor));
    painter.fillRect(0, strip.bottom(), strip.width(), 1, Qt::white);
    PaintSelected(painter, layout, pictures, data, selected);

    const QRect nameLine = strip.adjusted(1, layout.m_LDBigLampWidth + 3, 0, 0);
    if (pointed.IsNull())
        PaintName(painter, nameLine, data, selected, kSelectedNameColor);
    else
        PaintName(painter, nameLine, data, pointed, kDarkGreen);
    painter.restore();
}

QRect TimerBarsArea(const s_LampLayout& layout)
{
    return IntervalBarsArea(TimerBarsCorner(layout), kTimerBarGap);
}
