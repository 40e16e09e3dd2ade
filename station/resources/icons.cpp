#include "station/resources/icons.h"

#include <QPainter>
#include <QPainterPath>

#include <map>

namespace {

/// Every icon is drawn on a square of this side.
constexpr double kGrid = 24;
constexpr int kSizes[] = {16, 28, 48, 64, 128};

constexpr QColor kInk(44, 62, 80);
constexpr QColor kPaper(255, 255, 255);
constexpr QColor kBlue(46, 117, 196);
constexpr QColor kSky(208, 229, 250);
constexpr QColor kGreen(46, 160, 82);
constexpr QColor kRed(214, 48, 49);
constexpr QColor kAmber(250, 190, 60);
constexpr QColor kSteel(150, 164, 178);

void Outline(QPainter& p, const QColor& fill)
{
    p.setPen(QPen(kInk, 1.1, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    p.setBrush(fill);
}

void Shape(QPainter& p, const QColor& fill, const QList<QPointF>& corners)
{
    Outline(p, fill);
    p.drawPolygon(corners);
}

void Box(QPainter& p, const QColor& fill, const QRectF& rect)
{
    Outline(p, fill);
    p.drawRoundedRect(rect, 1.2, 1.2);
}

void Disc(QPainter& p, const QColor& fill, QPointF centre, double radius)
{
    Outline(p, fill);
    p.drawEllipse(centre, radius, radius);
}

void Stroke(QPainter& p, const QColor& color, double width, const QList<QPointF>& points)
{
    p.setPen(QPen(color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    p.drawPolyline(points);
}

void Dot(QPainter& p, const QColor& color, QPointF centre, double radius)
{
    p.setPen(Qt::NoPen);
    p.setBrush(color);
    p.drawEllipse(centre, radius, radius);
}

void Shield(QPainter& p, const QColor& fill)
{
    QPainterPath shield({12, 1.5});
    shield.quadTo(16, 4.5, 21, 4.5);
    shield.cubicTo(21.5, 14, 18, 19.5, 12, 22.5);
    shield.cubicTo(6, 19.5, 2.5, 14, 3, 4.5);
    shield.quadTo(8, 4.5, 12, 1.5);
    Outline(p, fill);
    p.drawPath(shield);
}

void Station(QPainter& p)
{
    Shield(p, kBlue);
    Stroke(p, kPaper, 2.2, {{8.5, 8}, {15.5, 8}, {8.5, 15.5}, {15.5, 15.5}});
}

void RedShield(QPainter& p)
{
    Shield(p, kRed);
    Stroke(p, kPaper, 2.6, {{12, 7}, {12, 13}});
    Dot(p, kPaper, {12, 17}, 1.5);
}

void About(QPainter& p)
{
    Disc(p, kBlue, {12, 12}, 9.5);
    Dot(p, kPaper, {12, 7.2}, 1.5);
    Stroke(p, kPaper, 2.6, {{12, 11.2}, {12, 17}});
}

void Archive(QPainter& p)
{
    Shape(p, kAmber.darker(115), {{2, 4.5}, {9, 4.5}, {11, 7}, {20, 7}, {20, 20}, {2, 20}});
    Box(p, kPaper, {5, 8.5, 13, 9});
    Shape(p, kAmber, {{5, 12}, {22.5, 12}, {20, 20}, {2, 20}});
}

void Operator(QPainter& p)
{
    Outline(p, kBlue);
    p.drawChord(QRectF(2, 13, 15, 16), 0, 180 * 16);
    Disc(p, kAmber.lighter(135), {9.5, 7.5}, 4.3);
    Stroke(p, kGreen, 1.7, {{16.5, 5.5}, {22.5, 5.5}, {20.5, 3.5}});
    Stroke(p, kGreen, 1.7, {{22.5, 9.5}, {16.5, 9.5}, {18.5, 11.5}});
}

void Traffic(QPainter& p)
{
    Box(p, kInk, {2, 4, 20, 16});
    Stroke(p, kGreen.lighter(145), 1.6, {{4.5, 12}, {8, 12}, {10, 7}, {13, 17}, {15, 12}, {19.5, 12}});
}

void FloorPlan(QPainter& p)
{
    Box(p, kSky, {2.5, 3.5, 19, 17});
    Stroke(p, kInk, 1.2, {{11, 3.5}, {11, 9}});
    Stroke(p, kInk, 1.2, {{2.5, 13}, {11, 13}, {11, 20.5}});
    Stroke(p, kInk, 1.2, {{15.5, 13}, {21.5, 13}});
    Dot(p, kRed, {16.3, 8.2}, 2);
}

void Lens(QPainter& p, const QColor& glass)
{
    Stroke(p, kInk, 3.4, {{15, 15}, {20.5, 20.5}});
    Disc(p, kSteel, {10, 10}, 7.8);
    Dot(p, glass, {10, 10}, 6);
}

void Search(QPainter& p)
{
    Lens(p, kSky);
}

void FastFind(QPainter& p)
{
    Lens(p, kPaper);
    Shape(p, kAmber, {{12.5, 2}, {5.5, 11.2}, {9.5, 11.2}, {7.5, 18}, {14.8, 8.6}, {10.7, 8.6}});
}

void Clock(QPainter& p)
{
    Disc(p, kGreen, {12, 12}, 9.8);
    Dot(p, kPaper, {12, 12}, 7.6);
    Stroke(p, kInk, 1.6, {{12, 6.8}, {12, 12}, {15.8, 14.2}});
}

void Gear(QPainter& p)
{
    constexpr int kTeeth = 8;
    const QPointF tooth[] = {{-2.3, -7.2}, {-1.6, -10.3}, {1.6, -10.3}, {2.3, -7.2}};
    QList<QPointF> corners;
    for (int i = 0; i < kTeeth; ++i) {
        for (const QPointF& corner : tooth)
            corners << QTransform::fromTranslate(12, 12).rotate(360.0 * i / kTeeth).map(corner);
    }
    Shape(p, kSteel, corners);
    Disc(p, kPaper, {12, 12}, 3.3);
}

void Report(QPainter& p)
{
    Shape(p, kPaper, {{4, 2}, {15, 2}, {20, 7}, {20, 22}, {4, 22}});
    Shape(p, kSky, {{15, 2}, {15, 7}, {20, 7}});
    p.fillRect(QRectF(6.8, 14, 2.8, 5.5), kBlue);
    p.fillRect(QRectF(10.6, 9.5, 2.8, 10), kGreen);
    p.fillRect(QRectF(14.4, 12, 2.8, 7.5), kRed);
}

void Network(QPainter& p)
{
    Stroke(p, kInk, 1.3, {{12, 8}, {12, 12}});
    Stroke(p, kInk, 1.3, {{6, 16}, {6, 12}, {18, 12}, {18, 16}});
    Box(p, kBlue, {7.5, 2.5, 9, 6.5});
    Box(p, kSky, {1.5, 15, 9, 6.5});
    Box(p, kSky, {13.5, 15, 9, 6.5});
}

void Notebook(QPainter& p)
{
    Box(p, kAmber.lighter(140), {5, 2.5, 15, 19});
    for (const double y : {7.0, 12.0, 17.0}) {
        Stroke(p, kInk, 1.5, {{3.2, y}, {6.8, y}});
        Stroke(p, kBlue, 1.2, {{10, y}, {17, y}});
    }
}

void Funnel(QPainter& p)
{
    Shape(p, kSky, {{2.5, 3.5}, {21.5, 3.5}, {14.3, 12.5}, {14.3, 21}, {9.7, 18}, {9.7, 12.5}});
    Shape(p, kBlue, {{2.5, 3.5}, {21.5, 3.5}, {18.7, 7}, {5.3, 7}});
}

void Feedback(QPainter& p)
{
    p.setBrush(Qt::NoBrush);
    p.setPen(QPen(kGreen, 1.7, Qt::SolidLine, Qt::RoundCap));
    for (const double radius : {5.5, 9.5}) {
        const QRectF wave(12 - radius, 9 - radius, 2 * radius, 2 * radius);
        p.drawArc(wave, -40 * 16, 80 * 16);
        p.drawArc(wave, 140 * 16, 80 * 16);
    }
    Shape(p, kSteel, {{12, 10}, {15.5, 22}, {8.5, 22}});
    Disc(p, kRed, {12, 9}, 2.3);
}

} // namespace

QIcon DrawIcon(Icon icon)
{
    static const std::map<Icon, void (*)(QPainter&)> painters = {
        {Icon::Station, Station},     {Icon::RedShield, RedShield}, {Icon::About, About},
        {Icon::Archive, Archive},     {Icon::Operator, Operator},   {Icon::Traffic, Traffic},
        {Icon::FloorPlan, FloorPlan}, {Icon::Search, Search},       {Icon::FastFind, FastFind},
        {Icon::Clock, Clock},         {Icon::Gear, Gear},           {Icon::Report, Report},
        {Icon::Network, Network},     {Icon::Notebook, Notebook},   {Icon::Funnel, Funnel},
        {Icon::Feedback, Feedback},
    };
    QIcon drawn;
    for (const int side : kSizes) {
        QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(side / kGrid, side / kGrid);
        painters.at(icon)(painter);
        painter.end();
        drawn.addPixmap(QPixmap::fromImage(image));
    }
    return drawn;
}
