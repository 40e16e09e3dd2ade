// A floor plan may have come from another workstation. So it is turned into SVG and drawn by other programs, where a
// damaged or hostile one cannot stop the station or bring it down.

#include "station/widgets/metafile.h"

#include "common/text/cp1251.h"
#include "common/threads/event_wait.h"
#include "platform/limited_process.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryDir>

using namespace std::chrono_literals;

namespace {

constexpr auto kWmfMark = "\xD7\xCD\xC6\x9A";
constexpr auto kEmfMark = " EMF";
constexpr int kEmfMarkOffset = 40;
constexpr int kMarkLength = 4;
constexpr qint64 kMegabyte = 1 << 20;
constexpr platform::ProcessLimits kLimits{.time = 20s, .memory = 1024 * kMegabyte, .fileSize = 64 * kMegabyte};
constexpr QSizeF kLargestPicture(4096, 4096);

QByteArray HeadOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.read(kEmfMarkOffset + kMarkLength) : QByteArray();
}

bool IsEmf(const QByteArray& head)
{
    return head.mid(kEmfMarkOffset) == kEmfMark;
}

/// What the program writes to the file that its option -o names; empty when it fails.
QByteArray Convert(const QString& program, const QStringList& arguments, const QByteArray& input = {})
{
    const QTemporaryDir folder;
    if (!folder.isValid())
        return {};
    QFile output(folder.filePath("output"));
    platform::LimitedProcess converter(kLimits);
    converter.setStandardOutputFile(QProcess::nullDevice());
    converter.setStandardErrorFile(QProcess::nullDevice());
    converter.start(program, QStringList{"-o", output.fileName()} + arguments);
    converter.write(input);
    converter.closeWriteChannel();
    const bool ended = WaitInEventLoop([&] { return converter.state() == QProcess::NotRunning; }, kLimits.time);
    if (converter.error() == QProcess::FailedToStart)
        qWarning("%s is not installed: a picture cannot be shown", qUtf8Printable(program));
    if (!ended || converter.exitStatus() != QProcess::NormalExit || converter.exitCode() != 0 ||
        !output.open(QIODevice::ReadOnly))
        return {};
    return output.readAll();
}

/// wmf2svg copies a drawing's captions byte for byte: in Windows-1251, and with any '<' or '&' that they hold.
QString WithReadableCaptions(const QByteArray& svg)
{
    static const QRegularExpression caption("(<text [^>]*>)(.*?)(?=</text>\n)",
                                            QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression controlCode("[\\x00-\\x1F]");
    const QString text = FromCp1251(svg);
    QString mended;
    int copied = 0;
    for (auto matches = caption.globalMatch(text); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        mended += QStringView(text).mid(copied, match.capturedStart(2) - copied);
        mended += match.captured(2).remove(controlCode).toHtmlEscaped();
        copied = match.capturedEnd(2);
    }
    return mended.append(QStringView(text).mid(copied));
}

QByteArray WmfAsSvg(const QString& path)
{
    // wmf2svg places a bitmap twice over, by its corner and by a matrix, and does not declare the prefix of its data.
    static const QRegularExpression bitmapMatrix(R"(transform="[^"]*"(?=\s*xlink:href))");
    // Left to itself it would shrink the drawing to 768x512, where the captions of a large plan cannot be read.
    const QStringList options{"--inline", QString("--maxwidth=%1").arg(kLargestPicture.width()),
                              QString("--maxheight=%1").arg(kLargestPicture.height())};
    return WithReadableCaptions(Convert("wmf2svg", options + QStringList{path}))
        .replace(bitmapMatrix, R"(preserveAspectRatio="none" xmlns:xlink="http://www.w3.org/1999/xlink")")
        .toUtf8();
}

/// Empty for a text that gives no size.
QSize PictureSize(const QByteArray& svg)
{
    constexpr int kHeadLength = 1000;
    static const QRegularExpression root(R"re(<svg [^>]*?width="([\d.]+)" height="([\d.]+)")re");
    const QRegularExpressionMatch match = root.match(QString::fromLatin1(svg.left(kHeadLength)));
    const QSizeF size(match.captured(1).toFloat(), match.captured(2).toFloat());
    if (size.isEmpty() || !qIsFinite(size.width() + size.height()))
        return {};
    return size.scaled(size.boundedTo(kLargestPicture), Qt::KeepAspectRatio).toSize();
}

} // namespace

bool IsMetafile(const QString& path)
{
    const QByteArray head = HeadOf(path);
    return IsEmf(head) || head.startsWith(kWmfMark);
}

std::optional<QImage> DrawMetafile(const QString& path)
{
    // An absolute path cannot be taken for an option.
    const QString file = QFileInfo(path).absoluteFilePath();
    const QByteArray svg = IsEmf(HeadOf(file)) ? Convert("emf2svg-conv", {"-i", file}) : WmfAsSvg(file);
    const QSize size = PictureSize(svg);
    if (size.isEmpty())
        return std::nullopt;
    // Given its text on the standard input, rsvg-convert opens no file or address that the text names.
    const QStringList options{"-b", "white", "-w", QString::number(size.width()), "-h", QString::number(size.height())};
    const QImage picture = QImage::fromData(Convert("rsvg-convert", options, svg), "PNG");
    return picture.isNull() ? std::nullopt : std::optional(picture);
}
