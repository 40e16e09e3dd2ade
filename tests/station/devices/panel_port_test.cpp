#include "common/bytes/crc16.h"
#include "platform/instance_lock.h"
#include "platform/storage/installation.h"
#include "station/core/device_programmer.h"
#include "station/devices/panelport/comport_shared.h"
#include "station/devices/panelport/device_port.h"
#include "station/devices/panelport/libusb_binding.h"
#include "station/devices/panelport/usb_port.h"
#include "tests/support/devices/fake_panel.h"
#include "tests/support/free_port.h"
#include "tests/support/pseudo_terminal.h"
#include "tests/support/receiver/cut_off.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QHostAddress>
#include <QRandomGenerator>
#include <QTcpSocket>

#include <gmock/gmock.h>
using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

/// Two alarms among a bad sum, a bad CRC, a flag and a broken-off frame.
QByteArray MixedTraffic()
{
    return PanelFrameWithCrc("fire") + QByteArray::fromHex("01 A2 50 B3") + PanelFrame("no crc") +
           QByteArray::fromHex("01 A2 50") + PanelFrameWithCrc("burglary").insert(3, '\x05');
}

constexpr auto kMixedAnswers = "\x05\x07\x07\x05";

class PanelPort : public testing::Test {
protected:
    void AwaitOpen(bool open = true)
    {
        ASSERT_TRUE(WaitFor([&] { return shared.openResult == open; }));
    }

    /// Reads from a pseudo-terminal or a USB line.
    static QByteArray Await(auto& line, int count)
    {
        QByteArray bytes;
        EXPECT_TRUE(WaitFor([&] { return (bytes += line.ReadAvailable()).size() >= count; }));
        return bytes;
    }

    TestClock clock{TestClock::Mode::Running};
    s_comport_shared shared;
    CPKPDevicePort port{shared};
    CPKPUsbPort usb{shared, UsbStandInLibrary()};
};

TEST_F(PanelPort, SerialFramesInRandomPiecesAreAnsweredCountedAndDelivered)
{
    constexpr int kRounds = 25;
    PseudoTerminal panel;
    shared.Configure({e_comport_com_, panel.PortName(), "115200"});
    shared.activity = false;
    shared.ticksSinceActivity = 40;
    port.Start();
    AwaitOpen();

    const QByteArray traffic = MixedTraffic().repeated(kRounds);
    QRandomGenerator random(13);
    for (int at = 0, size = 0; at < traffic.size(); at += size) {
        panel.Write(traffic.mid(at, size = random.bounded(1, 30)));
        RunEventsFor(1ms);
    }
    EXPECT_EQ(Await(panel, 4 * kRounds), QByteArray(kMixedAnswers).repeated(kRounds));

    std::vector<QByteArray> alarms;
    for (int round = 0; round < kRounds; ++round)
        alarms.insert(alarms.end(), {WithCrc16("fire"), WithCrc16("burglary")});
    EXPECT_THAT(shared.messages.Take(), ElementsAreArray(alarms));
    EXPECT_EQ(shared.Statistics().counters, (s_comport_counters{.bytesReceived = quint64(traffic.size()),
                                                                .bytesSent = 4 * kRounds,
                                                                .flags = kRounds,
                                                                .unformatted = 3 * kRounds,
                                                                .framesAccepted = 2 * kRounds,
                                                                .framesRefused = 2 * kRounds,
                                                                .badCrc1 = kRounds,
                                                                .badCrc2 = kRounds}));
    EXPECT_TRUE(shared.activity);
    EXPECT_EQ(shared.ticksSinceActivity, 0);
    clock.Advance(1s);
    EXPECT_TRUE(WaitFor([&] { return shared.Statistics().messages.maxRate > 0; }));
}

