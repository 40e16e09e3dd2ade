#include "common/command_frame.h"
#include "receiver/settings/settings.h"
#include "station/objects/feedback_packet.h"
#include "tests/support/free_port.h"
#include "tests/support/receiver/device_line.h"
#include "tests/support/runtime/running_station.h"
#include "tests/support/system/running_program.h"
#include "tests/support/wait_for.h"

#include <gmock/gmock.h>

TEST(DeviceCommand, GoesFromTheStationThroughTheReceiverToTheDeviceThatHasReported)
{
    constexpr s_ObjAddr kShop{300, 1};
    constexpr quint8 kArm = 3;
    const FakeDevice device{.adminpass = kDefaultAdminPassword, .district = 2};

    RunningStation station;
    station.Start();
    ObjectConfig shop;
    shop.m_FeedBackProps.throughDriver = true;
    station.AddObject(kShop, shop);

    const quint16 devicePort = FreePort();
    s_settings settings;
    settings.station = {"127.0.0.1", station.state.m_settings.m_25server_TCP_port};
    settings.common.fendix4tech_port = 0;
    settings.common.tcp_server[0] = {true, devicePort};
    ASSERT_TRUE(settings.SaveToFile(ConfigJsonPath()));
    const RunningProgram receiver("zorlink");
    std::optional<DeviceLine> line;
    ASSERT_TRUE(WaitFor([&] { return line.emplace(DeviceLine::Kind::Tcp, devicePort).IsOpen(); }));

    // The station learns the device's district, group and administrator code from its messages.
    ASSERT_TRUE(line->Report(device, PacketFormat::Encrypted, {ZoneEvent(kShop.NOMER, kZoneViolated, 1)}));
    ASSERT_TRUE(WaitFor([&] { return station.CountLogged(kMessZoneAlarm) == 1; }));
    station.runtime.Feedback().CZorvanNView_SendPKPfeedback({.address = kShop, .command = kArm}, {});

    const QByteArray frame = line->Receive(kCommandFrameSize);
    EXPECT_EQ(device.ReadCommand(frame).value_or("").left(6).toHex(), "01082c010300");
    EXPECT_FALSE(FakeDevice{.adminpass = kDefaultAdminPassword + 1}.ReadCommand(frame));
}
