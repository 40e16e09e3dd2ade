#include "platform/storage/files.h"
#include "receiver/settings/settings.h"
#include "tests/support/free_port.h"
#include "tests/support/receiver/device_line.h"
#include "tests/support/receiver/fake_station.h"
#include "tests/support/system/running_program.h"

#include <csignal>

namespace {

using Kind = DeviceLine::Kind;

class ReceiverProgram : public testing::Test {
protected:
    ReceiverProgram()
    {
        m_settings.station = {"127.0.0.1", m_station.Port()};
        m_settings.common.fendix4tech_port = 0;
        m_settings.common.tcp_server[0] = m_settings.common.udp_server[0] = {true, m_port};
    }

    /// Returns once it has connected to the station and takes connections from devices.
    RunningProgram& Start()
    {
        EXPECT_TRUE(m_settings.SaveToFile(ConfigJsonPath()));
        const int connections = m_station.ConnectionCount();
        m_receiver.emplace("zorlink");
        EXPECT_TRUE(WaitFor(
            [&] { return m_station.ConnectionCount() > connections && DeviceLine(Kind::Tcp, m_port).IsOpen(); }));
        EXPECT_TRUE(WaitFor([&] { return m_receiver->Output().contains("bind - ok"); }));
        return *m_receiver;
    }

    bool Report(int object)
    {
        const auto answer = DeviceLine(Kind::Tcp, m_port)
                                .Report(m_device, PacketFormat::Clocked, {ZoneEvent(object, kZoneViolated, 7)});
        return answer && answer->status == 0;
    }

    const quint16 m_port = FreePort();
    const FakeDevice m_device{.adminpass = kDefaultAdminPassword};
    FakeStation m_station;
    s_settings m_settings;
    std::optional<RunningProgram> m_receiver;
};

TEST_F(ReceiverProgram, ASecondCopyLeavesTheFirstAloneAndAKilledOneLeavesNoLock)
{
    RunningProgram& first = Start();
    RunningProgram second("zorlink");
    EXPECT_EQ(second.AwaitExit(), 1);
    EXPECT_TRUE(second.Output().contains("return 1;"));
    EXPECT_TRUE(Report(1) && m_station.AwaitAlarms(1));

    first.Kill();
    RunningProgram& next = Start();
    EXPECT_TRUE(Report(2) && m_station.AwaitAlarms(2));
    next.SendSignal(SIGINT);
    EXPECT_EQ(next.AwaitExit(), 0);
}

TEST_F(ReceiverProgram, SaysWhyItCannotUseItsFolderAndExitsWithTwo)
{
    const QString file = platform::InstallationPath("not a folder");
    ASSERT_TRUE(platform::ReplaceFile(file, "x"));
    RunningProgram receiver("zorlink", file);
    EXPECT_TRUE(WaitFor([&] { return receiver.Output().contains(file); }));
    EXPECT_EQ(receiver.Stop(), 2);
}

TEST_F(ReceiverProgram, DeliversAllThatItAcknowledgedWhenItIsTerminatedInABurst)
{
    RunningProgram& receiver = Start();
    DeviceLine line(Kind::Udp, m_port);
    const int size = FakeDevice::AnswerSize(PacketFormat::Clocked);
    QByteArray answers;
    for (int object = 1; object <= 3000; ++object) {
        line.Send(m_device.Packet(PacketFormat::Clocked, {ZoneEvent(object, kZoneViolated, 7)}, object));
        if (object % 50 == 0 && object <= 1500)
            answers += line.Receive(50 * size);
        else if (object % 50 == 0)
            answers += line.Receive(1 << 20, 10ms);
        // An impatient second signal must change nothing.
        if (object == 1525 || object == 1575 || object == 1625)
            receiver.SendSignal(object == 1575 ? SIGHUP : SIGTERM);
    }
    EXPECT_EQ(receiver.AwaitExit(), 0);
    answers += line.Receive(1 << 20, 100ms);

    std::vector<int> acknowledged;
    for (int offset = 0; offset < answers.size(); offset += size)
        acknowledged.push_back(m_device.ReadAnswer(PacketFormat::Clocked, answers.mid(offset, size)).value().packId);
    ASSERT_TRUE(WaitFor([&] { return !m_station.IsConnected(); }));
    EXPECT_GE(acknowledged.size(), 1500u);
    EXPECT_EQ(m_station.Objects(), acknowledged);
}

TEST_F(ReceiverProgram, RelaysAnAlarmAsContactIdWithTheCodeTableBuiltIn)
{
    TcpPeer contactId;
    m_settings.cidLink.mode = e_relay_mode::Tcp;
    m_settings.cidLink.tcp_port = contactId.Port();
    RunningProgram& receiver = Start();

    ASSERT_TRUE(Report(1234));
    EXPECT_EQ(AwaitBytes(contactId, 21), "5070 181234E13200007\x14");
    EXPECT_EQ(receiver.Stop(), 0);
}

} // namespace
