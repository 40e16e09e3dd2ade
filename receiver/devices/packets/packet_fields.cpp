#include "receiver/devices/packets/packet_fields.h"

#include "common/bytes/byte_io.h"
#include "receiver/devices/packets/device_id.h"
#include "receiver/devices/packets/six_bytes.h"

void ReadSender(ByteReader& reader, s_decoded_six_bytes& record)
{
    const quint8 channel = reader.U8();
    const quint8 level = reader.U8() & 0x0F;
    if (channel <= kWifiChannel) {
        record.CHAN.CanPER = channel;
        record.CHAN.SigLvlGSM = level;
    }
    auto& identity = record.CONT.atr.uniqnum;
    identity.IMEIorMAC = DeviceIdFromBytes(reader.Bytes(kDeviceIdFieldSize), record.CHAN.CanPER);
    identity.address.d = reader.U16();
    reader.Skip(2);
    identity.address.gr = reader.U32();
}

bool ReadCountedMessage(ByteReader& reader, s_decoded_six_bytes& record)
{
    const SixBytes message = ReadSixBytes(reader);
    const quint8 series = reader.U8();
    const quint8 bits = reader.U8();
    auto decoded = record;
    if (!DecodeSixBytes(message, decoded, series != 0, GroupBits(bits)))
        return false;
    decoded.CONT.pk_rnd = RandomBits(bits);
    decoded.CONT.pk_counter = series;
    record = decoded;
    return true;
}
