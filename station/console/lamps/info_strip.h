#pragma once

#include "common/obj_addr.h"

class LampPictureCache;
class QPainter;
class QRect;
class ReferenceData;
struct s_LampLayout;

/// The top of the lamp panel: the selected object's big lamp, zones and timers, and its name, or that of the object
/// under the pointer. Either address may be null. The caller has filled the background.
void CNewLampDialog_PaintLampInfo(QPainter& painter, const QRect& strip, const s_LampLayout& layout,
                                  LampPictureCache& pictures, const ReferenceData& data, s_ObjAddr selected,
                                  s_ObjAddr pointed);

/// The only part of the strip that changes by itself.
QRect TimerBarsArea(const s_LampLayout& layout);
