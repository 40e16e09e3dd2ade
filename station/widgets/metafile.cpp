#include "station/widgets/metafile.h"

#include "common/text/cp1251.h"
#include "common/threads/event_wait.h"

#include <QFileInfo>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>

using namespace std::chrono_literals;

namespace {

constexpr auto kWmfMark = "\xD7\xCD\xC6\x9A";
constexpr auto kEmfMark = " EMF";
constexpr int kEmfMarkOffset = 40;
constexpr int kMarkLength = 4;
constexpr auto kPatience = 20s;
constexpr qint64 kLargestSvg = qint64{64} * 1024 * 1024;

/// In a process of its own, where a damaged drawing cannot bring the station down.
std::optional<QByteArray> Convert(const QString& program, const QStringList& arguments)
{
    const QTemporaryDir folder;
    if (!folder.isValid())
        return std::nullopt;
    QFile svg(folder.filePath("drawing.svg"));
    QProcess converter;
    converter.setStandardOutputFile(QProcess::nullDevice());
    converter.setStandardErrorFile(QProcess::nullDevice());
    converter.start(program, QStringList{"-o", svg.fileName()} + arguments);
    const bool ended = WaitInEventLoop([&] { return converter.state() == QProcess::NotRunning; }, kPatience);
    if (converter.error() == QProcess::FailedToStart)
        qWarning("%s is not installed: a picture cannot be shown", qUtf8Printable(program));
    if (!ended || converter.exitStatus() != QProcess::NormalExit || converter.exitCode() != 0 ||
        svg.size() > kLargestSvg || !svg.open(QIODevice::ReadOnly))
        return std::nullopt;
    return svg.readAll();
}

/// wmf2svg copies a drawing's captions byte for byte: in Windows-1251, and with any '<' or '&' that they hold.
QByteArray WithReadableCaptions(const QByteArray& svg)
{
    static const QRegularExpression caption("(<text [^>]*>)(.*?)(?=</text>\n)",
                                            QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression controlCode("[\\x00-\\x1F]");
    const QString text = FromCp1251(svg);
    QString mended;
    int copied = 0;
    for (auto matches = caption.globalMatch(text); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        mended += text.midRef(copied, match.capturedStart(2) - copied);
        mended += match.captured(2).remove(controlCode).toHtmlEscaped();
        copied = match.capturedEnd(2);
    }
    return mended.append(text.midRef(copied)).toUtf8();
}

} // namespace

std::optional<QByteArray> MetafileAsSvg(const QString& path)
{
    // An absolute path cannot be taken for an option.
    QFile file(QFileInfo(path).absoluteFilePath());
    const QByteArray head = file.open(QIODevice::ReadOnly) ? file.read(kEmfMarkOffset + kMarkLength) : QByteArray();
    if (head.mid(kEmfMarkOffset) == kEmfMark)
        return Convert("emf2svg-conv", {"-i", file.fileName()});
    if (!head.startsWith(kWmfMark))
        return std::nullopt;
    const auto svg = Convert("wmf2svg", {"--inline", file.fileName()});
    return svg ? std::optional(WithReadableCaptions(*svg)) : std::nullopt;
}
