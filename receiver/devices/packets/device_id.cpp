#include "receiver/devices/packets/device_id.h"

#include "common/bytes/byte_io.h"

namespace {

constexpr int kImeiDigits = 15;
constexpr int kMacBytes = 6;
constexpr quint64 kLargestMac = (quint64{1} << (8 * kMacBytes)) - 1;

} // namespace

quint64 DeviceIdFromBytes(const QByteArray& field, quint8 channel)
{
    const quint64 bits = qbswap(ByteReader(field).U64());
    if (!IsGsmChannel(channel))
        return bits & kLargestMac;
    quint64 imei = 0;
    for (int digit = 0; digit < kImeiDigits; ++digit)
        imei = imei * 10 + ((bits >> (60 - 4 * digit)) & 0x0F);
    return imei;
}

QString DeviceIdText(quint64 id, quint16 kind)
{
    if (id == 0)
        return {};
    const bool isImei = kind >= kChannelKnown ? IsGsmChannel(kind - kChannelKnown) : id > kLargestMac;
    if (isImei)
        return QString::number(id).rightJustified(kImeiDigits, '0');
    return QString::fromLatin1(ByteWriter().U64(qbswap(id)).Data().right(kMacBytes).toHex(':'));
}
