#include "common/command_frame.h"

#include "common/bytes/aes.h"
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"

namespace {

constexpr std::uint8_t kProtocol = '&';
constexpr std::uint8_t kCommandType = 0x10;
constexpr int kHeadSize = 4;

} // namespace

std::optional<QByteArray> MakeCommandFrame26(const CommandFrameFields& fields, const QByteArray& deviceKey)
{
    if (deviceKey.size() != kAesKeySize || fields.command.size() != kCommandRecordSize)
        return std::nullopt;

    QByteArray block = ByteWriter().Bytes(fields.command).U8(0).PadTo(kAesBlockSize, fields.pad).Data();
    const std::uint16_t plainCrc = Crc16WithTail(block, fields.adminCode);
    AesEncryptVector(block, deviceKey, AesKeyStep::PerBlock);

    ByteWriter frame;
    frame.U8(kProtocol).U8(kCommandType).U16(kCommandFrameSize - kHeadSize - s_crc16_be::kSize);
    frame.U16(fields.district).U16(fields.objectNumber).U32(fields.group).U16(fields.counter);
    frame.Bytes(block).U16Be(plainCrc);
    return WithCrc16(frame.Data(), fields.adminCode);
}
