#include "platform/storage/files.h"
#include "receiver/engine/receiver_engine.h"
#include "receiver/shell/main_window.h"
#include "tests/support/free_port.h"
#include "tests/support/receiver/device_line.h"
#include "tests/support/receiver/fake_station.h"
#include "tests/support/receiver/tcp_peer.h"
#include "tests/support/test_clock.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QApplication>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QLabel>
#include <QTabWidget>
#include <QTableView>
#include <QUdpSocket>

#include <filesystem>

namespace {

using Kind = DeviceLine::Kind;

constexpr int kDeviceTime = 2;
constexpr int kObject = 4;
constexpr int kDescription = 8;
constexpr int kRawEntry = 16;
constexpr int kWorkingSocket = 6;
constexpr int kAllSockets = 7;

class WindowOnADesktop : public CMainWindow_ipreceiver {
public:
    using CMainWindow_ipreceiver::CMainWindow_ipreceiver;
    bool HasTray() const override { return tray; }

    bool tray = false;
};

class MainWindow : public testing::Test {
protected:
    MainWindow()
    {
        m_settings.station = {"127.0.0.1", m_station.Port()};
        m_settings.common.fendix4tech_port = 0;
        m_settings.common.tcp_server[1] = {true, m_port};
        ShowWindow(m_window);
    }

    void Start()
    {
        m_engine.Start();
        ASSERT_TRUE(WaitFor([&] { return IsGreen("m_statusTCP2"); }));
    }

    bool IsGreen(const QString& lamp) const { return Find(m_window, lamp).styleSheet().contains("#8F8"); }
    bool AwaitText(const QString& name, const QString& part) const
    {
        return WaitFor([&] { return TextOf(m_window, name).contains(part); });
    }

    bool Report(DeviceLine& line, const std::vector<DeviceMessage>& messages) const
    {
        return line.Report(m_device, PacketFormat::Clocked, messages).has_value();
    }

    void AddMessage(s_MessSourceId source, quint32 code = kZoneViolated, quint8 flags = 0)
    {
        m_engine.Messages().AddMessage({.m_record = {.CONT = {.atr = {source, code}}}, .m_flags = flags});
    }

    QString Colour(int row, int column) const
    {
        return m_messages.model()->index(row, column).data(Qt::BackgroundRole).toString();
    }

    QString ShownObjects() const
    {
        QStringList objects;
        for (int row = 0; row < m_messages.model()->rowCount(); ++row)
            objects << RowTexts(m_messages, row)[kObject];
        return objects.join(' ');
    }

    void InSettings(std::function<void(QWidget&)> step)
    {
        m_script.Dialog(std::move(step));
        Click(m_window, "mainMenuSettings");
    }

    void ClickTray(std::initializer_list<QSystemTrayIcon::ActivationReason> reasons)
    {
        m_clock.Advance(2s);
        for (const auto reason : reasons)
            emit m_window.findChild<QSystemTrayIcon*>()->activated(reason);
    }

