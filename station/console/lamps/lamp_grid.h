#pragma once

// The slots of the lamp panel. A position counts them line by line.

#include "platform/result.h"
#include "station/core/records/lamp_layout.h"

/// Nothing for a position below the last line.
std::optional<QPoint> CNewLampDialog_SlotOrigin(const s_LampLayout& layout, quint16 position);
std::optional<quint16> CNewLampDialog_SlotAtPoint(const s_LampLayout& layout, QPoint point);
int CNewLampDialog_WindowWidthFor(const s_LampLayout& layout, int lampsInLine);

/// From the layout file, or else from where older versions kept it. What is missing or unreadable has its default.
s_LampLayout LoadLampLayout();
Status SaveLampLayout(const s_LampLayout& layout);
