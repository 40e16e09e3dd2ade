#include "station/devices/panelport/comport_shared.h"
#include "station/devices/panelport/usb_port.h"
#include "station/devices/programming/device_models.h"
#include "station/devices/programming/programming_session.h"
#include "tests/support/devices/fake_panel.h"
#include "tests/support/devices/paced_clock.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/wait_for.h"

#include <gmock/gmock.h>

namespace {

using Type = s_SDT_ParamInfo::Type;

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
    EXPECT_FALSE(session.Write(kPassword, kPassword));

    panel.deviceType = 224;
    EXPECT_EQ(session.Write(kPassword, "111111"), "НЕ удалась запись в прибор");
    EXPECT_FALSE(session.Write("111111", kPassword));
    EXPECT_EQ(outcome, "Неправильный пароль");
    EXPECT_EQ(session.Model(), nullptr);
    EXPECT_EQ(panel.image, "");
}

TEST(DeviceParameters, ADescriptionMustBeSoundAndFitTheMap)
{
    const auto problem = [](int address, int bits, quint8 mask) {
        return s_SDT_ParamInfo{"", Type::Decimal, address, bits, mask}.Check(4).Reason();
    };
    EXPECT_EQ(problem(3, 3, 0x0E), "");
    EXPECT_EQ(problem(1, 24, 0), "");
    EXPECT_EQ(problem(0, 3, 0x0D), "SDTerr_BitPoleMaskDoNotLikeToBitsNum");
    EXPECT_EQ(problem(0, 12, 0), "SDTerr_UnKnownBitsNum");
    EXPECT_EQ(problem(2, 24, 0), "выход за край карты");
}

TEST(DeviceParameters, ValuesAreClampedAndKeepToTheirBits)
{
    QByteArray map = QByteArray::fromHex("F1 FF FF FF FF");
    const s_SDT_ParamInfo field{"", Type::Decimal, 0, 3, 0x0E};
    const s_SDT_ParamInfo number{"", Type::Decimal, 1, 24, 0, 100000, 999999};
    field.Store(map, 5);
    number.Store(map, DigitsOf("1a2"));
    EXPECT_EQ(map, QByteArray::fromHex("FB A0 86 01 FF"));
    field.Store(map, 8);
    number.Store(map, DigitsOf("18446744073709551616"));
    EXPECT_EQ(field.Load(map), 7u);
    EXPECT_EQ(number.Load(map), 999999u);
}

TEST(DeviceParameters, BeforeAReadOnlyUncoveredBytesKeepTheirDefaults)
{
    EXPECT_EQ(FindDeviceModel(224)->InitialMap(24),
              QByteArray::fromHex("00 15 0000 A08601 00 01").leftJustified(24, 0));
    EXPECT_EQ(FindDeviceModel(232)->InitialMap(8), QByteArray::fromHex("00 00 05 00 00 00 E7C3"));
    EXPECT_EQ(FindDeviceModel(225), nullptr);
}

} // namespace
