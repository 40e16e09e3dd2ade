#pragma once

#include <QString>

/// STATUS of SMSHTTPSERV, the log of sent notifications. An SMS service may report other numbers; they are stored too.
enum SendStatus : int {
    kSendHandedToModem = -6,
    kSendHandedToMail = -5,
    kSendGivenUp = -4, ///< The service never reported a final status.
    kSendWaiting = -3, ///< Neither the modem, nor the mail server, nor the SMS service has accepted it yet.
    kSendAccepted = 1,
    kSendDelivered = 2,
    kSendNotDelivered = 3,
};

/// As the report of sent notifications shows it.
inline QString m_a_SmsHttp_StatusText(int status)
{
    switch (status) {
    case kSendHandedToModem:
    case kSendHandedToMail:
    case kSendAccepted:
        return "Отправлено";
    case kSendWaiting:
        return "Ожидает отправки";
    case kSendDelivered:
        return "Доставлено абоненту";
    case kSendNotDelivered:
        return "Не доставлено абоненту";
    default:
        return QString::number(status);
    }
}
