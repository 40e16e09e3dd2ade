#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/settings/settings_documents.h"
#include "station/objects/storage/reference_rows.h"
#include "station/runtime/parts/database_upkeep.h"
#include "station/runtime/parts/links/panel_port.h"
#include "tests/station/editors/settings/open_sheet.h"
#include "tests/support/devices/fake_modem.h"
#include "tests/support/free_port.h"
#include "tests/support/windows/screenshot.h"

#include <QDir>
#include <QFontDialog>
#include <QProgressBar>

using testing::ElementsAre;

namespace {

constexpr s_ObjAddr kShop{12, 1};

QByteArray SettingsFiles()
{
    return *platform::ReadFile(platform::InstallationPath(kCommonSettingsFile)) +
           *platform::ReadFile(platform::InstallationPath(kNetworkSettingsFile));
}

} // namespace

TEST_F(SettingsSheet, TabsFollowTheRightsAndTheWorkstation)
{
    const auto tabsFor = [this](quint32 rights, int workstation, Mode mode = Mode::AllSettings) {
        state.m_configuratorOperator.rights = rights;
        settings.SetWorkStation(workstation);
        const CProp_ertiesTabDialog dialog(nullptr, station.runtime, windows, mode);
        settings.SetWorkStation(1);
        QStringList texts;
        for (const auto& tabs = Find<QTabWidget>(dialog, "tabs"); texts.size() < tabs.count();)
            texts << tabs.tabText(texts.size());
        return texts.join('|');
    };
    EXPECT_EQ(tabsFor(kDefaultOperatorRights, 1),
              "Свойства|Объекты|Смещение|Шрифты|Праздн.|Почта и SMS|Обр. связь|Сервисы|Модемы|Брелки|ГБР");
    EXPECT_EQ(tabsFor(C_oper_del | C_objtype_edit | C_net_edit, 1),
              "Свойства|Операторы|Объекты|Смещение|Типы объектов|Шрифты|Праздн.|Сетевые настр.|Брелки|ГБР");
    EXPECT_FALSE(tabsFor(~0u, 2).contains("Модемы"));
    EXPECT_EQ(tabsFor(0, 1, Mode::DatabaseOperations), "Операции с базой");
}

TEST_F(SettingsSheet, FitsTheScreenAndDiscardsWhatWasNotSaved)
{
    const QByteArray files = SettingsFiles();
    const s_ObjGroupsTable groups = data.m_a_ObjGroups;
    OpenSheet();
    EXPECT_LE(sheet->width(), 1270);
    EXPECT_LE(sheet->height(), 960);
    for (int tab = 0; tab < Tabs().count(); ++tab) {
        Tabs().setCurrentIndex(tab);
        QWidget& page = *Tabs().currentWidget();
        SaveScreenshot(*sheet, "settings-" + page.objectName());
        const auto* save = page.findChild<QPushButton*>("save");
        EXPECT_FALSE(save && save->isEnabled()) << page.objectName().toStdString();
        if (const auto* defaults = page.findChild<QPushButton*>("defaults"); defaults && defaults->isEnabled())
            Click(page, "defaults");
    }
    ClickCell(GridOf(Page("network"), "groups"), 4, 0);
    DoubleClickCell(GridOf(Page("network"), "rights"), 1, 2);
    script.Dialog([](QWidget& filter) {
        SetChecked(filter, "schedule", true);
        Click(filter, "ok");
    });
    Click(Page("mailAndSms"), "filter");
    PressKey(Find(Page("common"), "dialProgram"), Qt::Key_Return);
    PressKey(Find(Page("common"), "dialProgram"), Qt::Key_Escape);
    EXPECT_TRUE(sheet->isVisible());

    script.Message("Изменения не сохранены", QMessageBox::No);
    EXPECT_FALSE(sheet->close());
    script.Message("Изменения не сохранены", QMessageBox::Yes);
    EXPECT_TRUE(sheet->close());
    EXPECT_EQ(data.m_a_ObjGroups, groups);
    EXPECT_FALSE(state.m_workstations.AnyEnabled());
    EXPECT_EQ(settings.m_technicsFilter, s_MessFilter());
    EXPECT_TRUE(settings.m_bDontShow_PULT_NE_PODKLU4EN) << "the defaults were only shown";
    EXPECT_TRUE(SettingsFiles() == files);
}

