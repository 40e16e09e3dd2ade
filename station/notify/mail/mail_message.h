#pragma once

#include <QString>

#include <vector>

class QDateTime;

struct MailRecipient {
    QString address;
    QString name = {};
};

enum class MailPriority { High = 2, Normal = 3, Low = 4 };

/// A mail of plain text. A name or an address for replies that is empty is left out of the header.
struct MailMessage {
    QString sender;
    std::vector<MailRecipient> recipients;
    QString subject;
    QString text;
    QString senderName = {};
    QString replyTo = {};
    QString mailerName = {};
    MailPriority priority = MailPriority::Normal;
    QString characterSet = "US-ASCII"; ///< Of the text. UTF-8 takes the place of one that cannot carry it.
};

/// A value as it may stand in a command or a header line: UTF-8 without line breaks.
QByteArray MailFieldText(QString value);

/// The header and the body as they follow DATA, up to but without the closing ".".
QByteArray MailDataBlock(const MailMessage& message, const QDateTime& localTime);
