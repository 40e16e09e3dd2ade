#pragma once

#include <QPalette>

/// The light colours of Qt's Fusion style, for what has windows. On a dark desktop the style's own are dark, and nobody
/// could read there what has a colour of its own.
inline QPalette LightPalette()
{
    const QColor grey(239, 239, 239);
    const QColor middle = grey.darker(130);
    const QColor dark = grey.darker(150);
    const QColor shadow = dark.darker(135);

    QPalette palette(Qt::black, grey, grey.lighter(150), dark, middle, Qt::black, Qt::white);
    palette.setColor(QPalette::Midlight, middle.lighter(110));
    palette.setColor(QPalette::Shadow, shadow);
    palette.setColor(QPalette::Highlight, QColor(48, 140, 198));
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::PlaceholderText, QColor(0, 0, 0, 128));

    for (const auto text : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, text, QColor(190, 190, 190));
    palette.setColor(QPalette::Disabled, QPalette::Base, grey);
    palette.setColor(QPalette::Disabled, QPalette::Dark, QColor(209, 209, 209).darker(110));
    palette.setColor(QPalette::Disabled, QPalette::Shadow, shadow.lighter(150));
    palette.setColor(QPalette::Disabled, QPalette::Highlight, QColor(145, 145, 145));
    return palette;
}
