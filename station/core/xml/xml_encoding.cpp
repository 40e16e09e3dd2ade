#include "station/core/xml/xml_encoding.h"

#include "common/bytes/byte_io.h"
#include "common/text/cp1251.h"
#include "station/core/text/text_encoding.h"
#include "station/core/xml/code_pages.h"
#include "station/core/xml/xml_events.h"
#include "station/core/xml/xml_scanner.h"

#include <QRegularExpression>

namespace {

using Kind = s_XmlNode::Kind;

constexpr int kDeclarationReach = 1024;
constexpr auto kUtf8 = "UTF-8";

bool IsNamed(const s_XmlNode& node, const char* name)
{
    return node.name.compare(name, Qt::CaseInsensitive) == 0;
}

QString Attribute(const QString& text, const s_XmlNode& node, const char* name)
{
    return XmlFindAttribute(text, node.start, name, Qt::CaseInsensitive).value_or(QString());
}

QString CharsetOf(const QString& contentType)
{
    static const QRegularExpression kCharset(R"(charset\s*=\s*([^\s!"'/;<=>?\\]+))",
                                             QRegularExpression::CaseInsensitiveOption);
    return kCharset.match(contentType).captured(1);
}

bool IsValidUtf8(const QByteArray& bytes)
{
    return QString::fromUtf8(bytes).toUtf8() == bytes;
}

void NoteNulls(int count, XmlEvents& events)
{
    if (count > 0)
        events.Add("nulls_removed", {{"count", count}});
}

QString LimitToCp1251(const QString& text, XmlEvents& events)
{
    const QString limited = FromCp1251(ToCp1251(text));
    events.Add("converted_to", {{"encoding", ""}, {"length", limited.size()}});
    if (limited != text)
        events.Add("conversion_loss");
    return limited;
}

QString DecodeUtf16(const QByteArray& bytes, bool bigEndian, XmlEvents& events)
{
    const int units = bytes.size() / 2;
    events.Add("read", {{"encoding", bigEndian ? "UTF-16BE" : "UTF-16LE"}, {"length", units}});
    QString text;
    for (ByteReader reader(bytes); reader.Remaining() >= 2;) {
        if (const quint16 unit = bigEndian ? reader.U16Be() : reader.U16(); unit != 0)
            text += QChar(unit);
    }
    NoteNulls(units - text.size(), events);
    if (bigEndian)
        events.Add("endian_swap");
    return LimitToCp1251(text, events);
}

/// An empty `encoding` is UTF-8 when the bytes can be read so, and Windows-1251 otherwise.
QString DecodeBytes(const QByteArray& bytes, const QString& encoding, XmlEvents& events)
{
    QByteArray content = bytes;
    content.replace('\0', QByteArray());
    const bool detect = encoding.isEmpty() && !bytes.isEmpty();
    const QString name = detect && IsValidUtf8(content) ? kUtf8 : encoding;
    events.Add("read", {{"encoding", name}, {"length", bytes.size()}});
    NoteNulls(bytes.size() - content.size(), events);

    const QByteArray page = EncodingOfCodePage(XmlEncodingCodePage(name));
    const QString text = page.isEmpty() ? FromCp1251(content) : LimitToCp1251(DecodeText(content, page), events);
    if (detect)
        events.Add("utf8_detection");
    return text;
}

/// Half a surrogate pair, and what a codec could not read, become '?'.
QString WithoutBrokenCharacters(const QString& text)
{
    std::u32string codePoints = text.toStdU32String();
    std::ranges::replace(codePoints, char32_t{QChar::ReplacementCharacter}, U'?');
    return QString::fromStdU32String(codePoints);
}

QString Decoded(const QByteArray& bytes, const QByteArray& encoding)
{
    return encoding.isEmpty() ? FromCp1251(bytes) : DecodeText(bytes, encoding);
}

} // namespace

QString XmlDeclaredEncoding(const QString& text)
{
    XmlEvents ignored;
    bool inHtml = false;
    for (int at = 0; at < text.size();) {
        const s_XmlNode node = XmlReadNode(text, at, ignored);
        at = node.end;
        if (node.kind == Kind::Instruction && node.start == 0 && IsNamed(node, "xml"))
            return Attribute(text, node, "encoding");
        if (node.kind == Kind::Error || (node.kind == Kind::EndTag && IsNamed(node, "head")))
            break;
        if (node.kind != Kind::StartTag)
            continue;
        if (!inHtml && !IsNamed(node, "html"))
            break;
        inHtml = true;
        if (IsNamed(node, "meta") &&
            Attribute(text, node, "http-equiv").compare("Content-Type", Qt::CaseInsensitive) == 0)
            return CharsetOf(Attribute(text, node, "content"));
    }
    return {};
}

QString XmlDecodeFile(const QByteArray& bytes, XmlEvents& events)
{
    const bool bigEndian = bytes.startsWith("\xFE\xFF");
    if (bigEndian || bytes.startsWith("\xFF\xFE")) {
        events.Add("bom");
        return DecodeUtf16(bytes.mid(2), bigEndian, events);
    }
    if (bytes.startsWith("\xEF\xBB\xBF")) {
        events.Add("bom");
        return DecodeBytes(bytes.mid(3), kUtf8, events);
    }
    const QString declared = XmlDeclaredEncoding(FromCp1251(bytes.left(kDeclarationReach)));
    return DecodeBytes(bytes, declared.isEmpty() && bytes.startsWith('<') ? kUtf8 : declared, events);
}

XmlTextConversion XmlTextConversion::Convert(const QByteArray& source, const QString& sourceName,
                                             const QString& targetName)
{
    const QByteArray target = EncodingOfCodePage(XmlEncodingCodePage(targetName));
    const QString text = Decoded(source, EncodingOfCodePage(XmlEncodingCodePage(sourceName)));
    const QString sound = WithoutBrokenCharacters(text);
    const QByteArray bytes = target.isEmpty() ? ToCp1251(sound) : EncodeText(sound, target);
    return {bytes, Decoded(bytes, target) != text};
}
