#pragma once

#include <QFont>

/// Sets the widget style, the dialog font, the wheel's manners and Russian captions for Qt's own dialogs. Call once,
/// before any window.
void ApplyStationLook();

/// Arial, Times New Roman and Courier New at a height in pixels, or the nearest font this machine has.
QFont SansFont(int pixels, QFont::Weight weight = QFont::Normal);
QFont SerifFont(int pixels, QFont::Weight weight = QFont::Normal);
QFont MonoFont(int pixels, QFont::Weight weight = QFont::Normal);
