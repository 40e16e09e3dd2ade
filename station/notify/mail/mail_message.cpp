#include "station/notify/mail/mail_message.h"

#include "common/bytes/base64.h"
#include "station/core/text/text_encoding.h"

#include <QByteArrayList>
#include <QDateTime>
#include <QRegularExpression>
#include <QUrl>
#include <QUuid>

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

QByteArray HeaderText(const QString& value)
{
    const QByteArray text = MailFieldText(value);
    if (text.isEmpty())
        return " ";
    return IsAscii(text) ? text : EncodedWords(text);
}

/// A name is often an address, whose "@" may stand in it only between quotes.
QByteArray DisplayName(const QString& value)
{
    QByteArray name = MailFieldText(value);
    if (name.isEmpty())
        return {};
    return IsAscii(name) ? '"' + name.replace('\\', "\\\\").replace('"', "\\\"") + '"' : EncodedWords(name);
}

QByteArray RecipientsText(const std::vector<MailRecipient>& recipients)
{
    QByteArrayList mailboxes;
    for (const MailRecipient& recipient : recipients) {
        const QByteArray name = DisplayName(recipient.name);
        // An encoded word must not touch what follows it.
        mailboxes << name + (name.endsWith('=') ? " <" : "<") + MailFieldText(recipient.address) + '>';
    }
    const QByteArray line = mailboxes.join(',');
    return ("To: " + line).size() <= kMaxLineBytes ? line : mailboxes.join(",\r\n ");
}

QByteArray PriorityText(MailPriority priority)
{
    if (priority == MailPriority::High)
        return "2 (High)";
    return priority == MailPriority::Low ? "4 (Low)" : "3 (Normal)";
}

QByteArray EncodingOf(const MailMessage& message)
{
    const QByteArray encoding = EncodingName(message.characterSet.toUtf8());
    // The server must still recognise the ends of the lines and of the data.
    if (!encoding.isEmpty() && EncodeText(".\r\n", encoding) == ".\r\n" &&
        DecodeText(EncodeText(message.text, encoding), encoding) == message.text)
        return encoding;
    return "UTF-8";
}

QByteArray Header(const MailMessage& message, const QByteArray& characterSet, const QDateTime& localTime)
{
    QByteArrayList lines;
    lines << "Date: " + localTime.toString(Qt::RFC2822Date).toLatin1();
    // Large mailboxes refuse a mail without one, and not every server adds it.
    const QByteArray domain = QUrl::toAce(message.sender.section('@', 1));
    lines << "Message-ID: <" + QUuid::createUuid().toByteArray(QUuid::WithoutBraces) + '@' +
                 (domain.isEmpty() ? "localhost" : domain) + '>';
    lines << "From: " + DisplayName(message.senderName) + " <" + MailFieldText(message.sender) + ">";
    if (!message.mailerName.isEmpty())
        lines << "X-Mailer: " + HeaderText(message.mailerName);
    if (!message.replyTo.isEmpty())
        lines << "Reply-To: " + MailFieldText(message.replyTo);
    lines << "X-Priority: " + PriorityText(message.priority);
    lines << "To: " + RecipientsText(message.recipients);
    lines << "Subject: " + HeaderText(message.subject);
    lines << "MIME-Version: 1.0";
    lines << "Content-type: text/plain; charset=\"" + characterSet + '"';
    lines << "Content-Transfer-Encoding: 8bit";
    return lines.join("\r\n") + "\r\n\r\n";
}

QByteArray Body(const QString& text, const QByteArray& encoding)
{
    static const QRegularExpression lineEnd("\r\n|\r|\n");
    QByteArray body;
    for (const QString& paragraph : text.split(lineEnd)) {
        for (const QByteArray& piece : SplitUtf8(paragraph.toUtf8(), kMaxLineBytes)) {
            const QByteArray line = EncodeText(QString::fromUtf8(piece), encoding);
            // A leading dot is doubled, so that no line of the text can end the data.
            body += (line.startsWith('.') ? "." : "") + line + "\r\n";
        }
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
    // The header takes the usual name, as Qt finds an encoding whatever punctuation stands among the letters.
    const QByteArray encoding = EncodingOf(message);
    return Header(message, encoding, localTime) + Body(message.text, encoding);
}
