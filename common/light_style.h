#pragma once

#include <QProxyStyle>
#include <QStyleOption>
#include <qdrawutil.h>

/// Qt's Fusion style for the light palette. Qt 6.11 frames tick boxes to suit the desktop's colours instead: on a dark
/// desktop white on white, where nobody sees an empty one. KDE ignores QStyleHints::setColorScheme.
class LightStyle : public QProxyStyle {
public:
    LightStyle() : QProxyStyle("Fusion") {}

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        // One that was reached by the keyboard has a frame of its own colour.
        if (element == PE_IndicatorCheckBox && !option->state.testFlags(State_HasFocus | State_KeyboardFocusChange))
            qDrawPlainRect(painter, option->rect, option->palette.window().color().darker(140).lighter(110));
    }
};
