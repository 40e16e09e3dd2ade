#include "station/devices/panelport/comport_shared.h"
#include "station/devices/panelport/usb_port.h"
#include "station/editors/programming/programming_dialog.h"
#include "station/widgets/controls/check_cells.h"
#include "station/widgets/window_operator.h"
#include "tests/support/devices/fake_panel.h"
#include "tests/support/devices/paced_clock.h"
#include "tests/support/wait_for.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QApplication>
#include <QScrollArea>
#include <QTimer>
#include <QWheelEvent>
#include <QtTest/qtestmouse.h>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

void ClickChoice(const QWidget& dialog, const QString& parameter, int choice)
{
    auto& cells = Find<CChecksStaticVyx>(dialog, parameter);
    QTest::mouseClick(&cells, Qt::LeftButton, {}, cells.CellRect(choice).center());
}

QByteArray Map(const char* hex, int size)
{
    return QByteArray::fromHex(hex).leftJustified(size, '\0');
}

class ProgrammingDialog : public testing::Test {
protected:
    /// The operator's password is 123456 (40 E2 01), the programming password 902119 (E7 C3 0D).
    void Connect(quint16 deviceType, const QByteArray& map, int pageSize = 0)
    {
        panel.emplace(deviceType, map, pageSize);
        panel->passwords = {902119, 123456};
        shared.Configure({e_comport_PKP_libusb});
        usb.Start();
        ASSERT_TRUE(WaitFor([&] { return usb.rawDeviceOpen && panel->line.IsOpened(); }));
        ShowWindow(dialog);
        Type(dialog, "password", "123456");
        Click(dialog, "connect");
    }

    /// Progress windows appear over the dialog meanwhile, so only the message box is answered.
    QString Write()
    {
        QString message;
        QTimer watcher;
        QObject::connect(&watcher, &QTimer::timeout, [&] {
            if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
                message = box->text();
                box->accept();
            }
        });
        watcher.start(10);
        Click(dialog, "write");
        return message;
    }

    QString TrafficLog()
    {
        clock.Advance(1s);
        return TextOf(dialog, "trafficLog");
    }

    PacedClock clock{1ms};
    std::optional<FakePanel> panel;
    s_comport_shared shared;
    CPKPUsbPort usb{shared, UsbStandInLibrary()};
    WindowOperator console;
    CFX2progDialog dialog{nullptr, usb, console, "902119"};
};

TEST_F(ProgrammingDialog, ReadsEditsAndWritesASmallMapInOnePiece)
{
    Connect(224, Map("C1 1E D204 E7C30D 77 02", 24));
    EXPECT_EQ(TextOf(dialog, "installerPassword"), "100000");
    EXPECT_EQ(TextOf(dialog, "mapSize"), "24");
    EXPECT_FALSE(Find(dialog, "write").isEnabled());

    Click(dialog, "read");
    EXPECT_EQ(TextOf(dialog, "menuPassword"), "1234");
    EXPECT_EQ(Find<CChecksStaticVyx>(dialog, "comSpeed").GetValue(), 1u);
    Type(dialog, "repeatTimer", "200");
    Type(dialog, "highestChannel", "1a2");
    ClickChoice(dialog, "comSpeed", 0);
    Click(dialog, "dropRepeats");
    EXPECT_EQ(Write(), "Записано успешно");

    EXPECT_EQ(panel->map, Map("91 B4 D204 E7C30D 77 0C", 24));
    EXPECT_EQ(panel->image.size(), 34);
    EXPECT_EQ(panel->image.mid(24, 8), QByteArray::fromHex("E000 E7C30D 000000"));
    EXPECT_EQ(TextOf(dialog, "repeatTimer"), "180");
    TrafficLog();
    SaveScreenshot(dialog, "programmer-224");

    dialog.close();
    EXPECT_EQ(TextOf(dialog, "resetOutcome"), "Сброс прибора ОК");
    EXPECT_FALSE(dialog.isVisible());
    const QString log = TrafficLog();
    EXPECT_TRUE(log.contains("writ:  0A E0 00 ** ** **\n"));
    for (const auto* secret : {"E7 C3", "C3 0D", "40 E2", "E2 01", "D2 04"})
        EXPECT_FALSE(log.contains(secret)) << secret;
    EXPECT_EQ(Find<QLineEdit>(dialog, "password").echoMode(), QLineEdit::Password);
}

