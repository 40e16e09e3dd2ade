#include "station/console/lamps/lamp_pictures.h"

#include "station/core/records/lamp_layout.h"

#include <QPainter>
#include <QPainterPath>

namespace {

// Red belongs to alarms alone, and white to what must catch the eye; a quiet panel is green and grey.
constexpr QRgb kRed = 0xFF0000;
constexpr QRgb kQuietGreen = 0x14963C;
constexpr QRgb kArmedGreen = 0x32D25A;
constexpr QRgb kTroubleBlue = 0x143CE6;
constexpr QRgb kGrey = 0xB4B4B4;
constexpr QRgb kBlack = 0x000000;
constexpr QRgb kWhite = 0xFFFFFF;
constexpr QRgb kNoLamp = 0xFF00FF;

// Every lamp is drawn on a square of this side and scaled, so that it is sharp at any size.
constexpr qreal kCanvas = 100;
constexpr QPointF kCentre(50, 50);
constexpr qreal kQuietRadius = 36;
constexpr qreal kAlarmRadius = 43;
constexpr qreal kAlarmRim = 3;
constexpr int kQuarterTurn = 90 * 16;

constexpr LampCode kBackgrounds = kLampNoTrouble | kLampNoTroubleMarked | kLampTrouble | kLampTroubleMarked;
constexpr LampCode kCircles =
    kLampDisarmed | kLampDisarmedMarked | kLampArmed | kLampArmedMarked | kLampAlarm | kLampAlarmMarked;

void Fill(QPainter& painter, QRgb color)
{
    painter.fillRect(QRectF(0, 0, kCanvas, kCanvas), QColor(color));
}

void DrawDisc(QPainter& painter, qreal radius, QRgb color)
{
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(color));
    painter.drawEllipse(kCentre, radius, radius);
}

void DrawStroke(QPainter& painter, const QList<QPointF>& points, qreal width, QRgb color)
{
    painter.setPen(QPen(QColor(color), width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(QPolygonF(points));
}

void DrawClockFace(QPainter& painter, qreal radius)
{
    DrawDisc(painter, radius, kWhite);
    const qreal hand = radius * 0.7;
    DrawStroke(painter, {kCentre - QPointF(0, hand), kCentre, kCentre + QPointF(hand * 0.8, 0)}, 9, kBlack);
}

void DrawIgnored(QPainter& painter)
{
    Fill(painter, kBlack);
}

/// The rouble sign, which a font may lack.
void DrawDebtor(QPainter& painter)
{
    Fill(painter, kGrey);
    QPainterPath sign({40, 84});
    sign.lineTo(40, 16);
    sign.arcTo(QRectF(40, 16, 34, 34), 90, -180);
    sign.lineTo(25, 50);
    sign.moveTo(25, 68);
    sign.lineTo(60, 68);
    painter.strokePath(sign, QPen(QColor(kBlack), 10, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
}

void DrawNotAcknowledged(QPainter& painter)
{
    Fill(painter, kRed);
    DrawDisc(painter, 24, kWhite);
}

void DrawAlarmsIgnored(QPainter& painter)
{
    Fill(painter, kArmedGreen);
    DrawStroke(painter, {QPointF(12, 12), QPointF(88, 88)}, 18, kTroubleBlue);
    DrawStroke(painter, {QPointF(88, 12), QPointF(12, 88)}, 18, kTroubleBlue);
}

void DrawPeriodicLost(QPainter& painter)
{
    Fill(painter, kRed);
    DrawClockFace(painter, 38);
}

void DrawDisarmDelayOver(QPainter& painter)
{
    Fill(painter, kGrey);
    DrawDisc(painter, kAlarmRadius, kRed);
    DrawClockFace(painter, 32);
}

struct WholePicture {
    LampCode marks;
    void (*draw)(QPainter&);
};

/// The first that fits is shown.
constexpr WholePicture kWholePictures[] = {
    {kLampIgnored, DrawIgnored},
    {kLampDebtor, DrawDebtor},
    {kLampNotAcknowledged, DrawNotAcknowledged},
    {kLampAlarmsIgnored, DrawAlarmsIgnored},
    {kLampProtectionLost | kLampTestLost, DrawPeriodicLost},
    {kLampDisarmDelayOver, DrawDisarmDelayOver},
};

void DrawBackground(QPainter& painter, LampCode code)
{
    Fill(painter, code & (kLampTrouble | kLampTroubleMarked) ? kTroubleBlue : kQuietGreen);
    if (code & (kLampNoTroubleMarked | kLampTroubleMarked))
        painter.fillRect(QRectF(kCentre, QPointF(kCanvas, kCanvas)), QColor(kBlack));
}

void DrawCircle(QPainter& painter, LampCode code)
{
    // The size and the white rim tell an alarm from an armed object even to an eye that confuses red and green.
    const bool alarm = code & (kLampAlarm | kLampAlarmMarked);
    const qreal radius = alarm ? kAlarmRadius : kQuietRadius;
    if (alarm)
        DrawDisc(painter, kAlarmRadius + kAlarmRim, kWhite);
    DrawDisc(painter, radius, alarm ? kRed : code & (kLampArmed | kLampArmedMarked) ? kArmedGreen : kGrey);

    if (code & (kLampDisarmedMarked | kLampArmedMarked | kLampAlarmMarked)) {
        const QPointF reach(radius, radius);
        painter.setBrush(QColor(kBlack));
        painter.drawPie(QRectF(kCentre - reach, kCentre + reach), 0, kQuarterTurn);
    }
}

void DrawLamp(QPainter& painter, LampCode code)
{
    for (const auto& [marks, draw] : kWholePictures) {
        if (code & marks)
            return draw(painter);
    }
    if ((code & kBackgrounds) && (code & kCircles)) {
        DrawBackground(painter, code);
        DrawCircle(painter, code);
    }
}

} // namespace

QImage CNewLampDialog_DrawLampBitmap(LampCode code, int side)
{
    QImage picture(side, side, QImage::Format_RGB32);
    picture.fill(QColor(kNoLamp));
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(side / kCanvas, side / kCanvas);
    DrawLamp(painter, code);

    if (code & kLampPeriodicsOff) {
        const int corner = (side + 1) / 3;
        painter.resetTransform();
        painter.fillRect(0, 0, corner, corner, QColor(kWhite));
    }
    painter.end();
    return picture;
}

QPixmap LampPictureCache::CNewLampDialog_LoadLampBitmaps(LampCode code, const s_LampLayout& layout)
{
    QPixmap& picture = m_pictures[code];
    if (picture.isNull()) {
        const int side = code & kLampBig ? layout.m_LDBigLampWidth - 1 : layout.m_LDlampSlotSize - 2;
        picture = QPixmap::fromImage(CNewLampDialog_DrawLampBitmap(code, side));
    }
    return picture;
}