TEST_F(PanelPort, APulledCableIsNoticedAndTheLineWorksAgainOncePluggedIn)
{
    PseudoTerminal panel;
    shared.Configure({e_comport_com_, panel.PortName(), "9600"});
    port.Start();
    AwaitOpen();
    panel.Unplug();
    AwaitOpen(false);
    EXPECT_EQ(shared.PortStatusShort(), panel.PortName() + " / 9600: НЕ УДАЛОСЬ ОТКРЫТЬ");

    panel.Plug();
    AwaitOpen();
    shared.RequestProbe();
    EXPECT_EQ(Await(panel, 2), "\x01\x03");
    shared.activity = false;
    panel.Write("\x05");
    EXPECT_TRUE(WaitFor([&] { return shared.activity.load(); })) << "a panel that has nothing to report is there";
    shared.SendPacket("a command");
    EXPECT_EQ(Await(panel, 20), PanelFrame("a command"));
    panel.Write(PanelFrameWithCrc("fire"));
    EXPECT_EQ(Await(panel, 1), "\x05");
    EXPECT_THAT(shared.messages.Take(), ElementsAre(WithCrc16("fire")));
}

TEST_F(PanelPort, TheLineIsLeftToTheProgrammingToolToOtherKindsAndToTheServer)
{
    PseudoTerminal panel;
    const PanelPortSettings serial{e_comport_com_, panel.PortName(), "9600"};
    shared.Configure(serial);
    {
        platform::InstanceLock tool(kDeviceProgrammerLock);
        ASSERT_EQ(tool.Acquire(), platform::InstanceLock::Outcome::Acquired);
        port.Start();
        RunEventsFor(100ms);
        EXPECT_FALSE(shared.openResult);
    }
    AwaitOpen();
    shared.Configure({PortKindFromText("e_comport_usb_"), serial.name, serial.speed});
    AwaitOpen(false);
    shared.Configure(serial);
    AwaitOpen();

    port.CheckRole(1);
    EXPECT_TRUE(port.IsOn());
    port.CheckRole(2);
    EXPECT_FALSE(port.IsOn());
    EXPECT_FALSE(shared.openResult);
}

TEST_F(PanelPort, TcpServesOnePanelAtATimeAndAcrossReconnects)
{
    shared.Configure({e_comport_com_, "интернет"});
    port.Start();
    RunEventsFor(50ms);
    EXPECT_FALSE(shared.openResult);
    const quint16 number = FreePort();
    qputenv("all_proxy", "socks5://127.0.0.1:9");
    shared.Configure({e_comport_com_, "интернет" + QString::number(number)});
    AwaitOpen();
    qunsetenv("all_proxy");
    EXPECT_FALSE(shared.reachesPanel);

    QTcpSocket webPage;
    webPage.connectToHost(QHostAddress::LocalHost, number);
    webPage.write("GET /" + PanelTcpBlock(MixedTraffic()));
    ASSERT_TRUE(WaitFor([&] { return webPage.state() == QAbstractSocket::UnconnectedState; }));

    QByteArray answers;
    for (const char answer : QByteArray(kMixedAnswers))
        answers += PanelTcpBlock(QByteArray(1, answer));
    for (int connection = 0; connection < 2; ++connection) {
        QTcpSocket panel;
        panel.connectToHost(QHostAddress::LocalHost, number);
        ASSERT_TRUE(panel.waitForConnected());
        QTcpSocket intruder;
        intruder.connectToHost(QHostAddress::LocalHost, number);
        ASSERT_TRUE(WaitFor([&] { return intruder.state() == QAbstractSocket::UnconnectedState; }));
        EXPECT_TRUE(shared.reachesPanel);

        for (const char byte : PanelTcpBlock(MixedTraffic().left(9)) + PanelTcpBlock(MixedTraffic().mid(9))) {
            panel.putChar(byte);
            RunEventsFor(1ms);
        }
        ASSERT_TRUE(WaitFor([&] { return panel.bytesAvailable() >= answers.size(); }));
        EXPECT_EQ(panel.readAll(), answers);
        EXPECT_THAT(shared.messages.Take(), ElementsAre(WithCrc16("fire"), WithCrc16("burglary")));
        // Half a block that must not spoil the next connection.
        panel.write(PanelTcpBlock(MixedTraffic()).left(12));
        panel.flush();
    }
    EXPECT_TRUE(WaitFor([&] { return !shared.reachesPanel; }));
}

