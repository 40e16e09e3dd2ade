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

// Qt takes memory for whatever size the header claims: gigabytes for a file of a few hundred bytes.
bool ClaimsTooMuch(const QSize& size)
{
    constexpr qint64 kMaxPixels = 150'000'000; // An A0 floor plan scanned at 300 dpi fits.
    // A bitmap that begins with its top row has a negative height.
    return qAbs(qint64{size.width()} * size.height()) > kMaxPixels;
}

/// An icon names a size of its own, but may hold a whole PNG of any other.
bool HoldsTooLargePng(const QString& path)
{
    constexpr auto kPngMark = "\x89PNG\r\n\x1A\n";
    constexpr int kSizeOffset = 16;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return true;
    const QByteArray bytes = file.readAll();
    for (int png = bytes.indexOf(kPngMark); png >= 0; png = bytes.indexOf(kPngMark, png + 1)) {
        QDataStream header(bytes.mid(png + kSizeOffset, 8));
        qint32 width = 0, height = 0;
        header >> width >> height;
        if (ClaimsTooMuch({width, height}))
            return true;
    }
    return false;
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
    QImageReader::setAllocationLimit(0); // Qt's own refuses a large floor plan.
    if (IsMetafile(path))
        return DrawMetafile(path);
    QImageReader reader(path);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true); // Telephones store how they were held.
    const QByteArray format = reader.format();
    // Qt's SVG plug-in opens any file that a picture names, and crashes on a picture that names itself.
    if (format.startsWith("svg"))
        return std::nullopt;
    if (ClaimsTooMuch(reader.size()) || (format == "ico" && HoldsTooLargePng(path)))
        return std::nullopt;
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
