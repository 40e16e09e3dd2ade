#pragma once

#include <QString>

class QDateTime;

/// A notification as a mail: plain text of high priority for one recipient.
struct MailMessage {
    QString sender; ///< Also the sender's name and the address for replies.
    QString recipient;
    QString subject;
    QString text;
};

/// A value as it may stand in a command or a header line: UTF-8 without line breaks.
QByteArray MailFieldText(QString value);

/// The header and the body as they follow DATA, up to but without the closing ".".
QByteArray MailDataBlock(const MailMessage& message, const QDateTime& localTime);
