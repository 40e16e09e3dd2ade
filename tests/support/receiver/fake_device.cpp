#include "tests/support/receiver/fake_device.h"

#include "common/bytes/aes.h"
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "common/command_frame.h"
#include "platform/time/clock.h"

#include <bit>
#include <bitset>

namespace {

const QString kClockDigits = "hhmmssMMddyy";

QByteArray ClockBytes(const QDateTime& time)
{
    return time.isNull() ? QByteArray(6, 0) : QByteArray::fromHex(time.toUTC().toString(kClockDigits).toLatin1());
}

QDateTime ClockFromBytes(const QByteArray& bytes)
{
    const QString digits = bytes.toHex();
    return {QDate::fromString(digits.mid(6).insert(4, "20"), "MMddyyyy"), QTime::fromString(digits.left(6), "hhmmss"),
            Qt::UTC};
}

QByteArray ImeiField(quint64 imei)
{
    return QByteArray::fromHex(QByteArray::number(imei).rightJustified(15, '0') + 'f');
}

QByteArray IdField(const FakeDevice& device)
{
    return device.channel >= 1 && device.channel <= 14 ? ImeiField(device.id)
                                                       : ByteWriter().U64(qbswap(device.id)).Data();
}

QByteArray Entry(const DeviceMessage& message)
{
    return ByteWriter().Bytes(message.sixBytes).U8(message.series).U8(message.bits).Data();
}

QByteArray Encrypted(QByteArray bytes, const QByteArray& key)
{
    AesEncryptVector(bytes, key, AesKeyStep::PerBlock);
    return bytes;
}

QByteArray Decrypted(QByteArray bytes, const QByteArray& key)
{
    AesDecryptVector(bytes, key, AesKeyStep::PerBlock);
    return bytes;
}

/// Hides seven bytes in a ten-byte record. The device picks `selector` at random.
QByteArray Scramble(const QByteArray& plain, quint8 selector, quint32 adminpass)
{
    const quint8 rotated = std::rotl(selector, 3);
    const quint8 addend[2] = {selector, static_cast<quint8>(rotated + std::popcount(rotated) % 2)};
    const int quarters[2][2] = {{0, 3}, {2, 1}};
    const int quarter = quarters[addend[1] >> 7][(addend[1] >> 4) & 1];

    std::bitset<64> scrambled;
    const auto place = [&](int entry, bool bit) { scrambled[(37 * entry + 11) % 64] = bit; };
    for (int bit = 0; bit < 56; ++bit) {
        const int i = 8 * selector + bit / 8;
        const int mask = 73 * i + 29 * (i / 32) + 41 + addend[bit / 8 % 2];
        place((bit + 13 * quarter) % 56, ((plain[bit / 8] ^ mask) >> (bit % 8)) & 1);
    }
    for (int bit = 0; bit < 8; ++bit)
        place(56 + bit, (selector >> bit) & 1);

    ByteWriter covered;
    covered.U64(scrambled.to_ullong());
    for (int k = 0, i = 7 * selector; k < 8; ++k, ++i)
        covered.U8(101 * i + 53 * (i / 64) + 7 + addend[(k + 1) % 2]);
    return ByteWriter().U64(scrambled.to_ullong()).U16Be(Crc16Ccitt(covered.U32Be(~adminpass).Data())).Data();
}

QByteArray ShortHead(quint8 type, const QByteArray& content)
{
    return ByteWriter().U8('$').U8(type).U8(content.size()).Bytes(content).Data();
}

QByteArray LongHead(char protocol, quint8 type, const QByteArray& content)
{
    return ByteWriter().U8(protocol).U8(type).U16(content.size()).Bytes(content).Data();
}

QByteArray ScrambledPacket(const FakeDevice& device, bool withImei, const std::vector<DeviceMessage>& messages,
                           quint16 packId)
{
    ByteWriter content;
    content.Field(withImei ? ImeiField(device.id) : QByteArray(), withImei ? 14 : 10).U16(packId);
    auto selector = static_cast<quint8>(packId);
    for (const auto& message : messages)
        content.Bytes(Scramble(Entry(message), selector++, device.adminpass));
    return WithCrc16(ShortHead(withImei ? 4 : 1, content.Data()));
}

QByteArray MaskedPacket(const FakeDevice& device, bool withBits, const std::vector<DeviceMessage>& messages,
                        quint16 packId)
{
    ByteWriter content;
    content.Bytes(IdField(device)).U32Be(device.group).U8(device.level / 2 << 4 | device.channel).U16(packId);
    const QByteArray header = content.Data();
    const auto start = static_cast<quint8>(packId * 31);
    unsigned index = start;
    for (const auto& message : messages) {
        for (const char byte : Entry(message).left(withBits ? 8 : 7))
            content.U8(byte ^ header[7] ^ header[11] ^ header[14] ^ EntryMask(index++));
    }
    return WithCrc16(ShortHead(withBits ? 11 : 7, content.U8(start).Data()), device.adminpass);
}

ByteWriter Sender(const FakeDevice& device)
{
    return ByteWriter()
        .U8(device.channel)
        .U8(device.level)
        .Bytes(IdField(device))
        .U16(device.district)
        .Fill(2)
        .U32(device.group);
}

QByteArray EncryptedPacket(const FakeDevice& device, const std::vector<DeviceMessage>& messages, quint16 packId)
{
    // An odd number of entries is filled up with zeros, which are no message.
    QByteArray entries;
    for (const auto& message : messages)
        entries += Entry(message);
    const QByteArray content = Sender(device).U16(packId).Bytes(Encrypted(entries, device.key)).Fill(2).Data();
    return WithCrc16(LongHead('&', 0x0F, content), device.adminpass);
}

QByteArray ClockedBody(const FakeDevice& device, const std::vector<DeviceMessage>& messages)
{
    ByteWriter body;
    body.U16(messages.size() << 4);
    for (const auto& message : messages)
        body.U8(message.refusal).U8(message.relaySource).Bytes(Entry(message)).Bytes(ClockBytes(message.time));
    body.Bytes(ClockBytes(platform::UtcNow().addSecs(device.clockError.count()))).Fill(6);
    return WithCrc16(body.Data(), device.adminpass);
}

} // namespace

