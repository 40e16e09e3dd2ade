#include "tests/support/receiver/device_messages.h"

#include "common/bytes/byte_io.h"

namespace {

constexpr quint8 kHasData = 0x80;

DeviceMessage SeriesMessage(quint16 object, quint8 form, quint8 first, quint8 second)
{
    return {
        ByteWriter().U8((object >> 8) & 0x1F).U8(object >> 13).U8(object & 0xFF).U8(form).U8(first).U8(second).Data()};
}

} // namespace

DeviceMessage PlainEvent(quint16 object, quint8 code)
{
    return SeriesMessage(object, 1, code, 0);
}

DeviceMessage DataEvent(quint16 object, quint8 code, quint8 data)
{
    return SeriesMessage(object, 1, code | kHasData, data);
}

DeviceMessage ZoneEvent(quint16 object, quint8 code, int zone)
{
    return DataEvent(object, code, zone - 1);
}

DeviceMessage OlderZoneEvent(quint16 object, int partition, quint8 code, int zone)
{
    const auto address = static_cast<quint16>((partition - 1) << 12 | (object - 1));
    return {ByteWriter().U8(0).U16Be(address).U8(0x10).U8(code | kHasData).U8(zone - 1).Data(), 0};
}

DeviceMessage ArmingEvent(quint16 object, bool armed, int user, quint16 zoneMask)
{
    return SeriesMessage(object, (armed ? 0xA0 : 0xE0) | (user - 1), zoneMask >> 8, zoneMask & 0xFF);
}

DeviceMessage ContactIdEvent(quint16 object, bool restore, quint16 code, quint8 group, quint8 userOrZone)
{
    auto message =
        SeriesMessage(object, 0xC0 | (group & 0x70) >> 2 | code >> 8, code & 0xFF, (restore ? 0 : 0x80) | userOrZone);
    message.bits = (group & 0x03) | (group & 0x0C) << 2;
    return message;
}

DeviceMessage UndecodableMessage()
{
    return SeriesMessage(1, 2, 0, 0);
}
