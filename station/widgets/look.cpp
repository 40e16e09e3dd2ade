#include "station/widgets/look.h"

#include "common/light_palette.h"
#include "common/light_style.h"
#include "common/own_look.h"
#include "common/text/qt_texts.h"
#include "common/wheel_guard.h"
#include "platform/window_manager.h"

#include <QApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QStyleOptionSlider>
#include <QWindow>

#include <algorithm>

namespace {

// The largest dialogs must fit 1366x768 and 1280x1024 whatever font the desktop proposes.
constexpr int kDialogFontPixels = 13;

/// Fusion with flat scroll bars. Its own thumb is paler than the groove, and easily taken for the empty part.
class StationStyle : public LightStyle {
public:
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override
    {
        const auto* caption = qstyleoption_cast<const QStyleOptionHeader*>(option);
        const auto* columns = qobject_cast<const QHeaderView*>(widget);
        if (element != CE_HeaderLabel || !caption || !columns)
            return QProxyStyle::drawControl(element, option, painter, widget);

        // Qt 6.4 cuts off what does not fit, whatever the columns' mode.
        QStyleOptionHeader fitting = *caption;
        fitting.text = caption->fontMetrics.elidedText(caption->text, columns->textElideMode(), caption->rect.width());
        QProxyStyle::drawControl(element, &fitting, painter, widget);
    }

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

/// Openbox lets any window but a toolbar be minimised, whatever it asks for, and minimises its owner with it: putting
/// the lamp panel away would take the journal off the screen. Only for Openbox, as others show a toolbar without a
/// title bar. A modal dialog is left as it is, because nothing else can minimise the station while it is open.
class OwnedWindowsAsToolbars : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        auto* window = event->type() == QEvent::Show ? qobject_cast<QWidget*>(watched) : nullptr;
        if (window && window->parentWidget() &&
            (window->windowType() == Qt::Dialog || window->windowType() == Qt::Tool)) {
            // Qt 6.4 makes the X window of a closed dialog anew, and forgets this type.
            window->windowHandle()->create();
            window->setAttribute(Qt::WA_X11NetWmWindowTypeToolBar, false);
            window->setAttribute(Qt::WA_X11NetWmWindowTypeToolBar, !window->isModal());
        }
        return false;
    }
};

/// MATE's window manager moves a window that is hidden by the size of its frame. Unless Qt hears of it, it shows the
/// window where it was.
class HiddenWindowsInPlace : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (event->type() != QEvent::Move || !watched->isWindowType() || static_cast<QWindow*>(watched)->isVisible())
            return false;
        // One that was given no place is not put back, and would climb each time if Qt did not hear of the move.
        return std::ranges::any_of(QApplication::topLevelWidgets(), [watched](const QWidget* widget) {
            return widget->windowHandle() == watched && widget->testAttribute(Qt::WA_Moved);
        });
    }
};

/// Qt also sees a double click where the first press has closed or opened a window. The second would then hit what lies
/// there by now: a lamp, for one, which hides all other objects from the journal.
class DoubleClicksInOneWindow : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        const bool isDouble = event->type() == QEvent::MouseButtonDblClick;
        if (!watched->isWindowType() || (!isDouble && event->type() != QEvent::MouseButtonPress))
            return false;
        const auto& press = *static_cast<const QMouseEvent*>(event);
        // Not `watched`: an open menu also gets the presses beside it.
        const QWindow* hit = QGuiApplication::topLevelAt(press.globalPosition().toPoint());
        if (isDouble)
            return hit != m_hit;
        // Qt sends another press ahead of each double click.
        if (!press.flags())
            m_hit = hit;
        return false;
    }

    const QWindow* m_hit = nullptr;
};

} // namespace

void ApplyStationLook()
{
    KeepOwnLook([] {
        // A dark desktop's palette would meet the fixed colours of lamps and rows.
        QApplication::setPalette(LightPalette());
        QApplication::setFont(SansFont(kDialogFontPixels));
        // Last: what has a style sheet takes over the colours and font of this moment. Set anew without need, it would
        // cut off the drop-down lists that were open before.
        if (!dynamic_cast<StationStyle*>(QApplication::style())) {
            QApplication::setStyle(new StationStyle);
            // With a new style Qt brings back the desktop's fonts for menus, buttons and headers.
            QApplication::setFont(SansFont(kDialogFontPixels));
        }
    });
    UseRussianQtTexts();
    KeepWheelOffFields();
    qApp->installEventFilter(new HiddenWindowsInPlace(qApp));
    qApp->installEventFilter(new DoubleClicksInOneWindow(qApp));
    if (QGuiApplication::platformName() == "xcb" && platform::WindowManagerName() == "Openbox")
        qApp->installEventFilter(new OwnedWindowsAsToolbars(qApp));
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
