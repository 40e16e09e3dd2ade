#pragma once

#include "station/events/decoder/decoded_message.h"

// What the decoders of the different packet kinds share.

// A container is its kind, its subtype, the size of its payload, the payload and a checksum.
constexpr quint8 kContainerOfZones = 1;
constexpr quint8 kContainerOfPacket = 6;
constexpr int kContainerPayloadStart = 3;
constexpr int kContainerOverhead = 5;

/// The bytes of a packet by position. One beyond the end reads as 0.
class PacketBytes {
public:
    explicit PacketBytes(QByteArray bytes) : m_bytes(std::move(bytes)) {}

    int Size() const { return m_bytes.size(); }
    quint8 operator[](int position) const { return position < Size() ? m_bytes.at(position) : 0; }
    bool Bit(int position, int bit) const { return ((*this)[position] >> bit & 1) != 0; }
    /// The word whose bytes stand at these two positions.
    quint16 Word(int high, int low) const { return static_cast<quint16>((*this)[high] << 8 | (*this)[low]); }
    QByteArray Mid(int position, int count) const { return m_bytes.mid(position, count); }

private:
    QByteArray m_bytes;
};

void SetEvent(DecodedMessage& message, quint16 code);
void SetUser(DecodedMessage& message, quint8 user);
void SetZoneNumber(DecodedMessage& message, quint8 zone);
/// Sixteen bits that are a value, or for Contact ID two numbers.
void SetDataWord(DecodedMessage& message, quint16 word);
void SetZoneMask(DecodedMessage& message, quint16 mask);
void SetContactId(DecodedMessage& message, quint16 code, bool restoral, quint16 word);

// The records that bus messages and timed packets have in common. `type` is their first byte.

/// Access, arming or disarming by a user, with the zones concerned.
void DecodeArmingRecord(DecodedMessage& message, quint8 type, quint16 mask);
/// A test, a protection periodic or an alarm mask.
void DecodePeriodicRecord(DecodedMessage& message, quint8 type, quint16 mask);
/// A code whose top bit tells that a zone follows.
void DecodeCodeRecord(DecodedMessage& message, quint8 code, quint8 zone);
/// The same, by the user whom `type` names.
void DecodeUserRecord(DecodedMessage& message, quint8 type, quint8 code, quint8 zone);

/// The six bytes of a bus message, in the layout that `message.routed` chooses. What does not decode becomes code 99.
/// `linkSource` is the low half of a Contact ID message's group.
void DecodeBusMessage(DecodedMessage& message, const PacketBytes& bus, quint8 linkSource);
