#include "station/devices/panelport/comport_shared.h"
#include "station/devices/panelport/usb_port.h"
#include "station/devices/programming/programming_session.h"
#include "tests/support/devices/fake_panel.h"
#include "tests/support/devices/paced_clock.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/wait_for.h"

#include <gmock/gmock.h>

namespace {

constexpr auto kPassword = "902119";

class Programming : public testing::Test {
protected:
    Programming()
    {
        shared.Configure({e_comport_PKP_libusb});
        usb.Start();
        EXPECT_TRUE(WaitFor([&] { return usb.rawDeviceOpen && panel.line.IsOpened(); }));
    }

    void FlipBit(quint8 ofCommand, int inByte)
    {
        panel.tamper = [=](quint8 command, QByteArray& answer) {
            if (command == ofCommand)
                answer[inByte] = char(answer[inByte] ^ 2);
        };
    }

    PacedClock clock{1ms};
    FakePanel panel{224, QByteArray(24, 'm')};
    s_comport_shared shared;
    CPKPUsbPort usb{shared, UsbStandInLibrary()};
    ScriptedOperator console;
    s_fx2_link link{usb, console};
    QString outcome;
    ProgrammingSession session{usb, console, [this](ProgrammingStep, const QString& state) { outcome = state; }};
};

TEST_F(Programming, OnlyAnIntactStatusOfAUsablePanelIsTaken)
{
    FlipBit(0x01, 0);
    EXPECT_FALSE(link.GetStatus());
    FlipBit(0x01, 9);
    EXPECT_FALSE(link.GetStatus());
    EXPECT_EQ(link.Status().GetDataLength(), 0u);

    FlipBit(0xFF, 0);
    EXPECT_TRUE(link.GetStatus());
    panel.statusFlags = 0x20;
    EXPECT_FALSE(link.GetStatus());
    panel.statusFlags = 0;
    panel.oldestProgrammer = QByteArray::fromHex("140313");
    EXPECT_FALSE(link.GetStatus());
    EXPECT_TRUE(WaitFor([&] { return panel.replies == "ONYYY"; }));
}

TEST_F(Programming, TheMapNeedsAPasswordOfSixDigitsAndAPanelThatAllowsAccess)
{
    panel.passwords = {100000, 123456};
    ASSERT_TRUE(link.GetStatus());
    EXPECT_FALSE(link.CheckPassword(""));
    EXPECT_FALSE(link.CheckPassword("654321"));
    EXPECT_FALSE(link.ReadMap());
    EXPECT_TRUE(link.CheckPassword("7"));
    EXPECT_TRUE(link.CheckPassword("12345678"));
    EXPECT_EQ(link.ReadMap(), panel.map);

    panel.statusFlags = 0x82;
    EXPECT_FALSE(link.WriteMap(panel.map, "123456"));
    EXPECT_FALSE(link.ReadMap());
    EXPECT_EQ(panel.commands.toHex(), "010303030401");
}

TEST_F(Programming, AnUnforcedPasswordCheckAsksOnlyUntilAPasswordIsAccepted)
{
    panel.statusFlags = 0x80;
    ASSERT_TRUE(link.GetStatus());
    EXPECT_FALSE(link.CheckPassword("654321", false));
    EXPECT_TRUE(link.CheckPassword(kPassword, false));
    EXPECT_TRUE(link.CheckPassword("", false));
    EXPECT_EQ(panel.commands.toHex(), "010303");

    panel.statusFlags = 0;
    ASSERT_TRUE(link.GetStatus());
    EXPECT_FALSE(link.CheckPassword("654321", false));
}

TEST_F(Programming, ADamagedReadIsNeverWrittenBack)
{
    session.Connect(kPassword);
    session.Read(kPassword);
    ASSERT_TRUE(session.IsMapRead());

    FlipBit(0x04, 3);
    session.Read(kPassword);
    EXPECT_EQ(outcome, "НЕ удалось чтение");
    EXPECT_EQ(session.Map(), panel.map);
    EXPECT_FALSE(session.Write(kPassword, kPassword));
    EXPECT_EQ(session.Model(), nullptr);
    EXPECT_EQ(panel.image, "");
    EXPECT_TRUE(WaitFor([&] { return panel.replies.endsWith('N'); }));
}

TEST_F(Programming, NothingIsWrittenToAnotherPanelOrWithoutBothPasswords)
{
    session.Connect(kPassword);
    session.Read(kPassword);
    panel.map.resize(8);
    session.Read(kPassword);
    EXPECT_EQ(outcome, "НЕ получен статус");
    panel.map.resize(24);
    panel.deviceType = 232;
    EXPECT_EQ(session.Write(kPassword, kPassword), "НЕ удалась запись в прибор");

    panel.deviceType = 224;
    EXPECT_EQ(session.Write(kPassword, "111111"), "НЕ удалась запись в прибор");
    EXPECT_EQ(session.Write("111111", kPassword), "НЕ удалась запись в прибор");
    EXPECT_EQ(session.Model(), nullptr);
    EXPECT_EQ(panel.image, "");
}

} // namespace
