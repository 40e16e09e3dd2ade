#pragma once

#include "common/default_keys.h"
#include "tests/support/receiver/device_messages.h"

#include <chrono>
#include <optional>
#include <vector>

enum class PacketFormat {
    Scrambled,         ///< '$' type 1
    ScrambledWithImei, ///< '$' type 4
    Masked,            ///< '$' type 7
    MaskedWithBits,    ///< '$' type 11
    Encrypted,         ///< '&'
    Clocked,           ///< '('
};

struct DeviceAnswer {
    quint16 packId = 0;
    quint8 status = 0;  ///< 0 accepted; only '(' answers know 1, "set your clock", and 2, "refused".
    quint16 object = 0; ///< In the answer to a '&' packet.
    QDateTime time;     ///< In the answer to a '(' packet.
};

/// The device's side of the protocol: makes its packets and checks what comes back. It shares no packet code with the
/// receiver, so that each proves the other.
struct FakeDevice {
    quint32 adminpass = 0;
    QByteArray key = kDefaultDeviceKey;
    quint64 id = 356938035643809; ///< An IMEI on channels 1..14, otherwise a MAC address.
    quint8 channel = 1;
    quint8 level = 7;
    quint16 district = 0;
    quint32 group = 0;
    bool noFeedBack = false;
    std::chrono::seconds clockError{0};

    QByteArray Packet(PacketFormat format, const std::vector<DeviceMessage>& messages, quint16 packId) const;
    /// A '(' packet around a body that the caller has laid out.
    QByteArray ClockedPacket(quint8 type, QByteArray body, quint16 packId) const;
    QByteArray RawDataPacket(const QByteArray& data) const { return ClockedPacket(0x18, data, 0); }

    static int AnswerSize(PacketFormat format) { return format == PacketFormat::Clocked ? 24 : 9; }
    /// Nothing unless `bytes` is exactly one intact answer to a packet of that format.
    std::optional<DeviceAnswer> ReadAnswer(PacketFormat format, const QByteArray& bytes) const;
    /// The seven bytes of the command in an intact '&' command frame.
    std::optional<QByteArray> ReadCommand(const QByteArray& frame) const;
    /// The data, filled up with zeros to whole blocks, in an intact '(' packet from the programming tool.
    std::optional<QByteArray> ReadRawData(const QByteArray& packet) const;
};
