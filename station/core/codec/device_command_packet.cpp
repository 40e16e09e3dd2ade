#include "station/core/codec/device_command_packet.h"

#include "common/bytes/aes.h"
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "common/command_frame.h"

#include <QRandomGenerator>

namespace {

constexpr quint8 kRelayPacket = 0x27;
constexpr auto kInnerHead = "\x24\x09\x17";
constexpr int kInnerGroupOffset = 11;

} // namespace

std::optional<QByteArray> s_device_cmd_packet::MakeDirect(const AddressedCommand& command, const QByteArray& deviceKey)
{
    auto frame = MakeCommandFrame26({.command = command.record,
                                     .district = command.district,
                                     .objectNumber = command.objectNumber,
                                     .group = command.group,
                                     .counter = m_directCounter,
                                     .adminCode = command.adminCode},
                                    deviceKey);
    if (frame)
        ++m_directCounter;
    return frame;
}

std::optional<QByteArray> s_device_cmd_packet::Make(const AddressedCommand& command, const QByteArray& deviceKey,
                                                    const RelayTarget& target)
{
    if (target.relayAddress == 0 && target.objectAddress == 0)
        return MakeDirect(command, deviceKey);
    if (deviceKey.size() != kAesKeySize || command.record.size() != kCommandRecordSize)
        return std::nullopt;

    ByteWriter packet;
    packet.U8(kRelayPacket);
    if (target.relayAddress != 0)
        packet.U32(target.relayAddress).U16(target.relayPort);
    else
        packet.U32(target.objectAddress).U16(target.feedbackPort);
    const QByteArray inner = Build(command);
    return WithCrc16(packet.U16(quint16(inner.size())).Bytes(inner).Data(), command.adminCode);
}

QByteArray s_device_cmd_packet::Scramble(QByteArray record, quint8 key, quint8 start)
{
    for (int i = 0; i < record.size(); ++i)
        record[i] = char(record.at(i) ^ key ^ EntryMask(start + i));
    return record;
}

QByteArray s_device_cmd_packet::Build(const AddressedCommand& command)
{
    const quint16 counter = m_innerCounter++;
    const auto key = quint8(command.group >> 24 ^ counter >> 8);
    const auto start = quint8(QRandomGenerator::global()->bounded(256));

    ByteWriter packet;
    packet.Bytes(kInnerHead).PadTo(kInnerGroupOffset).U32(command.group).U8(0).U16(counter);
    packet.Bytes(Scramble(command.record, key, start)).U8(start);
    return WithCrc16(packet.Data(), command.adminCode);
}
