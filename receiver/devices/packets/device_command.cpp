#include "receiver/devices/packets/device_command.h"

#include "common/bytes/byte_io.h"
#include "common/command_frame.h"

#include <atomic>

namespace {

ByteWriter& WriteCommandBytes(ByteWriter& record, const DeviceCommand& command)
{
    const auto numbered = [&](quint8 number) -> ByteWriter& {
        return record.U8(0x20 | (number & 0x1F)).U8(command.code).U8(0);
    };
    switch (command.code) {
    case kCommandOutput:
        return numbered(command.output);
    case kCommandTemperature:
        return numbered(command.sensor);
    case kCommandArmByMask:
        return record.U8(0x04).U16Be(command.mask);
    case kCommandDisarmByMask:
        return record.U8(0x06).U16Be(command.mask);
    default:
        return record.U8(0x01).U8(command.code & 0x7F).U8(0);
    }
}

quint16 NextFrameNumber()
{
    static std::atomic<quint16> counter = 0;
    return counter++;
}

} // namespace

QByteArray MakeDeviceCommandPacket(quint32 adminpass, const DeviceCommand& command, const s_object_address& address,
                                   const QByteArray& deviceKey)
{
    const auto object = static_cast<quint16>(address.n);
    ByteWriter record;
    record.U8((object >> 8) & 0x1F).U8(0x08 | object >> 13).U8(object & 0xFF);
    const CommandFrameFields fields{.command = WriteCommandBytes(record, command).U8(0x01).Data(),
                                    .district = address.d,
                                    .objectNumber = object,
                                    .group = address.gr,
                                    .counter = NextFrameNumber(),
                                    .adminCode = adminpass,
                                    .pad = kReceiverCommandPad};
    return MakeCommandFrame26(fields, deviceKey).value_or(QByteArray());
}