TEST_F(SettingsSheet, CommonValuesAreClampedStoredAndTakeEffect)
{
    QWidget& page = Page("common");
    SetChecked(page, "showUnregistered", true);
    SetChecked(page, "copyOn", true);
    const QString copies = platform::InstallationPath("copies");
    ASSERT_TRUE(platform::MakeFolders(copies));
    for (const auto& [name, text] : std::map<QString, QString>{{"repeatSeconds", "5"},
                                                               {"repeat4p2Seconds", "500"},
                                                               {"ignoreSeconds", "59"},
                                                               {"silenceSeconds", "70000"},
                                                               {"panelCheckSeconds", "3"},
                                                               {"copyCount", "258"},
                                                               {"copyFolder", copies},
                                                               {"journalRemainder", "300"},
                                                               {"journalFolder", R"(C:\\ZORVAN2\\\OLD//LOG)"}})
        Type(page, name, text);
    script.Message("ещё не сохранены");
    Click(page, "copyNow");
    station.Alarm({77, 1});
    Click(page, "save");

    const s_ProgramSettings stored = StoredSettings();
    EXPECT_THAT((std::vector<int>{stored.GetKyrTimeout(), stored.Get4p2Timeout(), stored.GetItsTimeout(),
                                  stored.m_wCounterOfEfirTriggerValue, stored.m_wVPUlost_whenSayFirstTO,
                                  stored.m_rescopy_byMaxNumOfFiles, int(stored.m_dwdLogRemainderValue)}),
                ElementsAre(21, 300, 60, 65535, 30, 255, 300));
    EXPECT_EQ(stored.m_csLogSavePath__, R"(C:\ZORVAN2\OLD/LOG)");
    EXPECT_TRUE(QDir(platform::InstallationPath("OLD/LOG")).exists());
    EXPECT_FALSE(station.runtime.IsRestartPending());
    EXPECT_TRUE(settings.m_nextReserveCopy.isValid());

    station.Alarm({78, 1});
    EXPECT_EQ(station.CountLogged(kMessZoneAlarm), 1);
    Click(page, "copyNow");
    EXPECT_TRUE(WaitFor([&] { return !station.runtime.Upkeep().Copier().IsBusy(); }));
    EXPECT_FALSE(QDir(copies).isEmpty());

    Type(page, "journalFolder", "/proc/nowhere");
    Click(page, "save");
    EXPECT_EQ(TextOf(page, "journalFolder"), s_ProgramSettings::GetDefaultLogFolder());
}

TEST_F(SettingsSheet, ACopyThatFailsSaysWhy)
{
    QWidget& page = Page("common");
    SetChecked(page, "copyOn", true);
    Click(page, "save");
    Click(page, "copyNow");
    EXPECT_TRUE(WaitFor([&] { return station.ui.WasTold("Не задана папка"); }));
}

TEST_F(SettingsSheet, APortThatCannotBeStoredIsNotOpened)
{
    const QString document = platform::InstallationPath(kCommonSettingsFile);
    ASSERT_TRUE(QFile::remove(document) && QDir().mkdir(document));
    Click(Page("common"), "e_comport_PKP_libusb");
    EXPECT_EQ(station.runtime.Panel().Shared().Kind(), e_comport_none);
}

