#pragma once

// Fields that several packet formats have in common.

#include "common/alarm_record.h"

class ByteReader;

/// `CanPRI` of a message that came straight from its device.
constexpr quint8 kDirectChannel = 254;

/// The byte that follows a message's series byte holds two interleaved four-bit numbers.
constexpr quint8 GroupBits(quint8 bitsByte)
{
    return (bitsByte & 0x03) | ((bitsByte >> 2) & 0x0C);
}

constexpr quint8 RandomBits(quint8 bitsByte)
{
    return GroupBits(bitsByte >> 2);
}

/// Reads bytes 4..21 of a '&' or '(' packet into `record`: channel, signal level, device id, district and group.
void ReadSender(ByteReader& reader, s_decoded_six_bytes& record);

/// Reads the six message bytes, the series byte and the bits byte of a '&' or '(' entry into `record`.
/// False, with the record unchanged, when they are no message.
bool ReadCountedMessage(ByteReader& reader, s_decoded_six_bytes& record);
