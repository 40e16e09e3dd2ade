#include "station/devices/serial_port.h"
#include "tests/support/pseudo_terminal.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/wait_for.h"

#include <asm/termbits.h>
#include <gmock/gmock.h>
#include <sys/ioctl.h>

using testing::ElementsAre;

namespace {

using Parity = s_comport_settings::Parity;
using StopBits = s_comport_settings::StopBits;

termios2 ModeOf(const PseudoTerminal& line)
{
    termios2 mode{};
    EXPECT_EQ(::ioctl(line.Descriptor(), TCGETS2, &mode), 0);
    return mode;
}

TEST(SerialPort, TheLineTakesTheFormatOfTheSettings)
{
    // A pseudo-terminal forgets the byte size and whether there is a parity bit, but not which parity was asked for.
    const std::tuple<Parity, StopBits, tcflag_t> formats[] = {
        {Parity::None, StopBits::One, 0},
        {Parity::Odd, StopBits::Two, PARODD | CSTOPB},
        {Parity::Mark, StopBits::One, PARODD | CMSPAR},
        {Parity::Space, StopBits::OneAndHalf, CMSPAR | CSTOPB},
    };
    for (const auto& [parity, stopBits, flags] : formats) {
        PseudoTerminal line;
        CSerialPort port;
        ASSERT_TRUE(port.Open({line.PortName(), 2400, 7, parity, stopBits})) << flags;
        EXPECT_EQ(ModeOf(line).c_cflag & (PARODD | CMSPAR | CSTOPB), flags);
    }

    PseudoTerminal line;
    CSerialPort port;
    EXPECT_FALSE(port.Open({.name = line.PortName(), .byteSize = 9}));
    EXPECT_FALSE(port.Open({.name = line.PortName(), .parity = Parity(7)}));
}

TEST(SerialPort, ClosingKeepsTheRateForWhatIsStillLeaving)
{
    PseudoTerminal line;
    CSerialPort port;
    ASSERT_TRUE(port.Open({line.PortName(), 1200}));
    port.Close();

    EXPECT_EQ(ModeOf(line).c_ospeed, 1200U);
}

TEST(SerialPort, AFailedOpenIsToldWithItsSettings)
{
    PseudoTerminal line;
    ScriptedOperator console;
    CSerialPort port;
    EXPECT_FALSE(port.Open({" com 9999", 4800, 7, Parity(7), StopBits::OneAndHalf}, &console));
    EXPECT_TRUE(port.Open({line.PortName()}, &console));
    EXPECT_FALSE(port.Open({line.PortName()}, &console));
    EXPECT_TRUE(port.IsOpen());
    EXPECT_THAT(console.NoticeTexts(), ElementsAre("Не удалось открыть порт COM9999 \r\nиспользуя настройки:\r\r\n"
                                                   "Pазмер очереди приема CommInQueueSize = 4096 байт\r\n"
                                                   "Pазмер очереди передачи CommOutQueueSize = 4096 байт\r\n"
                                                   "Скорость передачи данных BaudRate = 4800 бод\r\n"
                                                   "Pежим контроля чётности Parity = неизвестное значение\r\n"
                                                   "Kол-во стоповых бит StopBits = полтора бита\r\n"));
}

TEST(SerialPort, OpeningKeepsWhatTheDeviceHasAlreadySent)
{
    PseudoTerminal line;
    line.Write("alarm");
    CSerialPort port;
    ASSERT_TRUE(port.Open({line.PortName()}));
    EXPECT_TRUE(WaitFor([&] { return port.GetInQueue() == 5; }, 5s));
}

TEST(SerialPort, APurgeDropsWhatWaitsInBothDirections)
{
    PseudoTerminal line;
    CSerialPort port;
    EXPECT_FALSE(port.Purge());
    ASSERT_TRUE(port.Open({line.PortName()}));
    line.Write("stale");
    ASSERT_TRUE(WaitFor([&] { return port.GetInQueue() == 5; }));
    port.Write("withdrawn");

    EXPECT_TRUE(port.Purge());
    EXPECT_EQ(port.GetInQueue(), 0);
    port.Write("sent");
    QByteArray arrived;
    EXPECT_TRUE(WaitFor([&] { return !(arrived = line.ReadAvailable()).isEmpty(); }));
    EXPECT_EQ(arrived, "sent");
}

TEST(SerialPort, TheTrafficLogKeepsTheLastBlocksUnlessASinkTakesThem)
{
    PseudoTerminal line;
    CSerialPort port(nullptr, 2);
    ASSERT_TRUE(port.Open({line.PortName()}));
    port.Write("oldest");
    port.Write("question");
    line.Write("!");
    ASSERT_TRUE(WaitFor([&] { return port.Read(10) == "!"; }));

    QByteArrayList sunk;
    port.SetLogSink([&](const QByteArray& block) { sunk << block; });
    port.Write("for the sink");
    port.Close();
    port.Write("never sent");
    EXPECT_THAT(port.TrafficLog(), ElementsAre("question", "!"));
    EXPECT_THAT(sunk, ElementsAre("for the sink"));
}

} // namespace