TEST_F(SettingsSheet, SettingsThatCannotBeStoredDoNotComeIntoForce)
{
    const QString document = platform::InstallationPath(kCommonSettingsFile);
    ASSERT_TRUE(QFile::remove(document) && QDir().mkdir(document));
    QWidget& page = Page("feedback");
    SetChecked(page, "server1", true);
    SetChecked(page, "direct", true);
    Select(page, "modemOwner", "ПКП");
    EXPECT_FALSE(IsEnabled(page, "server1"));
    Click(page, "save");
    EXPECT_FALSE(settings.m_bServer1_forFB14);
    EXPECT_TRUE(station.ui.WasTold(kCommonSettingsFile));

    ASSERT_TRUE(QDir().rmdir(document));
    Click(page, "save");
    const s_ProgramSettings stored = StoredSettings();
    EXPECT_TRUE(stored.m_bServer1_forFB14 && stored.m_bInternetIsPriorityFroFB14 && !stored.m_bServer2_forFB14);
    EXPECT_EQ(stored.m_byModemPodkluchenK_comp0_PKP1, 1);
}

TEST_F(SettingsSheet, AnotherJournalSizeStopsTheWorkForTheRestartAloneAndLosesNoWaitingAlarm)
{
    station.AddObject(kShop);
    QWidget& page = Page("common");
    const QString before = TextOf(page, "journalSize");
    Type(page, "journalSize", "999");
    script.Message("требуют перезапуска", QMessageBox::No);
    Click(page, "save");
    EXPECT_TRUE(station.processor.AcceptsDeviceMessages() && sheet->isVisible());
    EXPECT_EQ(TextOf(page, "journalSize"), before);

    Type(page, "journalSize", "999");
    FakeReceiver receiver(settings.m_25server_TCP_port);
    receiver.Send(TestAlarm(kShop));
    script.Message("требуют перезапуска", QMessageBox::Yes);
    Click(page, "save");
    EXPECT_TRUE(station.runtime.IsRestartPending() && windows.workWindowsHidden && !sheet->isVisible());
    EXPECT_TRUE(state.m_phase == Phase::Off);
    EXPECT_EQ(station.CountLogged(kMessZoneAlarm), 1);
    EXPECT_EQ(RunningStation().state.m_settings.m_dwdRowsInWatcherGrid, 1000);
}

TEST_F(SettingsSheet, ThePanelPortOpensAsSoonAsItIsChosen)
{
    PseudoTerminal line("panel");
    s_comport_shared& port = station.runtime.Panel().Shared();
    port.listPorts = [&] { return QStringList{"ttyS9", line.PortName()}; };
    QWidget& page = Page("common");
    Click(page, "e_comport_PKP_libusb");
    EXPECT_TRUE(IsEnabled(page, "programmer") && !IsEnabled(page, "choosePort"));
    Click(page, "noSounds");

    Click(page, "e_comport_com_");
    script.Menu(line.PortName());
    Click(page, "choosePort");
    Select(page, "portSpeed", "9600");
    EXPECT_EQ(port.Settings(), (PanelPortSettings{e_comport_com_, line.PortName(), "9600"}));
    EXPECT_TRUE(WaitFor([&] { return port.openResult && TextOf(page, "portStatus").contains(line.PortName()); }));
    EXPECT_EQ(StoredSettings().m_panelPortName, line.PortName());
    EXPECT_FALSE(StoredSettings().m_bSoundOff);

    // The wait above may have seen the port as it was before the last choice. While a slow machine is still opening it
    // anew, the station refuses a command, and the operator gives it again.
    QByteArray sent;
    EXPECT_TRUE(WaitFor([&] {
        if (station.runtime.Panel().WaitingCommands() == 0)
            Click(page, "setClock");
        return (sent += line.ReadAvailable()).size() > 20;
    }));
}

