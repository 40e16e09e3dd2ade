#include "station/editors/tools/while_visible.h"

#include <QEvent>
#include <QWidget>

WhileVisible::WhileVisible(QWidget& window, std::chrono::milliseconds period, std::function<void()> refresh)
    : m_period(period), m_refresh(std::move(refresh))
{
    window.installEventFilter(this);
}

bool WhileVisible::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Show) {
        m_timer.Start(m_period);
        m_refresh();
    } else if (event->type() == QEvent::Hide) {
        m_timer.Stop();
    }
    return false;
}
