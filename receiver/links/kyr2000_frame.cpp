#include "receiver/links/kyr2000_frame.h"

#include "common/alarm_record.h"
#include "common/bytes/byte_io.h"
#include "common/device_codes.h"

#include <numeric>

namespace {

constexpr quint8 kFrameStart = 0xF2;

// The flags byte.
constexpr quint8 kNoDatum = 0x04;
constexpr quint8 kByteDatum = 0x0C;
constexpr quint8 kWordDatum = 0x0A;
constexpr quint8 kHasUser = 0x10;
constexpr quint8 kContactId = 0x20;
constexpr quint8 kContactIdRestore = 0x10;

/// The partition from 0, and the two kinds of repeater that the message came through.
void WriteRoute(ByteWriter& frame, const s_decoded_six_bytes& record)
{
    const int partition = std::max(record.CONT.atr.uniqnum.address.p - 1, 0);
    const AlarmRelaySource orpu = record.CHAN.srcOrpu_.value_or(AlarmRelaySource());
    const AlarmRelaySource repeater = record.CHAN.srcRetr_.value_or(AlarmRelaySource());
    frame.U8((partition & 0x0F) << 4 | (orpu.first & 0x0F));
    frame.U8((repeater.second & 0x07) << 4 | (repeater.first & 0x0F));
}

void WriteNativeEvent(ByteWriter& frame, const AlarmAttributes& event)
{
    quint8 flags = kNoDatum;
    quint16 datum = 0;
    if (event.dataBits == 8) {
        flags = kByteDatum;
        datum = (event.ZoneNum ? *event.ZoneNum : event.dataWord) & 0xFF;
    } else if (event.dataBits != 0) {
        flags = kWordDatum;
        datum = event.dataWord & 0xFFFF;
    }
    frame.U8(flags | (event.UserNum ? kHasUser : 0)).U8(event.kyrMesCod & 0xFF);
    frame.U16Be(datum).U8(event.UserNum.value_or(0) & 0xFF);
}

void WriteContactIdEvent(ByteWriter& frame, const AlarmContactId& event)
{
    frame.U8(kContactId | (event.qualifier & 1 ? kContactIdRestore : 0)).U16Be(event.code & 0x3FF);
    frame.U8(event.userOrZone & 0x7F).U8(event.group & 0x7F);
}

} // namespace

QByteArray MessageToKyr2000Bytes(const s_decoded_six_bytes& record)
{
    const AlarmAttributes& event = record.CONT.atr;
    ByteWriter frame;
    frame.U8(kFrameStart).U8(record.CHAN.CanPRI).U8(record.CHAN.CanPER & 0x7F);
    WriteRoute(frame, record);
    frame.U16Be(event.uniqnum.address.n & 0xFFFF).U8(0);
    if (event.kyrMesCod == kMessContactId)
        WriteContactIdEvent(frame, event.CID_.value_or(AlarmContactId()));
    else
        WriteNativeEvent(frame, event);

    const QByteArray body = frame.Data();
    return body + static_cast<char>(-std::accumulate(body.begin(), body.end(), 0));
}