TEST_F(SettingsSheet, ServicesMoveToTheirNewPortsAndReachOtherWorkstations)
{
    station.AddObject(kShop);
    SecondWorkstation other;
    QWidget& page = Page("services");
    const quint16 port = FreePort();
    Type(page, "receiverPort", QString::number(port));
    Type(page, "feedbackPort", "70000");
    SetChecked(page, "emergencyOn", true);
    Type(page, "emergencyPhone", "  +70001112233 ");
    Select(page, "fireWorkstation", WsNum_ChoiceText(3));
    Type(page, "firePassword", "it's");
    Click(page, "save");

    const s_ProgramSettings stored = StoredSettings();
    EXPECT_EQ(stored.m_25server_listener_udp_port_of_obxetherdet_ForZorlink, 65535);
    EXPECT_EQ(stored.m_SMSforR5T.m_CELL, "+70001112233");
    const s_FireMonConnSetts service = other.Follow().m_FireMonConnSetts.Get();
    EXPECT_EQ(std::pair(service.workstation, service.parPassword), std::pair(quint8(3), QString("it's")));
    FakeReceiver receiver(port);
    receiver.Send(TestAlarm(kShop));
    EXPECT_TRUE(WaitFor([&] { return station.CountLogged(kMessZoneAlarm) == 1; }));

    Click(page, "defaults");
    EXPECT_EQ(TextOf(page, "receiverPort"), "4461");
    EXPECT_EQ(TextOf(page, "firePassword"), "it's");
    EXPECT_EQ(TextOf(page, "cabinetPort"), settings.m_cabinetPort);
}

TEST_F(SettingsSheet, AClientShowsWhatOnlyTheServerSetsInGreyAndKeepsIt)
{
    settings.SetWorkStation(2);
    settings.m_OwnWsRecord.rights = WorkstationRights::All();
    state.m_bConfiguratorVisible = true;
    settings.m_SMSforR5T = {"+70001112233", true};
    settings.m_technicsAddress = "technician@example.org";
    for (const auto& [name, field] : {std::pair("services", "emergencyPhone"), {"mailAndSms", "technicianAddress"}}) {
        QWidget& page = Page(name);
        SaveScreenshot(*sheet, QString("settings-%1-client").arg(name));
        EXPECT_FALSE(IsEnabled(page, field));
    }
    Click(Page("services"), "defaults");
    SetChecked(Page("services"), "cabinetOn", true);
    Click(Page("services"), "save");
    Select(Page("mailAndSms"), "technicianWay", "Выбор по УМОЛЧАНИЮ");
    Click(Page("mailAndSms"), "save");
    const s_ProgramSettings stored = StoredSettings();
    EXPECT_TRUE(stored.m_Cabinet_ison && stored.m_SMSforR5T.m_ON);
    EXPECT_EQ(stored.m_SMSforR5T.m_CELL, "+70001112233");
    EXPECT_EQ(stored.m_technicsAddress, "technician@example.org");
}

TEST(SettingsOfTheBasicEdition, GreyTheServicesThatItLacksAndKeepTheirValues)
{
    RunningStation station{{.edition = Edition::Basic, .fireMonitoring = true}};
    station.Start();
    station.state.m_configuratorOperator = station.state.m_curOperator;
    RecordedWindows windows;
    CProp_ertiesTabDialog sheet(nullptr, station.runtime, windows, CProp_ertiesTabDialog::Mode::AllSettings);
    ShowWindow(sheet);
    QWidget& page = Find(sheet, "services");
    Find<QTabWidget>(sheet, "tabs").setCurrentWidget(&page);
    SaveScreenshot(sheet, "settings-services-basic");
    for (const char* service : {"receiverOn", "cabinetOn", "fireOn"})
        EXPECT_FALSE(Find(page, service).isEnabled()) << service;

    ModalScript script;
    script.Message("МЧС может не получить СМС");
    SetChecked(page, "emergencyOn", true);
    Click(page, "save");
    s_ProgramSettings stored;
    ASSERT_TRUE(stored.SaveLoadJson(false));
    EXPECT_TRUE(stored.m_SMSforR5T.m_ON && stored.m_IPReceiv_On);
}

