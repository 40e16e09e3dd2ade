#include "common/bytes/crc16.h"
#include "receiver/devices/packets/device_packet.h"
#include "station/core/codec/device_command_packet.h"
#include "tests/support/receiver/fake_device.h"

#include <gmock/gmock.h>

namespace {

const AddressedCommand kCommand{
    .record = "command", .district = 2, .objectNumber = 300, .group = 0x11223344, .adminCode = 77};

TEST(DeviceCommandPacket, OnlyADeviceWithTheAdministratorCodeTakesADirectPacket)
{
    s_device_cmd_packet packets;
    EXPECT_FALSE(packets.Make(kCommand, {}));
    const QByteArray first = packets.Make(kCommand, kDefaultDeviceKey).value();
    EXPECT_EQ(first.left(14), QByteArray::fromHex("26 10 1C00 0200 2C01 44332211 0000"));
    EXPECT_EQ(FakeDevice{.adminpass = 77}.ReadCommand(first), kCommand.record);
    EXPECT_FALSE(FakeDevice{.adminpass = 78}.ReadCommand(first));
    EXPECT_EQ(ParseDevicePacket(first, {.adminpass = 77}).end, first.size());
    EXPECT_EQ(ParseDevicePacket(first, {.adminpass = 78}).end, 0);
    EXPECT_EQ(packets.Make(kCommand, kDefaultDeviceKey, {})->mid(12, 2), QByteArray::fromHex("0100"));
}

TEST(DeviceCommandPacket, TheRelayFormWrapsAScrambledPacket)
{
    s_device_cmd_packet packets;
    RelayTarget target{.relayPort = 0x0102, .objectAddress = 0x0A0B0C0D, .feedbackPort = 0x0304};
    EXPECT_FALSE(packets.Make(kCommand, {}, target));
    EXPECT_EQ(packets.Make(kCommand, kDefaultDeviceKey, target)->left(9), QByteArray::fromHex("27 0D0C0B0A 0403 1C00"));

    target.relayAddress = 1;
    const QByteArray packet = packets.Make(kCommand, kDefaultDeviceKey, target).value();
    ASSERT_EQ(packet.size(), 39);
    EXPECT_EQ(packet.left(27), QByteArray::fromHex("27 01000000 0201 1C00  240917 0000000000000000 44332211 00 0100"));
    const QByteArray inner = packet.mid(9, 28);
    EXPECT_TRUE(EndsWithCrc16(packet, 77) && EndsWithCrc16(inner, 77));
    EXPECT_NE(inner.mid(18, 7), kCommand.record);
    EXPECT_EQ(s_device_cmd_packet::Scramble(inner.mid(18, 7), inner[10] ^ inner[14] ^ inner[17], inner[25]), "command");
}

} // namespace
