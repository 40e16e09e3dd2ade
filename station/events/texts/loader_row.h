#pragma once

#include "station/events/decoder/decoded_message.h"

#include <QDateTime>
#include <QString>

#include <optional>

class ReferenceData;

/// One line of the Loader, which shows every device message as it arrives.
struct s_LoaderRowTexts {
    s_ObjAddr address;
    bool repeat = false;
    quint8 repeaterLevel = 0; ///< 0 when the message came directly.
    quint8 panelLevel = 0;

    // The cells, from left to right.
    QString arrivalTime;
    QString object;
    QString deviceTime;
    QString message;
    QString user;
    QString zonesOrData;
    QString routeCode;
    QString routeAddress;
    QString primaryChannel;
    QString transmitChannel;
};

/// Nothing for a container packet without a zone list.
std::optional<s_LoaderRowTexts> FormatLoaderRow(const ReferenceData& data, const DecodedMessage& message,
                                                const QDateTime& arrival, bool repeat);