TEST_F(ProgrammingDialog, WritesALargeMapByPagesAndCannotBeClosedMeanwhile)
{
    const char* rest = "000000000000000000000000000000000000000000 80 1E 0000 01";
    Connect(232, Map(QByteArray("09 09 05 2A 80 00 E7C30D 00 07") + rest, 128), 64);
    Click(dialog, "read");
    Select(dialog, "usb2Speed", "57600");
    QWheelEvent scrollPast({}, {}, {}, {0, 120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&Find(dialog, "usb2Speed"), &scrollPast);
    Click(dialog, "usb2On");
    ClickChoice(dialog, "contactIdForm", 1);
    panel->tamper = [&](quint8 command, QByteArray&) {
        if (command != 0x07)
            return;
        dialog.close();
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_FALSE(Find(dialog, "read").isEnabled());
        QTimer::singleShot(200, &dialog, [&] { clock.Advance(3s); });
    };
    EXPECT_EQ(Write(), "Записано успешно");

    // The two values that have no entry in their lists are still there.
    EXPECT_EQ(panel->map, Map(QByteArray("09 08 05 2A C0 80 E7C30D 00 07") + rest, 128));
    EXPECT_THAT(panel->pageOffsets, ElementsAre(0, 64, 128));
    EXPECT_EQ(panel->image.size(), 192);
    EXPECT_FALSE(TrafficLog().contains("E7 C3"));
    Find<QScrollArea>(dialog, "pageArea").ensureWidgetVisible(&Find(dialog, "deviceTestCode"));
    SaveScreenshot(dialog, "programmer-232");
}

TEST_F(ProgrammingDialog, AWrongPasswordOrAnUnknownDeviceLeavesNothingToWrite)
{
    Connect(224, Map("", 24));
    Click(dialog, "read");
    EXPECT_EQ(Write(), "Записано успешно");
    panel->image.clear();
    Type(dialog, "password", "654321");
    EXPECT_EQ(Write(), "НЕ удалась запись в прибор");
    EXPECT_EQ(TextOf(dialog, "passwordOutcome"), "Неправильный пароль");
    EXPECT_EQ(TextOf(dialog, "writeOutcome"), "НЕ удалась запись в прибор");
    EXPECT_EQ(Find<QLineEdit>(dialog, "writeOutcome").cursorPosition(), 0) << "the beginning may be out of sight";
    EXPECT_EQ(TextOf(dialog, "readOutcome"), "");
    EXPECT_FALSE(dialog.findChild<QWidget*>("parameters"));

    panel->deviceType = 7;
    Type(dialog, "password", "123456");
    Click(dialog, "connect");
    Click(dialog, "read");
    EXPECT_EQ(TextOf(dialog, "passwordOutcome"), "Пароль проверен");
    EXPECT_FALSE(dialog.findChild<QWidget*>("parameters"));
    EXPECT_FALSE(Find(dialog, "write").isEnabled());
    EXPECT_EQ(panel->image, "");
}

TEST_F(ProgrammingDialog, ParametersBeyondAShortMapAreReportedAndDisabled)
{
    ModalScript script;
    script.Message("выход за край карты");
    Connect(232, Map("", 16));
    EXPECT_TRUE(Find(dialog, "installerPassword").isEnabled());
    EXPECT_FALSE(Find(dialog, "repeatTimer").isEnabled());
}

TEST_F(ProgrammingDialog, AStoppedLogKeepsCollectingNewestFirst)
{
    usb.LogText("first");
    const QString before = TrafficLog();
    Click(dialog, "freezeLogs");
    usb.LogText("second");
    EXPECT_EQ(TrafficLog(), before);
    Click(dialog, "freezeLogs");
    EXPECT_THAT(TrafficLog().toStdString(), testing::ContainsRegex("second\n.*first\n"));
    Click(dialog, "clearLogs");
    EXPECT_EQ(TrafficLog() + TextOf(dialog, "eventLog"), "");
}

} // namespace