    TestClock m_clock{TestClock::Mode::Running};
    const quint16 m_port = FreePort();
    FakeDevice m_device{.adminpass = kDefaultAdminPassword};
    FakeStation m_station{false};
    ReceiverEngine m_engine;
    s_settings& m_settings = m_engine.Settings();
    WindowOnADesktop m_window{m_engine};
    QTableView& m_messages = Find<QTableView>(m_window, "tableView_loadermessages");
    ModalScript m_script;
};

TEST_F(MainWindow, TypingFindsTheNextRowThatBeginsWithTheText)
{
    for (const quint32 object : {71, 5, 72, 75, 7})
        AddMessage({{.n = object}});
    emit m_engine.MessagesChanged();
    ASSERT_EQ(ShownObjects(), "7 75 72 5 71");
    m_messages.setCurrentIndex(m_messages.model()->index(1, kObject));
    const auto type = [&](const QString& text) {
        for (const QChar digit : text) {
            QKeyEvent key(QEvent::KeyPress, Qt::Key_0 + digit.digitValue(), Qt::NoModifier, digit);
            QApplication::sendEvent(&m_messages, &key);
        }
        m_clock.Advance(1s);
    };
    for (const auto& [text, row] : {std::pair("7", 2), std::pair("71", 4), std::pair("7", 0), std::pair("9", 0)}) {
        type(text);
        RunEventsFor(20ms);
        EXPECT_EQ(m_messages.currentIndex().row(), row) << text;
    }
}

TEST_F(MainWindow, SaysThatTheSettingsCannotBeReadAndSavesNoneWithoutAPortUnasked)
{
    ASSERT_TRUE(platform::ReplaceFile(ConfigJsonPath(), "{,}"));
    ReceiverEngine engine;
    WindowOnADesktop window(engine);
    ShowWindow(window);
    engine.Start();
    ASSERT_TRUE(WaitFor([&] { return Find(window, "settings_fault").isVisible(); }));
    EXPECT_TRUE(TextOf(window, "settings_fault").contains(ConfigJsonPath()));
    SaveScreenshot(window, "receiver-damaged-settings");

    for (const char* button : {"cancelBtn", "saveBtn"}) {
        EXPECT_FALSE(QFile::exists(ConfigJsonPath() + ".bad"));
        m_script.Dialog([&](QWidget& dialog) {
            EXPECT_EQ(TextOf(dialog, "fendix4tech_port"), "0");
            Click(dialog, "Common_udp_3_ison");
            m_script.Message("default_adminpass", QMessageBox::No);
            Click(dialog, "saveBtn");
            m_script.Message(ConfigJsonPath() + ".bad", QMessageBox::Yes).Message("ни одной тревоги", QMessageBox::No);
            Click(dialog, "saveBtn");
            EXPECT_TRUE(dialog.isVisible());
            Type(dialog, "Common_udp_3_port", QString::number(m_port));
            m_script.Message(button == QString("saveBtn") ? "default_adminpass" : "не сохранены", QMessageBox::Yes);
            Click(dialog, button);
        });
        Click(window, "mainMenuSettings");
    }
    EXPECT_TRUE(WaitFor([&] { return !Find(window, "settings_fault").isVisible(); }));
}

TEST_F(MainWindow, DoesNotSaveWhatItShowedInPlaceOfAFileThatHasBeenMendedMeanwhile)
{
    ASSERT_TRUE(platform::ReplaceFile(ConfigJsonPath(), "{,}"));
    ReceiverEngine engine;
    WindowOnADesktop window(engine);
    ShowWindow(window);
    m_script.Dialog([&](QWidget& dialog) {
        ASSERT_TRUE(m_settings.SaveToFile(ConfigJsonPath()));
        m_script.Message("исправлен");
        Click(dialog, "saveBtn");
        Click(dialog, "cancelBtn");
    });
    Click(window, "mainMenuSettings");
    EXPECT_EQ(ReceiverEngine().Settings().ToVariantMap(), m_settings.ToVariantMap());
}

TEST_F(MainWindow, NamesThePortsThatAnotherProgramHolds)
{
    QUdpSocket other;
    ASSERT_TRUE(other.bind(QHostAddress::AnyIPv4, FreePort()));
    m_settings.common.udp_server[0] = {true, other.localPort()};
    Start();
    ASSERT_TRUE(AwaitText("port_fault", QString("порты: UDP %1.").arg(other.localPort())));
    EXPECT_TRUE(Find(m_window, "port_fault").isVisible());
    SaveScreenshot(m_window, "receiver-taken-port");
    other.close();
    EXPECT_TRUE(WaitFor([&] { return !Find(m_window, "port_fault").isVisible(); }));
}

TEST_F(MainWindow, SaysThatAlarmsWaitWhileTheStationHasAnotherKey)
{
    FakeStation other(true, "some other's key");
    m_settings.station = {"127.0.0.1", other.Port()};
    Start();
    EXPECT_TRUE(WaitFor([&] { return Find(m_window, "key_fault").isVisible(); }));
    SaveScreenshot(m_window, "receiver-other-key");

    ASSERT_TRUE(platform::ReplaceFile(ConfigJsonPath(), "{,}"));
    EXPECT_TRUE(AwaitText("key_fault", "ошибка JSON"));
    SaveScreenshot(m_window, "receiver-other-key-damaged");
    ASSERT_TRUE(platform::ReplaceFile(ConfigJsonPath(), "{}"));
    const auto isReadable = [&] { return !TextOf(m_window, "key_fault").contains("ошибка JSON"); };
    EXPECT_TRUE(WaitFor(isReadable));

    const std::filesystem::path file = ConfigJsonPath().toStdString();
    const std::filesystem::path copy = file.string() + '~';
    std::filesystem::rename(file, copy);
    ASSERT_TRUE(platform::ReplaceFile(ConfigJsonPath(), "{,}"));
    EXPECT_TRUE(AwaitText("key_fault", "ошибка JSON"));
    std::filesystem::rename(copy, file);
    EXPECT_TRUE(WaitFor(isReadable)) << "the copy has its old time";

    ASSERT_TRUE(platform::ReplaceFile(ConfigJsonPath(), "{,}"));
    EXPECT_TRUE(AwaitText("key_fault", "ошибка JSON"));
    std::filesystem::remove(file);
    EXPECT_TRUE(WaitFor(isReadable)) << "without the file the defaults hold";
}

TEST_F(MainWindow, APortAndARuleFromTheDialogTakeEffectAndAreKept)
{
    Start();
    InSettings([&](QWidget& dialog) {
        Click(dialog, "Common_udp_3_ison");
        Type(dialog, "Common_udp_3_port", QString::number(m_port));
        m_script.Dialog([](QWidget& editor) {
            Type(editor, "adminpass", "777");
            Click(editor, "bn_save");
        });
        Click(dialog, "buttonAddRule");
        Click(dialog, "saveBtn");
    });
    ASSERT_TRUE(WaitFor([&] { return IsGreen("m_statusUDP3"); }));
    EXPECT_EQ(TextOf(m_window, "m_statusUDP3").mid(1), QString("UDP3:%1").arg(m_port));
    EXPECT_FALSE(IsGreen("m_statusUDP2"));

    m_device.adminpass = 777;
    DeviceLine line(Kind::Udp, m_port);
    EXPECT_TRUE(Report(line, {ZoneEvent(12, kZoneViolated, 5)}));
    EXPECT_EQ(ReceiverEngine().Settings().ToVariantMap(), m_settings.ToVariantMap());
}

TEST_F(MainWindow, CancelUndoesARuleActionAndAFailedSaveIsReported)
{
    const QVariantMap before = m_settings.ToVariantMap();
    InSettings([&](QWidget& dialog) {
        Type(dialog, "Zorvan_host", "elsewhere");
        m_script.Dialog([](QWidget& editor) { Click(editor, "bn_save"); });
        Click(dialog, "buttonAddRule");
        EXPECT_EQ(m_settings.ToVariantMap(), before);
        m_script.Message("не сохранены", QMessageBox::No);
        Click(dialog, "cancelBtn");
        EXPECT_TRUE(dialog.isVisible());
        m_script.Message("не сохранены", QMessageBox::Yes);
        Click(dialog, "cancelBtn");
    });
    EXPECT_EQ(m_settings.ToVariantMap(), before);
    EXPECT_FALSE(QFile::exists(ConfigJsonPath()));

    ASSERT_TRUE(QDir().mkdir(ConfigJsonPath()));
    InSettings([&](QWidget& dialog) {
        m_script.Message(ConfigJsonPath());
        Click(dialog, "saveBtn");
    });
}

TEST_F(MainWindow, ShowsRealPacketsAndWhatBecameOfThem)
{
    m_settings.cidLink = {{e_relay_mode::Tcp, QString(40, '1'), 9}};
    m_settings.kyr2000Link.mode = e_relay_mode::Com;
    EXPECT_TRUE(Find(m_window, "right_status_widget").isHidden());
    Click(m_window, "toggle_lamps");
    Start();
    DeviceMessage late = ZoneEvent(12, kZoneViolated, 5);
    late.time = platform::UtcNow().addSecs(-3600);
    DeviceLine line(Kind::Tcp, m_port);
    ASSERT_TRUE(Report(line, {late}) && Report(line, {late}) && Report(line, {ArmingEvent(13, true, 3, 0x0005)}));
    ASSERT_TRUE(AwaitText("messages_for_zorvan", "Zorvan3: 3"));

    const QDateTime formed = late.time.toLocalTime();
    const QStringList row = RowTexts(m_messages, 2);
    EXPECT_EQ(row.mid(kDeviceTime, 6).join('|'), formed.toString("hh:mm:ss|dd.MM.yyyy") + "|12|0|0|0");
    EXPECT_EQ(row.mid(13, 3).join('|'), "GSM1,L7|TCP 2|Ю-серия");
    EXPECT_EQ(row.mid(18).join('|'), QString("127.0.0.1|%1|1|1").arg(line.LocalPort()));
    EXPECT_EQ(Colour(2, kDeviceTime), "#ffc8c8");
    EXPECT_EQ(Colour(2, kDescription), "#ffdd88");
    EXPECT_EQ(Colour(1, kDeviceTime), "#50ff50");

    EXPECT_TRUE(AwaitText("m_table_and_statistics_ofIPR", "2 объектов из 65535"));
    EXPECT_TRUE(AwaitText("m_statusTCP2", QString("TCP2:%1 (1)").arg(m_port)));
    EXPECT_EQ(TextOf(m_window, "m_CRetransCID_status"), "CID: [" + QString(25, '1') + ":9]");
    EXPECT_EQ(TextOf(m_window, "m_CRetransKYR2000_status"), "ПКП К2000: [?:38400]");
    EXPECT_FALSE(IsGreen("m_statusZorvan"));
    SaveScreenshot(m_window, "receiver-messages");

    m_station.Listen();
    EXPECT_TRUE(WaitFor([&] { return Colour(2, kObject).isEmpty() && IsGreen("m_statusZorvan"); }));
    EXPECT_EQ(TextOf(m_window, "m_table_and_statistics_ofIPR"), "Количество объектов:\n0 из 65535");

    // The table has been reset several times by now.
    EXPECT_TRUE(m_messages.isColumnHidden(kRawEntry));
    Click(m_window, "toggle_extra_columns");
    EXPECT_FALSE(m_messages.isColumnHidden(kRawEntry));
}

TEST_F(MainWindow, FiltersByEachField)
{
    AddMessage({{.d = 7, .n = 1}});
    AddMessage({{.n = 2, .gr = 7}});
    AddMessage({{.n = 3, .p = 7}});
    AddMessage({{.n = 4}, 356938035643809});
    AddMessage({{.n = 7}}, 97);
    AddMessage({{.n = 8}}, kZoneViolated, e_flag_repeat);
    const std::array<const char*, 3> cases[] = {{"district", "7", "1"},         {"m_groupID", "7", "2"},
                                                {"obj_old_part", "7", "3"},     {"objnum32", "7", "7"},
                                                {"objnum32", "4294967297", ""}, {"m_imei", "356938035643809", "4"},
                                                {"m_imei", "356938", ""},       {"district", "x", "8 7 4 3 2"}};
    for (const auto& [field, text, objects] : cases) {
        Type(m_window, field, text);
        m_clock.Advance(300ms);
        EXPECT_EQ(ShownObjects(), objects) << field << '=' << text;
        Type(m_window, field, "");
    }
    for (const auto& [box, objects] : {std::pair("m_show_repeats", "7 4 3 2 1"), {"m_show_periodics", "4 3 2 1"}}) {
        Click(m_window, box);
        m_clock.Advance(300ms);
        EXPECT_EQ(ShownObjects(), objects);
    }
}

TEST_F(MainWindow, WarnsWhileNewMessagesAreOutOfSight)
{
    const auto isRed = [&](const char* name) { return Find(m_window, name).styleSheet().contains("red"); };
    Click(m_window, "m_freeze");
    for (quint32 object = 1; object <= 100; ++object)
        AddMessage({{.n = object}});
    EXPECT_TRUE(WaitFor([&] { return isRed("m_freeze"); }));
    EXPECT_TRUE(AwaitText("messages_count_status", "приостановлено сообщений: 100/"));
    EXPECT_EQ(ShownObjects(), "");

    Click(m_window, "m_freeze");
    m_messages.scrollToBottom();
    m_clock.Advance(800ms);
    EXPECT_TRUE(isRed("bn_to_up") && !isRed("m_freeze"));
    Click(m_window, "bn_to_up");
    m_clock.Advance(800ms);
    EXPECT_FALSE(isRed("bn_to_up"));
}

TEST_F(MainWindow, CopiesTheBytesOfTheMessageUnderThePointer)
{
    m_engine.Messages().AddMessage({.m_raw16 = "\x0A\x0B", .m_packet = "\x28\xFE\x01"});
    const std::pair<const char*, const char*> cases[] = {{"Скопировать исходный пакет 11223344...", "28FE01"},
                                                         {"Скопировать исходный пакет 11 22 33 44 ...", "28 FE 01"},
                                                         {"Скопировать отладочную информацию", "0A0B"},
                                                         {"Отмена", "0A0B"}};
    for (const auto& [entry, text] : cases) {
        m_script.Menu(entry);
        QContextMenuEvent click(QContextMenuEvent::Mouse, {5, 5}, m_messages.viewport()->mapToGlobal(QPoint(5, 5)));
        QApplication::sendEvent(m_messages.viewport(), &click);
        EXPECT_EQ(QApplication::clipboard()->text(), text);
    }
}

TEST_F(MainWindow, StaysResponsiveWithAMillionMessages)
{
    m_engine.Messages().SetMaxCount(kMaxMessageCount);
    for (quint32 i = 0; i < kMaxMessageCount; ++i)
        AddMessage({{.n = i % 100}});
    // Counted in processor time, which other programs on the machine do not add to.
    const auto millisecondsFor = [&](const std::function<void()>& change) {
        const std::clock_t start = std::clock();
        change();
        QApplication::processEvents();
        m_window.repaint();
        return (std::clock() - start) * 1000 / CLOCKS_PER_SEC;
    };
    for (const char* object : {"7", ""}) {
        Type(m_window, "objnum32", object);
        EXPECT_LT(millisecondsFor([&] { m_clock.Advance(300ms); }), 1000);
    }
    EXPECT_LT(millisecondsFor([&] { emit m_engine.MessagesChanged(); }), 300);
}

TEST_F(MainWindow, ListsADeviceByItsNewestSocketUntilTheLastOneCloses)
{
    Start();
    DeviceLine older(Kind::Tcp, m_port);
    ASSERT_TRUE(Report(older, {ZoneEvent(12, kZoneViolated, 5)}));
    ASSERT_TRUE(WaitFor([&] { return !m_engine.Devices().empty(); }));
    Find<QTabWidget>(m_window, "tabWidget").setCurrentIndex(1);
    const auto& devices = Find<QTableView>(m_window, "m_CDevicesConnTCP_Model_View");
    const QStringList first = RowTexts(devices, 0);
    EXPECT_EQ(first.mid(0, 5).join('|'), "12|0|0|0|356938035643809");

    DeviceLine newer(Kind::Tcp, m_port);
    ASSERT_TRUE(Report(newer, {ZoneEvent(12, kZoneRestored, 5)}));
    ASSERT_TRUE(WaitFor([&] { return RowTexts(devices, 0)[kWorkingSocket] != first[kWorkingSocket]; }));
    const QStringList second = RowTexts(devices, 0);
    EXPECT_TRUE(second[5].startsWith(QString("127.0.0.1:%1, TCP").arg(newer.LocalPort())));
    EXPECT_EQ(second[kAllSockets], second[kWorkingSocket] + ',' + first[kWorkingSocket]);
    SaveScreenshot(m_window, "receiver-devices");

    older.Close();
    newer.Close();
    EXPECT_TRUE(WaitFor([&] { return devices.rowAt(0) < 0; }));
}

TEST_F(MainWindow, WithoutATrayItStaysReachableUntilTheOperatorExits)
{
    int exits = 0;
    QObject::connect(&m_window, &CMainWindow_ipreceiver::Exited, [&] { ++exits; });
    m_window.close();
    QApplication::processEvents();
    EXPECT_TRUE(m_window.isVisible() && m_window.isMinimized());
    EXPECT_EQ(exits, 0);

    Click(m_window, "mainMenuExit");
    EXPECT_FALSE(m_window.isVisible());
    EXPECT_EQ(exits, 1);
}

TEST_F(MainWindow, AsksBeforeItExitsWithWhatTheStationHasNotTaken)
{
    Start();
    DeviceLine line(Kind::Tcp, m_port);
    ASSERT_TRUE(Report(line, {ZoneEvent(12, kZoneViolated, 5)}));
    ASSERT_TRUE(AwaitText("messages_for_zorvan", "Zorvan3: 1"));
    m_script.Message("не получила сообщений: 1", QMessageBox::No);
    Click(m_window, "mainMenuExit");
    EXPECT_TRUE(m_window.isVisible());
    m_script.Message("пропадут", QMessageBox::Yes);
    Click(m_window, "mainMenuExit");
    EXPECT_FALSE(m_window.isVisible());
}

TEST_F(MainWindow, WithoutAStationAsksOnlyWhileTheOtherReceiverIsAway)
{
    TcpPeer other(false);
    m_settings.station.host.clear();
    m_settings.common.RetrToIpReceiver_ison = true;
    m_settings.common.RetrToIpReceiver_host = "127.0.0.1";
    m_settings.common.RetrToIpReceiver_port = other.Port();
    Start();
    DeviceLine line(Kind::Tcp, m_port);
    ASSERT_TRUE(Report(line, {ZoneEvent(12, kZoneViolated, 5)}));
    ASSERT_TRUE(AwaitText("messages_for_zorvan", "Zorvan3: 1"));
    m_script.Message("пропадут", QMessageBox::No);
    Click(m_window, "mainMenuExit");
    EXPECT_TRUE(m_window.isVisible());

    other.Listen();
    ASSERT_TRUE(WaitFor([&] { return m_engine.StatusSnapshot().otherReceiverConnected; }));
    Click(m_window, "mainMenuExit");
    EXPECT_FALSE(m_window.isVisible());
}

TEST_F(MainWindow, GoesToTheTrayAndComesBackAsItWas)
{
    m_window.tray = true;
    m_window.showMaximized();
    m_window.showMinimized();
    ASSERT_TRUE(WaitFor([&] { return m_window.isHidden(); }));
    ClickTray({QSystemTrayIcon::Context, QSystemTrayIcon::MiddleClick});
    EXPECT_TRUE(m_window.isHidden());

    ClickTray({QSystemTrayIcon::Trigger, QSystemTrayIcon::DoubleClick});
    QApplication::processEvents();
    EXPECT_TRUE(m_window.isVisible() && m_window.isMaximized() && !m_window.isMinimized());
    m_window.close();
    EXPECT_TRUE(m_window.isHidden());
    ClickTray({QSystemTrayIcon::Trigger});
    EXPECT_TRUE(m_window.isVisible());
}

TEST_F(MainWindow, TheAboutBoxHasItsPictureAndVersion)
{
    Click(m_window, "mainMenuAbout");
    auto& box = Find(m_window, "AboutBox");
    EXPECT_TRUE(TextOf(box, "info_label").contains(QRegularExpression(R"(Версия: \d+\.\d+.*\d\d:\d\d:\d\d)")));
    EXPECT_FALSE(Find<QLabel>(box, "label_2").pixmap(Qt::ReturnByValue).isNull() || m_window.windowIcon().isNull());
    SaveScreenshot(box, "receiver-about");
}

} // namespace
