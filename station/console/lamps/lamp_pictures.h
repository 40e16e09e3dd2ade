#pragma once

#include "station/objects/lamps/lamp_code.h"

#include <QHash>
#include <QPixmap>

struct s_LampLayout;

/// The lamp of a code, `side` pixels square. A code that stands for no lamp is magenta.
QImage CNewLampDialog_DrawLampBitmap(LampCode code, int side);

/// Draws each lamp once.
class LampPictureCache {
public:
    QPixmap CNewLampDialog_LoadLampBitmaps(LampCode code, const s_LampLayout& layout);
    /// Call it when the layout has changed.
    void CNewLampDialog_FreeLampBitmaps() { m_pictures.clear(); }

private:
    QHash<LampCode, QPixmap> m_pictures;
};
