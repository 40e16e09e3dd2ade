#include "station/widgets/dialogs/clock_window.h"

#include "station/widgets/look.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr int kSmallestFont = 20;
constexpr int kLargestFont = 50;
constexpr double kPixelsPerPoint = 1.33;
constexpr int kSheetFontPixels = 15;
constexpr int kMargin = 4;
constexpr QSize kSheetSize(410, 200);
constexpr QColor kClockColor(0, 128, 0);

} // namespace

QString StatusSheetText(const StationSwitches& s)
{
    QString text = QString::asprintf("оп=%04x   \r\nбз=%d   sv=%d\r\nпоток=%d   N=%d   U=%d   A=%d\r\n"
                                     "net=%s   WS=%d   AutoSave=%d\r\nASValue=%u  ASRemdr=%u LogSize=%u\r\n"
                                     "SoftRestart=%d\r\n",
                                     s.operatorId, s.databaseOpen, s.serviceView, s.messageFlow, !s.holdsN, !s.holdsU,
                                     !s.holdsA, s.isServer ? "server" : "client", s.workstation, s.logAutoSave,
                                     s.logAutoSaveValue, s.logRemainder, s.logRowLimit, s.softRestart);
    for (const qint32 entry : s.commandRing)
        text += entry != 0 ? QString::number(entry) + ' ' : QString(". ");
    text += "\r\nF: ";
    for (int bit = 15; bit >= 0; --bit)
        text += (s.commandRingFlags >> bit & 1) ? QString::number(bit, 16) : QString("_");
    return text + "\r\n";
}

CClockDialog::CClockDialog(QWidget* parent, std::function<StationSwitches()> readSwitches)
    : QDialog(parent), m_readSwitches(std::move(readSwitches))
{
    setObjectName("clock");
    setWindowTitle("Часы");
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    resize(ClockSize());
}

void CClockDialog::UpdateClock(const QString& time)
{
    m_time = time.trimmed();
    m_text = m_expanded ? StatusSheetText(m_readSwitches()) : m_time;
    if (!m_expanded)
        resize(size().expandedTo(ClockSize()));
    update();
}

QFont CClockDialog::ClockFont() const
{
    return MonoFont(int(m_fontSize * kPixelsPerPoint), QFont::Black);
}

QSize CClockDialog::ClockSize() const
{
    const QString text = m_time.isEmpty() ? QString("00:00:00") : m_time;
    return QFontMetrics(ClockFont()).size(Qt::TextSingleLine, text) + QSize(kMargin, kMargin);
}

void CClockDialog::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setFont(m_expanded ? SerifFont(kSheetFontPixels) : ClockFont());
    painter.setPen(m_expanded ? QColor(Qt::black) : kClockColor);
    if (m_expanded)
        painter.drawText(rect().adjusted(kMargin, 0, 0, 0), Qt::TextWordWrap, QString(m_text).remove('\r'));
    else
        painter.drawText(rect(), Qt::AlignCenter, m_text);
}

void CClockDialog::mouseDoubleClickEvent(QMouseEvent* event)
{
    const bool chord = event->button() == Qt::MiddleButton && event->buttons().testFlag(Qt::LeftButton) &&
                       event->buttons().testFlag(Qt::RightButton) && event->modifiers().testFlag(Qt::ControlModifier);
    if (!chord)
        return;
    m_expanded = !m_expanded;
    if (m_expanded)
        m_compactSize = size();
    resize(m_expanded ? kSheetSize : m_compactSize);
    UpdateClock(m_time);
}

void CClockDialog::wheelEvent(QWheelEvent* event)
{
    if (event->angleDelta().y() == 0)
        return;
    m_fontSize = std::clamp(m_fontSize + (event->angleDelta().y() > 0 ? 1 : -1), kSmallestFont, kLargestFont);
    if (!m_expanded)
        resize(ClockSize());
    update();
}