QByteArray FakeDevice::Packet(PacketFormat format, const std::vector<DeviceMessage>& messages, quint16 packId) const
{
    switch (format) {
    case PacketFormat::Scrambled:
    case PacketFormat::ScrambledWithImei:
        return ScrambledPacket(*this, format == PacketFormat::ScrambledWithImei, messages, packId);
    case PacketFormat::Masked:
    case PacketFormat::MaskedWithBits:
        return MaskedPacket(*this, format == PacketFormat::MaskedWithBits, messages, packId);
    case PacketFormat::Encrypted:
        return EncryptedPacket(*this, messages, packId);
    case PacketFormat::Clocked:
        break;
    }
    return ClockedPacket(0x14, ClockedBody(*this, messages), packId);
}

QByteArray FakeDevice::ClockedPacket(quint8 type, QByteArray body, quint16 packId) const
{
    const QByteArray content = Sender(*this).Fill(20).U16(packId).Bytes(Encrypted(std::move(body), key)).Data();
    return WithCrc16(LongHead('(', noFeedBack ? type | 0x80 : type, content), adminpass);
}

std::optional<DeviceAnswer> FakeDevice::ReadAnswer(PacketFormat format, const QByteArray& bytes) const
{
    const bool intact = format == PacketFormat::Scrambled ? EndsWithCrc16(bytes) : EndsWithCrc16(bytes, adminpass);
    if (!intact || bytes.size() != AnswerSize(format))
        return std::nullopt;
    if (format != PacketFormat::Clocked) {
        if (!bytes.startsWith("$\x03\x04"))
            return std::nullopt;
        return DeviceAnswer{.packId = ByteReader(bytes, 5).U16(), .object = ByteReader(bytes, 3).U16()};
    }
    const QByteArray block = Decrypted(bytes.mid(6, kAesBlockSize), key);
    if (!bytes.startsWith(QByteArray::fromHex("2816120000")) || !block.startsWith(QByteArray(6, 0)) ||
        !EndsWithCrc16(bytes.mid(4, 2) + block, adminpass))
        return std::nullopt;
    return DeviceAnswer{.packId = ByteReader(block, 6).U16(),
                        .status = ByteReader(bytes, 5).U8(),
                        .time = ClockFromBytes(block.mid(8, 6))};
}

std::optional<QByteArray> FakeDevice::ReadCommand(const QByteArray& frame) const
{
    const QByteArray block = Decrypted(frame.mid(14, kAesBlockSize), key);
    if (frame.size() != kCommandFrameSize || !frame.startsWith(QByteArray::fromHex("26101c00")) ||
        !EndsWithCrc16(frame, adminpass) || !EndsWithCrc16(block + frame.mid(30, 2), adminpass))
        return std::nullopt;
    return block.left(kCommandRecordSize);
}

std::optional<QByteArray> FakeDevice::ReadRawData(const QByteArray& packet) const
{
    if (!packet.startsWith("(\x19") || ByteReader(packet, 2).U16() + 6 != packet.size() ||
        !EndsWithCrc16(packet, adminpass))
        return std::nullopt;
    return Decrypted(packet.chopped(2).mid(14), key);
}
