#pragma once

class QWidget;

inline constexpr auto kMakerName = "НПО Velmora";

/// Does not block; the box deletes itself when it is closed.
void ShowAboutBox(QWidget& parent);