TEST_F(SettingsSheet, AModemShowsItsSignalAndBalanceWhileAlarmsArrive)
{
    station.AddObject(kShop);
    FakeModem modem;
    QWidget& page = Page("modems");
    Find<QLineEdit>(page, "foundPort").setText(modem.PortName());
    Click(page, "takePort");
    Type(page, "ussdCode", "*102#");
    Select(page, "period", "в среду");
    script.Message("ещё не сохранены");
    Click(page, "askBalance");
    Click(page, "save");
    EXPECT_EQ(StoredSettings().m_AutoAskBalansInfo.m_period, 4);
    EXPECT_TRUE(WaitFor([&] { return Find<QProgressBar>(page, "signal").value() == 53; }));
    SaveScreenshot(*sheet, "settings-modems");

    // The operator's network answers only once the alarm is in the journal.
    FakeReceiver receiver(settings.m_25server_TCP_port);
    receiver.SendStatus();
    modem.script["AT+CUSD"] = {"OK"};
    platform::Timer sendAlarm([&] { receiver.Send(TestAlarm(kShop)); });
    platform::Timer answer([&] {
        EXPECT_FALSE(sheet->close());
        if (modem.received.contains("*102*1#") && station.CountLogged(kMessZoneAlarm) == 1)
            modem.Say("\r\n+CUSD: 0,\"00310030\",72\r\n");
    });
    sendAlarm.StartOnce(0ms);
    answer.Start(200ms);
    Click(page, "askBalance");
    EXPECT_EQ(TextOf(page, "balance"), "10");
}

TEST_F(SettingsSheet, FontsAndRowHeightsApplyAtOnce)
{
    QWidget& page = Page("fonts");
    EXPECT_EQ(TextOf(page, "objectsHeight"), "18");
    Type(page, "journalHeight", "500");
    Click(page, "journalHeightApply");
    EXPECT_EQ(TextOf(page, "journalHeight"), "100");

    script.Dialog([](QWidget& window) { dynamic_cast<QFontDialog&>(window).reject(); });
    Click(page, "journalFont");
    EXPECT_TRUE(windows.fonts.empty());

    // The chooser opens on the font that stands in for one which is not installed.
    QFont& font = windows.fonts[StationFont::ObjectsTable] = QFont("No Such Font");
    const QString drawn = QFontInfo(font).family();
    script.Dialog([](QWidget& window) { dynamic_cast<QFontDialog&>(window).accept(); });
    Click(page, "objectsFont");
    EXPECT_EQ(font.family(), drawn);
}

TEST_F(SettingsSheet, ForcedAcknowledgementNeedsTheRightAndTouchesOnlyWaitingRows)
{
    station.AddObject(kShop);
    for (const quint16 zone : {1, 2, 3})
        station.Alarm(kShop, kMessZoneAlarm, zone);
    station.processor.Acknowledge(station.journal.Rows().UnquitedOfObject(kShop).front());
    const auto countWith = [this](QuitReason reason, int byOperator) {
        return station.db.QueryInt("select count(*) from MESS_LOG where QUIT_REASON=? and OPERID=?",
                                   {reason, byOperator});
    };
    station.journal.NoteCovered();
    station.Alarm(kShop, kMessZoneAlarm, 4);
    QWidget& page = Page("objects");

    state.m_configuratorOperator = {.rights = J_zonez, .number = 7};
    script.Message("Подтвердите").Message("У оператора нет прав");
    Click(page, "forceAcknowledge");
    state.m_configuratorOperator.rights = J_quiting;
    script.Message("Подтвердите", QMessageBox::Cancel);
    Click(page, "forceAcknowledge");
    BreakTable("MESS_LOG");
    script.Message("Подтвердите").Message("Не удалось квитировать");
    Click(page, "forceAcknowledge");
    station.db.Execute("drop trigger BREAK_MESS_LOG");
    EXPECT_EQ(station.journal.Rows().UnquitedCount(), 3);

    script.Message("Подтвердите").Message("после открытия конфигуратора");
    Click(page, "forceAcknowledge");
    EXPECT_EQ(countWith(kQuitForced, 7), 2);
    EXPECT_EQ(countWith(kQuitByOperator, kLastOperatorNumber), 1);
    EXPECT_EQ(station.journal.Rows().UnquitedCount(), 1);
    EXPECT_EQ(station.CountLogged(kOperForcedAcknowledgement), 1);
}

