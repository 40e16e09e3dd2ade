#include "common/wheel_guard.h"

#include <QCoreApplication>
#include <QVariant>

namespace {

int FocusPolicy(const QObject& widget)
{
    return widget.property("focusPolicy").toInt();
}

/// Both programs need this and neither may include the other, so the fields are known by their class names.
bool IsTurnedByWheel(const QObject& object)
{
    // A scroll bar that takes the keyboard is a field too: the exit delay of a schedule is set with one.
    return object.inherits("QComboBox") || object.inherits("QAbstractSpinBox") ||
           (object.inherits("QAbstractSlider") && FocusPolicy(object) != Qt::NoFocus);
}

class WheelGuard : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (event->type() == QEvent::Wheel && IsTurnedByWheel(*watched)) {
            event->ignore();
            return true;
        }
        // Nor does the wheel hand such a field the keyboard.
        if (event->type() == QEvent::Polish && IsTurnedByWheel(*watched) && FocusPolicy(*watched) == Qt::WheelFocus)
            watched->setProperty("focusPolicy", Qt::StrongFocus);
        return false;
    }
};

} // namespace

void KeepWheelOffFields()
{
    QCoreApplication* application = QCoreApplication::instance();
    application->installEventFilter(new WheelGuard(application));
}
