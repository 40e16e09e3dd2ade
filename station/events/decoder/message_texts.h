#pragma once

#include "station/events/decoder/decoded_message.h"

#include <QString>

/// The short names of the channels over which a message came; empty where there is none.
struct s_ChannelTexts {
    QString primary = {};
    QString transmit = {};
    bool marked = false; ///< The journal highlights the primary channel.

    bool operator==(const s_ChannelTexts&) const = default;
};

s_ChannelTexts m_a_MessChannelCodes(quint8 primaryChannel, quint8 transmitChannel);

/// The signal level as POWER_LEVEL holds it: a letter for who measured it and a hexadecimal digit.
QString RouteCodeText(const LinkBlock& link);

QString OnlineText(const DecodedMessage& message);
QString GpsText(const GpsRecord& gps);
QString FuelText(const FuelReading& fuel);
QString CpuResetText(const DeviceVersion& device);
QString AcsAccessText(quint16 accessWord);
QString DevTypeName(quint8 type);
