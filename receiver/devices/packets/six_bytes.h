#pragma once

#include "common/alarm_record.h"

#include <array>

class ByteReader;

/// One device message as it travels: three bytes of address, a form byte and two bytes of content.
using SixBytes = std::array<quint8, 6>;

SixBytes ReadSixBytes(ByteReader& reader);

/// Fills in what the bytes say and leaves the rest of `record` as it is. Returns the record's `bIsCorrect`.
/// `series` chooses the device-series format over the older one; `groupBits` are the low bits of a Contact ID group.
bool DecodeSixBytes(const SixBytes& bytes, s_decoded_six_bytes& record, bool series, quint8 groupBits);
/// The same for a text of '$' and the six bytes. False, with `record` untouched, for any other.
bool DecodePrefixedSixBytes(const QByteArray& text, s_decoded_six_bytes& record, bool series, quint8 groupBits);