TEST_F(SettingsSheet, AClientNeedsTheConfiguratorAndItsWorkstationsRight)
{
    settings.SetWorkStation(2);
    settings.m_OwnWsRecord.rights = {};
    settings.m_comport_xxxx = PortKindText(e_comport_PKP_libusb);
    EXPECT_TRUE(IsEnabled(Page("common"), "programmer"));
    EXPECT_FALSE(IsEnabled(Page("common"), "e_comport_com_") || IsEnabled(Page("common"), "journalFolder"));

    script.Message("нет прав на эту операцию");
    Click(Page("holidays"), "new");
    script.Message("Подтвердите").Message("нет прав на эту операцию");
    Click(Page("objects"), "forceAcknowledge");
    state.m_bConfiguratorVisible = true;
    script.Message("Подтвердите").Message("у станции нет прав");
    Click(Page("objects"), "forceAcknowledge");
}

TEST_F(SettingsSheet, ARestoreBringsTheOldDataBackAndAsksForARestart)
{
    const QString database = s_DBLocation::Default().path;
    const QString backup = platform::InstallationPath("base.fbk");
    ASSERT_TRUE(SaveKeyFob(station.db, data, 1, "до"));
    OpenSheet(Mode::DatabaseOperations);
    SaveScreenshot(*sheet, "settings-databaseOperations");
    script.File(database).File(backup);
    Click(*sheet, "backup");
    ASSERT_TRUE(SaveKeyFob(station.db, data, 1, "после"));

    for (const char* command : {"backup", "restore"}) {
        script.Dialog(
            [this](QWidget&) { EXPECT_TRUE(station.processor.AcceptsDeviceMessages()) << "at a file dialog"; });
        Click(*sheet, command);
    }
    EXPECT_TRUE(sheet->isVisible() && station.processor.AcceptsDeviceMessages());

    script.File(backup).File(database).Message(QFileInfo(database).fileName(), QMessageBox::Yes);
    station.ui.WillAnswer(Answer::Yes);
    Click(*sheet, "restore");
    EXPECT_TRUE(station.runtime.IsRestartPending() && !sheet->isVisible());
    EXPECT_EQ(SecondWorkstation().data.m_a_KeyFobs.at(1), "до");
    EXPECT_TRUE(station.runtime.ConfirmExit()) << "the restart waits for no further answer";
}

TEST_F(SettingsSheet, TheStationWorksOnAfterAJournalSaveAndAnOptimisation)
{
    station.AddObject(kShop);
    station.Alarm(kShop);
    station.processor.Acknowledge(station.journal.Rows().UnquitedOfObject(kShop).front());
    OpenSheet(Mode::DatabaseOperations);
    Click(*sheet, "saveJournal");
    EXPECT_EQ(station.CountLogged(kMessZoneAlarm), 0);

    FakeReceiver receiver(settings.m_25server_TCP_port);
    receiver.Send(TestAlarm(kShop));
    Click(*sheet, "optimise");
    EXPECT_FALSE(QDir(platform::InstallationPath("BASE")).entryList({"*_old*"}).isEmpty());
    EXPECT_TRUE(sheet->isVisible() && !windows.configuratorHidden && !windows.lampPanelHidden);
    EXPECT_TRUE(WaitFor([&] { return station.CountLogged(kMessZoneAlarm) == 1; }));
}
