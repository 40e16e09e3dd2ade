#include "station/console/view/view_tool.h"

#include <QWidget>

void BringToFront(QWidget& window)
{
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    window.activateWindow();
}

void ToggleWindow(QWidget& window)
{
    if (window.isVisible())
        window.close();
    else
        BringToFront(window);
}
