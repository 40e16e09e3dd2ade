#pragma once

#include "station/events/decoder/decoded_message.h"

#include <QByteArray>

/// The first byte of a control panel's packet.
enum PanelPacketKind : quint8 {
    kPacketRadio = 6,
    kPacketRadioShort = 7, ///< Lacks the channel byte.
    kPacketTimed = 9,
    kPacketContainer = 10,
    kPacketBus = 18,
    kPacketBusWithSender = 21,
    kPacketBusWithGroup = 24,
    kPacketLetterD = 68,
    kPacketLetterE = 69,
    kPacketLetterF = 70,
};

enum class PacketCheck { NotCheckable = 0, Good = 1, ChecksumError = 2 };

/// Checks, unscrambles and decodes one packet of the control panel, in that order.
class s_DevPacketDecoder {
public:
    void SetRawBytes(const QByteArray& bytes) { m_packet = bytes; }
    PacketCheck CheckAndUnscramble();
    /// Without a stamp, which only the arrival gives.
    DecodedMessage Decode() const;

private:
    QByteArray m_packet;
};

/// The checksum of the radio and the timed packets.
quint16 DevPacketCrcB509(const QByteArray& bytes);