TEST_F(PanelPort, APanelThatHasLostItsPowerMakesRoomForItself)
{
    const quint16 number = FreePort();
    shared.Configure({e_comport_com_, "интернет" + QString::number(number)});
    port.Start();
    AwaitOpen();
    QTcpSocket vanished;
    vanished.connectToHost(QHostAddress::LocalHost, number);
    ASSERT_TRUE(vanished.waitForConnected() && WaitFor([&] { return shared.reachesPanel.load(); }));
    SetCutOff(vanished, true);
    shared.SendPacket("a command");
    ASSERT_TRUE(WaitFor([&] { return !shared.reachesPanel; }));

    QTcpSocket returned;
    EXPECT_TRUE(WaitFor([&] {
        clock.Advance(1s);
        if (returned.state() == QAbstractSocket::UnconnectedState)
            returned.connectToHost(QHostAddress::LocalHost, number);
        return shared.reachesPanel.load();
    }));
    // After an ordinary close the system would go on sending the command.
    QFile connections("/proc/self/net/tcp");
    ASSERT_TRUE(connections.open(QIODevice::ReadOnly));
    const QString old = QString::asprintf("0100007F:%04X 0100007F:%04X", number, vanished.localPort());
    EXPECT_FALSE(connections.readAll().contains(old.toLatin1()));
}

TEST_F(PanelPort, UsbDeliversAcceptedFramesOnlyAndSurvivesUnplugging)
{
    UsbPanelLine panel(0x00DA);
    shared.Configure({e_comport_libusbwin32_});
    usb.Start();
    ASSERT_TRUE(WaitFor([&] { return panel.IsOpened() && shared.openResult; }));
    RunEventsFor(100ms);
    panel.Write(MixedTraffic());
    EXPECT_EQ(Await(panel, 4), kMixedAnswers);
    EXPECT_THAT(usb.messages.Take(), ElementsAre(WithCrc16("fire"), WithCrc16("burglary")));
    EXPECT_EQ(panel.TimesOpened(), 1) << "an idle read is no error";
    clock.Advance(1s);
    ASSERT_TRUE(WaitFor([&] { return shared.Statistics().counters.framesRefused == 2; }));

    panel.Unplug();
    AwaitOpen(false);
    panel.Plug();
    AwaitOpen();
    shared.RequestProbe();
    EXPECT_EQ(Await(panel, 2), "\x01\x03");

    QStringList events;
    for (const QString& line : usb.eventLog.Take())
        events << line.section(" : ", 1);
    EXPECT_THAT(events, ElementsAre("DEVICE.Open() 2", "read errorcode = -19", "Close(1)", "DEVICE.Open() 2"));

    shared.Configure({e_comport_PKP_libusb});
    EXPECT_TRUE(WaitFor([&] { return usb.rawDeviceOpen && !shared.openResult; }));
}

TEST_F(PanelPort, AUsbPanelIsResetOnRequestAndServedAgain)
{
    UsbPanelLine panel;
    shared.Configure({e_comport_libusbwin32_});
    usb.resetRequest = true;
    usb.Start();
    ASSERT_TRUE(WaitFor([&] { return panel.IsOpened(); }));
    EXPECT_FALSE(panel.WasReset()) << "the request was older than the connection";

    usb.resetRequest = true;
    ASSERT_TRUE(WaitFor([&] { return panel.TimesOpened() == 2; }));
    EXPECT_TRUE(panel.WasReset());
    panel.Write(PanelFrameWithCrc("fire"));
    EXPECT_EQ(Await(panel, 1), "\x05");
}

TEST_F(PanelPort, AUsbPanelThatCannotBeClaimedIsNotUsed)
{
    UsbPanelLine panel;
    ASSERT_TRUE(QFile(platform::InstallationPath("usb-busy")).open(QIODevice::WriteOnly));
    shared.Configure({e_comport_libusbwin32_});
    usb.Start();
    ASSERT_TRUE(WaitFor([&] { return panel.TimesOpened() >= 2; }));
    EXPECT_FALSE(shared.openResult);
    EXPECT_TRUE(usb.eventLog.IsEmpty());
}

TEST(LibUsbBinding, TheSystemsLibraryHasEveryEntryPoint)
{
    EXPECT_TRUE(s_libusb0(kLibUsbName).IsComplete());
    EXPECT_FALSE(s_libusb0("libno-such-usb.so").IsComplete());
}

} // namespace
