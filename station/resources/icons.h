#pragma once

#include <QIcon>

enum class Icon {
    Station,
    RedShield,
    About,
    Archive,
    Operator,
    Traffic,
    FloorPlan,
    Search,
    FastFind,
    Clock,
    Gear,
    Report,
    Network,
    Notebook,
    Funnel,
    Feedback,
};

/// The station's icons are drawn, not stored, so they are sharp at every size.
QIcon DrawIcon(Icon icon);
