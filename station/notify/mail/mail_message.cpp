#include "station/notify/mail/mail_message.h"

#include "common/bytes/base64.h"

#include <QByteArrayList>
#include <QDateTime>
#include <QRegularExpression>

#include <algorithm>

namespace {

// 39 bytes make a word of 64 characters, which fits a header line of 76 beside the field's name.
constexpr int kEncodedWordBytes = 39;
// RFC 5321 allows 998, and a leading dot may still be doubled.
constexpr int kMaxLineBytes = 997;

/// Cuts UTF-8 into pieces of at most `limit` bytes, never inside a character. An empty text is one piece.
QByteArrayList SplitUtf8(QByteArray text, int limit)
{
    const auto continuesCharacter = [](char byte) { return (quint8(byte) & 0xC0) == 0x80; };
    QByteArrayList pieces;
    while (text.size() > limit) {
        int length = limit;
        while (continuesCharacter(text[length]))
            --length;
        pieces << text.left(length);
        text.remove(0, length);
    }
    return pieces << text;
}

bool IsAscii(const QByteArray& text)
{
    return std::ranges::all_of(text, [](char byte) { return quint8(byte) < 0x80; });
}

/// RFC 2047.
QByteArray EncodedWords(const QByteArray& text)
{
    QByteArrayList words;
    for (const QByteArray& piece : SplitUtf8(text, kEncodedWordBytes))
        words << "=?UTF-8?B?" + Base64EncodeStd(piece) + "?=";
    return words.join("\r\n ");
}

QByteArray SubjectText(const QString& subject)
{
    const QByteArray text = MailFieldText(subject);
    if (text.isEmpty())
        return " ";
    return IsAscii(text) ? text : EncodedWords(text);
}

/// The name is an address, whose "@" may stand in a name only between quotes.
QByteArray DisplayName(QByteArray name)
{
    return IsAscii(name) ? '"' + name.replace('\\', "\\\\").replace('"', "\\\"") + '"' : EncodedWords(name);
}

QByteArray Header(const MailMessage& message, const QDateTime& localTime)
{
    const QByteArray sender = MailFieldText(message.sender);
    const QByteArrayList lines = {
        "Date: " + localTime.toString(Qt::RFC2822Date).toLatin1(),
        "From: " + DisplayName(sender) + " <" + sender + ">",
        "Reply-To: " + sender,
        "X-Priority: 2 (High)",
        "To: <" + MailFieldText(message.recipient) + ">",
        "Subject: " + SubjectText(message.subject),
        "MIME-Version: 1.0",
        "Content-type: text/plain; charset=\"UTF-8\"",
        "Content-Transfer-Encoding: 8bit",
    };
    return lines.join("\r\n") + "\r\n\r\n";
}

QByteArray Body(const QString& text)
{
    static const QRegularExpression lineEnd("\r\n|\r|\n");
    QByteArray body;
    for (const QString& paragraph : text.split(lineEnd)) {
        // A leading dot is doubled, so that no line of the text can end the data.
        for (const QByteArray& line : SplitUtf8(paragraph.toUtf8(), kMaxLineBytes))
            body += (line.startsWith('.') ? "." : "") + line + "\r\n";
    }
    return body;
}

} // namespace

QByteArray MailFieldText(QString value)
{
    return value.remove('\r').remove('\n').toUtf8();
}

QByteArray MailDataBlock(const MailMessage& message, const QDateTime& localTime)
{
    return Header(message, localTime) + Body(message.text);
}
