#include "station/widgets/look.h"

#include "common/text/qt_texts.h"
#include "common/wheel_guard.h"

#include <QApplication>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOptionSlider>

namespace {

// The largest dialogs must fit 1366x768 and 1280x1024 whatever font the desktop proposes.
constexpr int kDialogFontPixels = 13;

/// Fusion with flat scroll bars. Its own thumb is paler than the groove, and easily taken for the empty part.
class StationStyle : public QProxyStyle {
public:
    StationStyle() : QProxyStyle("Fusion") {}

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override
    {
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (control != CC_ScrollBar || !bar)
            return QProxyStyle::drawComplexControl(control, option, painter, widget);

        painter->fillRect(bar->rect, bar->palette.button());
        if (bar->minimum == bar->maximum)
            return;
        const bool horizontal = bar->orientation == Qt::Horizontal;
        DrawArrow(horizontal ? PE_IndicatorArrowLeft : PE_IndicatorArrowUp, SC_ScrollBarSubLine, *bar, painter, widget);
        DrawArrow(horizontal ? PE_IndicatorArrowRight : PE_IndicatorArrowDown, SC_ScrollBarAddLine, *bar, painter,
                  widget);
        DrawThumb(*bar, painter, widget);
    }

private:
    void DrawArrow(PrimitiveElement arrow, SubControl button, const QStyleOptionSlider& bar, QPainter* painter,
                   const QWidget* widget) const
    {
        QStyleOption option = bar;
        option.rect = subControlRect(CC_ScrollBar, &bar, button, widget);
        drawPrimitive(arrow, &option, painter, widget);
    }

    void DrawThumb(const QStyleOptionSlider& bar, QPainter* painter, const QWidget* widget) const
    {
        constexpr int kInset = 3;
        const QRect thumb = subControlRect(CC_ScrollBar, &bar, SC_ScrollBarSlider, widget);
        const bool touched = bar.activeSubControls.testFlag(SC_ScrollBarSlider);
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(Qt::NoPen);
        painter->setBrush(touched ? bar.palette.shadow() : bar.palette.dark());
        painter->drawRoundedRect(thumb.adjusted(kInset, kInset, -kInset, -kInset), kInset, kInset);
        painter->restore();
    }
};

QFont PixelFont(const QString& family, QFont::StyleHint fallback, int pixels, QFont::Weight weight)
{
    QFont font(family);
    font.setStyleHint(fallback);
    font.setPixelSize(pixels);
    font.setWeight(weight);
    return font;
}

} // namespace

void ApplyStationLook()
{
    QApplication::setStyle(new StationStyle);
    QApplication::setFont(SansFont(kDialogFontPixels));
    UseRussianQtTexts();
    KeepWheelOffFields();
}

QFont SansFont(int pixels, QFont::Weight weight)
{
    return PixelFont("Arial", QFont::SansSerif, pixels, weight);
}

QFont SerifFont(int pixels, QFont::Weight weight)
{
    return PixelFont("Times New Roman", QFont::Serif, pixels, weight);
}

QFont MonoFont(int pixels, QFont::Weight weight)
{
    return PixelFont("Courier New", QFont::TypeWriter, pixels, weight);
}
