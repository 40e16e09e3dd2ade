#pragma once

#include <QString>

class QWidget;

/// Saves a picture of the window as <name>.png in the folder that $ZORVAN_SCREENSHOTS names, for a person to look at.
/// Without that variable the window is painted all the same, and the picture dropped.
void SaveScreenshot(QWidget& window, const QString& name);
