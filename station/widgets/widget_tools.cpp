#include "station/widgets/widget_tools.h"

#include "platform/time/timer.h"
#include "station/widgets/form_dialog.h"
#include "station/widgets/metafile.h"

#include <QFile>
#include <QGuiApplication>
#include <QImageReader>
#include <QNetworkInterface>
#include <QPainter>
#include <QPlainTextEdit>

namespace {

/// A red sheet over a control; it blinks and then deletes itself.
class Flash : public QWidget {
public:
    Flash(QWidget* control, int count, std::chrono::milliseconds pause)
        : QWidget(control), m_flashesLeft(count), m_pause(pause)
    {
        setObjectName("flash");
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setGeometry(control->rect());
        Blink();
    }

private:
    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), Qt::red); }

    void Blink()
    {
        setVisible(!isVisible());
        if (isVisible())
            m_timer.StartOnce(3 * m_pause + 1ms);
        else if (--m_flashesLeft > 0)
            m_timer.StartOnce(m_pause);
        else
            deleteLater();
    }

    int m_flashesLeft;
    std::chrono::milliseconds m_pause;
    platform::Timer m_timer{[this] { Blink(); }};
};

QString DescribeInterface(const QNetworkInterface& adapter, bool all)
{
    QString text = QString("Адаптер %1:\n").arg(adapter.humanReadableName());
    if (all) {
        const bool running = adapter.flags().testFlag(QNetworkInterface::IsRunning);
        text += QString("   Состояние . . . . : %1\n").arg(running ? "подключен" : "отключен");
        text += QString("   Физический адрес  : %1\n").arg(adapter.hardwareAddress());
    }
    for (const QNetworkAddressEntry& entry : adapter.addressEntries()) {
        text += QString("   IP-адрес  . . . . : %1\n").arg(entry.ip().toString());
        text += QString("   Маска подсети . . : %1\n").arg(entry.netmask().toString());
    }
    return text + '\n';
}

} // namespace

WaitCursor::WaitCursor()
{
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
}

WaitCursor::~WaitCursor()
{
    QGuiApplication::restoreOverrideCursor();
}

void FlashWindowRect(QWidget* control, int count, std::chrono::milliseconds pause)
{
    if (!control || !control->isVisible())
        return;
    if (count > 0)
        new Flash(control, count, pause);
    control->setFocus();
}

std::optional<QImage> LoadPictureFromFile(const QString& path)
{
    if (path.startsWith(R"(\\)"))
        return std::nullopt;
    if (IsMetafile(path))
        return DrawMetafile(path);
    QImageReader reader(path);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true); // Telephones store how they were held.
    const QByteArray format = reader.format();
    // Qt's SVG plug-in opens any file that a picture names, and crashes on a picture that names itself.
    if (format.startsWith("svg"))
        return std::nullopt;
    // An A0 floor plan scanned at 300 dpi fits. A file of a few hundred bytes may claim gigabytes.
    constexpr int kMaxMegabytes = 600;
    QImageReader::setAllocationLimit(kMaxMegabytes);
    const QImage picture = reader.read();
    return picture.isNull() ? std::nullopt : std::optional(picture);
}

void ShowIpConfigConsole(QWidget* owner, bool all)
{
    QString text;
    for (const QNetworkInterface& adapter : QNetworkInterface::allInterfaces()) {
        if (all || !adapter.addressEntries().isEmpty())
            text += DescribeInterface(adapter, all);
    }
    auto* pane = MakeLogPane("interfaces");
    pane->setStyleSheet("QPlainTextEdit { background: black; color: #55ff55 }");
    pane->setPlainText(text);

    auto* window = new FormDialog(owner, "ipConfig", "Сетевые интерфейсы");
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->Add(pane, 1);
    window->resize(640, 420);
    window->show();
}
