#pragma once

#include "common/alarm_record.h"

#include <QString>

/// What happened, for the message table.
QString DescribeMessage(const s_decoded_six_bytes& record);

/// "Eth", "GSM", "WiF", "PKP", "Rad" or "???".
QString ChannelText(const AlarmChannel& channel);

/// The channel with its signal level and the repeaters on the way: "GSM2,L7", "Eth / П3 / Р5,N2".
QString ChannelSignalText(const AlarmChannel& channel);

QString DeviceTypeName(quint8 type);
