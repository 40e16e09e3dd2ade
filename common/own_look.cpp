#include "common/own_look.h"

#include <QCoreApplication>
#include <QEvent>
#include <QScopedValueRollback>

namespace {

class LookKeeper : public QObject {
public:
    LookKeeper(std::function<void()> apply, QObject* application) : QObject(application), m_apply(std::move(apply))
    {
        application->installEventFilter(this);
        Apply();
    }

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        const bool isChange =
            event->type() == QEvent::ApplicationPaletteChange || event->type() == QEvent::ApplicationFontChange;
        // The desktop's fonts for single kinds of controls come after this event.
        if (isChange && watched == parent() && !m_applying)
            QMetaObject::invokeMethod(this, &LookKeeper::Apply, Qt::QueuedConnection);
        return false;
    }

    void Apply()
    {
        const QScopedValueRollback applying(m_applying, true);
        m_apply();
    }

    const std::function<void()> m_apply;
    bool m_applying = false;
};

} // namespace

void KeepOwnLook(std::function<void()> apply)
{
    new LookKeeper(std::move(apply), QCoreApplication::instance());
}
