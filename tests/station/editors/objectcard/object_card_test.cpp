#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/pictures/picture_store.h"
#include "station/editors/objectcard/object_card.h"
#include "station/editors/objectcard/zones/zone_buttons.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"
#include "station/objects/storage/object_save.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"
#include "tests/support/test_clock.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTabWidget>

namespace {

constexpr s_ObjAddr kShop{12, 1};
constexpr s_ObjAddr kBank{13, 1};
constexpr quint16 kContactIdOnTheBus = 30;
constexpr quint32 kAllRights = C_come_in | C_obj_create | C_obj_edit;

struct FakeHost : ObjectCardHost {
    bool Save(const s_ObjEditRequest&) override { return true; }
    bool HasFireMonitoring() const override { return fireMonitoring; }
    void SetLampPanelHidden(bool hidden) override { lampPanelHidden = hidden; }
    void RequestCoordinates(s_ObjAddr) override {}
    void ShowPicture(s_ObjAddr address) override { pictureShown = address; }
    void ExportObject(QWidget*, s_ObjAddr) override {}

    bool fireMonitoring = true;
    bool lampPanelHidden = false;
    s_ObjAddr pictureShown;
};

class ObjectCard : public DatabaseTest {
protected:
    void SetUp() override
    {
        state.m_configuratorOperator.rights = kAllRights;
        ASSERT_TRUE(LoadAllReferenceData(data, state, ui));
    }

    /// Opens a card, lets `work` fill and close it, and saves as the configurator does.
    int RunCard(s_ObjAddr address, ObjectCardMode mode, const std::function<void(QWidget&)>& work)
    {
        s_ObjEditRequest record(data.m_Objects, address, address, mode, kAllRights);
        script.Dialog(work);
        const int result = CObjectEditorDialog(nullptr, context, record).exec();
        if (result != CObjectEditorDialog::Cancelled) {
            EXPECT_TRUE(CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(data, state, ui, pictures, record));
        }
        return result;
    }

    void AddObject(s_ObjAddr address)
    {
        RunCard(address, ObjectCardMode::Add, [](QWidget& card) {
            Find<QComboBox>(card, "objectType").setCurrentIndex(0);
            Click(card, "ok");
        });
    }

    /// Presses a button that opens a dialog and works that dialog.
    void InDialog(QWidget& window, const QString& button, const std::function<void(QWidget&)>& work)
    {
        script.Dialog(work);
        Click(window, button);
    }

    void AddListEntry(QWidget& card, const QString& list, const QString& field, const QString& text)
    {
        InDialog(card, list, [&](QWidget& editor) {
            InDialog(editor, "new", [&](QWidget& entry) {
                Type(entry, field, text);
                Click(entry, "ok");
            });
            Click(editor, "close");
        });
    }

    void ChooseForZone(QWidget& card, const QString& zone, const QString& item)
    {
        script.Menu(item);
        Click(card, zone);
    }

    CObjectCondition& Object(s_ObjAddr address) { return *data.m_Objects.m_a_ConditionsNP_GetRawPtr(address); }

    TestClock clock;
    ScriptedOperator ui;
    ReferenceData data;
    ObjectPictureStore pictures{state.m_settings, ui};
    FakeHost host;
    ObjectCardMemory memory;
    ObjectCardContext context{state, data, pictures, host, memory};
    ModalScript script;
};

void TypeAll(QWidget& window, const std::vector<std::pair<QString, QString>>& texts)
{
    for (const auto& [name, text] : texts)
        Type(window, name, text);
}

void CheckAll(QWidget& window, const QStringList& names)
{
    for (const QString& name : names)
        SetChecked(window, name, true);
}

TEST_F(ObjectCard, AFullListOfZoneEventsTakesNoMoreAndIsSavedWhole)
{
    AddObject(kShop);
    ObjAddEventsList full;
    const s_ObjAddEventPart longest{QString(kItemTextLength, u'я'), 1, 1};
    for (int zone = 1; zone <= 255; ++zone)
        full[quint8(zone)] = {quint8(zone), longest, longest};
    Object(kShop).m_CItemsList_OBJZ_ADD_EVE_NEW = full;

    RunCard(kShop, ObjectCardMode::Edit, [&](QWidget& card) {
        InDialog(card, "zoneEvents", [&](QWidget& editor) {
            script.Message("Таблица переполнена");
            Click(editor, "new");
            Click(editor, "close");
        });
        Click(card, "ok");
    });
    ReferenceData restarted;
    ASSERT_TRUE(LoadAllReferenceData(restarted, state, ui));
    EXPECT_EQ(restarted.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop)->m_CItemsList_OBJZ_ADD_EVE_NEW, full);
}

TEST_F(ObjectCard, EverythingTypedIsInTheDatabaseAndComesBackUnchanged)
{
    const auto fillCard = [&](QWidget& card) {
        Find<QComboBox>(card, "objectType").setCurrentIndex(0);
        Select(card, "importance", "ВАЖНЫЙ объект");
        TypeAll(card, {{"name", "Магазин 'Весна'"},
                       {"address", "ул. Садовая, д. 12"},
                       {"group", "7"},
                       {"protectionSeconds", "900"},
                       {"testMinutes", "60"},
                       {"accessSeconds", "45"},
                       {"entryZones", "3 17–20"},
                       {"commonZones", "4-2, 1"},
                       {"joinedObjects", "101, 102"},
                       {"blackDirect", "2 3;4"},
                       {"blackRelayed", "9"},
                       {"blackUsers", "5"},
                       {"technician", "9"},
                       {"partitionCount", ""},
                       {"fireMonPosition", "55.75°N, 37.62°E"},
                       {"rescueFireText", " Пожар "}});
        Find<QPlainTextEdit>(card, "description").setPlainText("Вход со двора.\nКлючи у сторожа.");
        PressKey(Find(card, "description"), Qt::Key_Escape);
        ASSERT_TRUE(card.isVisible());
        CheckAll(card, {"debtor", "protectionOn", "jSeries", "calmTampers", "showTests", "fireMonOn", "rescueOn"});
        ChooseForZone(card, "zone2", "Входная зона");
        ChooseForZone(card, "zone3", "Пожарная зона");
        ChooseForZone(card, "zone3", "Обязательная для снятия");
        ChooseForZone(card, "zone4", "-Отключить зону-");
        InDialog(card, "editSchedule", [](QWidget& editor) {
            CheckAll(editor, {"on1", "on8"});
            TypeAll(editor, {{"startHour1", "22"}, {"endHour1", "24"}, {"endMinute1", "30"}});
            Click(editor, "ok");
            ASSERT_TRUE(editor.isVisible());
            Type(editor, "endHour1", "6");
            Find<QScrollBar>(editor, "delay").setValue(40);
            SaveScreenshot(editor, "card-schedule-editor");
            Click(editor, "ok");
        });
        script.Message("Объект ещё не добавлен");
        Click(card, "persons");
        Click(card, "apply");
    };
    ASSERT_EQ(RunCard(kShop, ObjectCardMode::Add, fillCard), CObjectEditorDialog::Applied);

    const auto fillLists = [&](QWidget& card) {
        AddListEntry(card, "persons", "name", "Иванова");
        AddListEntry(card, "zoneEvents", "breakText", "Витрина");
        AddListEntry(card, "obx", "text", "Клавиатура");
        InDialog(card, "feedback", [](QWidget& dialog) {
            Click(dialog, "receiver");
            Type(dialog, "ip", "10.0.0.7");
            Click(dialog, "ok");
        });
        InDialog(card, "notifications", [&](QWidget& dialog) {
            CheckAll(dialog, {"on", "used2"});
            Type(dialog, "address2", " 89001112233 ");
            SaveScreenshot(dialog, "card-recipients");
            script.Message("Фильтр пуст, получателю не придёт ничего: 89001112233\n"
                           "Нет способа отправки по адресу: 89001112233");
            Click(dialog, "ok");
        });
        auto& tabs = Find<QTabWidget>(card, "pages");
        for (int page = 0; page < tabs.count(); ++page) {
            tabs.setCurrentIndex(page);
            SaveScreenshot(card, QString("card-window%1").arg(page == 0 ? "" : QString::number(page + 1)));
        }
        Click(card, "ok");
    };
    ASSERT_EQ(RunCard(kShop, ObjectCardMode::Edit, fillLists), CObjectEditorDialog::AppliedAndClosed);
    EXPECT_EQ(memory.page, 5);

    ReferenceData restarted;
    ASSERT_TRUE(LoadAllReferenceData(restarted, state, ui));
    const ObjectConfig stored = *restarted.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop);
    EXPECT_EQ(stored.NAME, "Магазин \"Весна\"");
    EXPECT_EQ(stored.DESCRIBE_, "Вход со двора.\r\nКлючи у сторожа.");
    EXPECT_EQ(std::tie(stored.WORKSTATION, stored.CHANCTRL_ON, stored.TECHNIC_NUM, stored.M_PARTSCOUNT),
              std::tuple(7, 1, 9, 0));
    using enum ObjectOption;
    EXPECT_EQ(stored.m_dwdObjFlags, Debtor | CalmTampers | HardTest | RepeatPeriodicAlarms | UseTechnician);
    EXPECT_EQ(std::tie(stored.ZONE_ENTER_MASK, stored.ZONE_FIRE_MASK, stored.ZONE_ODS_MASK, stored.ZONE_SHUTDOWN_MASK),
              std::tuple(2u, 4u, 4u, 8u));
    EXPECT_EQ(ObjCond_EnterZones17Text(stored), "17-20");
    EXPECT_EQ(stored.JOINED_OBJECTZ, "101,102");
    EXPECT_EQ(std::tie(stored.JOINED_ZONEZ, stored.BLACK_CHANNZ_DIR, stored.BLACK_CHANNZ_RET),
              std::tuple(0xFu, 0x1Cu, 0x200u));
    EXPECT_EQ(stored.m_TimeTable.Day(DayType::Monday), (s_SecurityScheduleDay{true, 22 * 60, 6 * 60 + 30, 40}));
    EXPECT_EQ(stored.FIREMON_LONGITUDE, "37.620000");
    EXPECT_EQ(stored.SMSR5T_F_TEXT, "Пожар");
    EXPECT_TRUE(stored.SMSR5T_F_ON && restarted.m_a_SendWays.contains(stored.SMSR5T_SENDWAY))
        << "no fire would be told";
    EXPECT_EQ(stored.m_CItemsList_RESPONSIBLE_PERSON.at(0).NAME, "Иванова");
    EXPECT_EQ(stored.m_CItemsList_OBJZ_ADD_EVE_NEW.at(1).onBreak.text, "Витрина");
    EXPECT_EQ(stored.OBX.at(0).text, "Клавиатура");
    EXPECT_EQ(stored.m_FeedBackProps.ipAddress, 0x0A000007u);
    EXPECT_EQ(stored.m_FeedBackProps.recipients[1].address, "89001112233");
    EXPECT_EQ(restarted.m_Objects.m_a_ObjTimers_GetRawPtr(kShop)->Intervals(),
              (ObjectIntervals{false, 60, true, 900, 45}));

    ObjectConfig before = Object(kShop);
    RunCard(kShop, ObjectCardMode::Edit, [](QWidget& card) { Click(card, "ok"); });
    before.FIREMON_LASTSENT_SERV_UTC = Object(kShop).FIREMON_LASTSENT_SERV_UTC; // Every save stamps it.
    EXPECT_TRUE(Object(kShop).Config() == before);
}

TEST_F(ObjectCard, ARefusedCardChangesNothing)
{
    AddObject(kShop);
    AddObject(kBank);
    s_ObjEditRequest record(data.m_Objects, kShop, kShop, ObjectCardMode::Edit, kAllRights);
    CObjectEditorDialog card(nullptr, context, record);
    ShowWindow(card);
    TypeAll(card, {{"name", "Другое имя"}, {"testMinutes", "5"}});
    const std::tuple<QString, QString, QString> cases[] = {
        {"number", "65537", "номер объекта должен быть = 1...16000"},
        {"number", "13", "объект 13 / 1  уже есть в базе данных"},
        {"partition", "257", "раздел объекта должен быть = 1...16"},
        {"group", "51", "задайте группу объекта от 1 до 50"},
        {"address", QString(101, u'1'), "сократите текст до 100 знаков"},
        {"accessSeconds", "1", "задержка на снятие"},
        {"technician", "0", "задайте номер техника от 1 до 32"},
        {"partitionCount", "17", "задайте количество разделов от 0 до 16"},
        {"fireMonPosition", "55,75 37,62", "широту и долготу"},
        {"fireMonPosition", "55°45'20.9\"N 37°37'03.6\"E", "широту и долготу"},
        {"fireMonPosition", "55°\u00A045' 37°\u00A037'", "широту и долготу"},
        {"commonZones", "1 2", "перечислите общие зоны"},
        {"commonZones", "17", "перечислите общие зоны"},
        {"joinedObjects", "101,102,103,104", "не больше трёх"},
    };
    for (const auto& [field, text, refusal] : cases) {
        const QString good = TextOf(card, field);
        Type(card, field, text);
        script.Message(refusal);
        Click(card, "ok");
        EXPECT_EQ(card.focusWidget(), &Find(card, field));
        EXPECT_TRUE(Find(card, field).isVisible());
        Type(card, field, good);
    }
    Type(card, "number", "14");
    script.Message("изменить номер объекта на 14 / 1", QMessageBox::No);
    Click(card, "ok");

    EXPECT_TRUE(card.isVisible());
    EXPECT_FALSE(host.lampPanelHidden);
    EXPECT_TRUE(record.m_Object == Object(kShop));
    for (const s_ObjAddr address : {kShop, kBank})
        EXPECT_EQ(data.m_Objects.m_a_ObjTimers_GetRawPtr(address)->Intervals(), ObjectIntervals{});

    script.Message("Объекта 12 / 1 больше не будет", QMessageBox::Yes);
    Click(card, "ok");
    EXPECT_EQ(record.m_Operation, ObjectEditOperation::Renumber);
    EXPECT_EQ(record.m_Addr, (s_ObjAddr{14, 1}));
}

TEST_F(ObjectCard, WhatArrivesWhileTheCardIsOpenSurvivesTheSave)
{
    AddObject(kShop);
    Object(kShop).bObjectIsIgnored = true;
    Object(kShop).ZONE_SHUTDOWN_MASK = 0b0011;
    const QUuid way = QUuid::createUuid();
    data.m_a_SendWays[way] = {.m_GUID = way, .m_defaultness = e_defaultness_UserSet};
    Object(kShop).SMSR5T_SENDWAY = way;
    RunCard(kShop, ObjectCardMode::Edit, [&](QWidget& card) {
        EXPECT_EQ(TextOf(card, "coordinates"), "Коодинаты не определены");
        Object(kShop).ma_AZM = 0x4;
        Object(kShop).bObjectIsIgnored = false;
        data.m_a_SendWays.erase(way);
        Object(kShop).ZONE_SHUTDOWN_MASK = 0b1010; // From a lamp panel: zone 1 on, zone 4 off.
        ChooseForZone(card, "zone5", "-Отключить зону-");
        Object(kShop).Set(LampFlag::NotAcknowledged);
        data.m_Objects.m_a_ConditionsNP_OLDNET_MsrvTSR_SetCoord(kShop, 55.75f, 37.5f);
        clock.Advance(500ms);
        QCoreApplication::processEvents();
        EXPECT_EQ(TextOf(card, "coordinates"), "Д:37.500000   Ш:55.750000");
        Type(card, "name", "Аптека");
        Click(card, "apply");
    });
    EXPECT_EQ(Object(kShop).NAME, "Аптека");
    EXPECT_EQ(Object(kShop).ma_AZM, 0x4u);
    EXPECT_FALSE(Object(kShop).bObjectIsIgnored);
    EXPECT_EQ(Object(kShop).ZONE_SHUTDOWN_MASK, 0b11010u);
    EXPECT_TRUE(Object(kShop).Has(LampFlag::NotAcknowledged));
    EXPECT_EQ(Object(kShop).CRD_LAT, 55.75f);
    EXPECT_EQ(Object(kShop).SMSR5T_SENDWAY, way) << "without a way no fire would be told";

    RunCard(kShop, ObjectCardMode::Edit, [&](QWidget& card) {
        Object(kShop).bObjectIsIgnored = true; // A client's picture may be older than its own last save.
        Click(card, "apply");
    });
    EXPECT_FALSE(Object(kShop).bObjectIsIgnored);
}

TEST_F(ObjectCard, ListsAndPicturesWaitForTheSavedTypeAndNumber)
{
    AddObject(kShop);
    const QString picture = platform::InstallationPath("plan.png");
    ASSERT_TRUE(QImage(2, 2, QImage::Format_RGB32).save(picture));
    const QString scan = platform::InstallationPath("scan.pdf");
    ASSERT_TRUE(platform::ReplaceFile(scan, "%PDF-1.4"));
    RunCard(kShop, ObjectCardMode::Edit, [&](QWidget& card) {
        auto& types = Find<QComboBox>(card, "deviceType");
        ComboSelectByItemData(&types, kDeviceType4p2);
        EXPECT_FALSE(Find(card, "persons").isEnabled());
        ComboSelectByItemData(&types, kContactIdOnTheBus);
        EXPECT_FALSE(Find(card, "obx").isEnabled());
        ComboSelectByItemData(&types, kDeviceType4p2);
        script.Message("Тип прибора ещё не сохранён").Message("Менялся тип прибора");
        Click(card, "codes4p2");
        Click(card, "feedback");

        script.File(picture).Message("Загружено").Message("Был изменён номер объекта");
        Click(card, "attachPicture");
        Type(card, "number", "14");
        Click(card, "showPicture");
        script.File(scan).Message("не читается как изображение");
        Click(card, "attachPicture");
        PressKey(card, Qt::Key_Return);
        script.Message("Закрыть карточку без них?", QMessageBox::No);
        PressKey(card, Qt::Key_Escape);
        EXPECT_TRUE(card.isVisible());
        script.Message("Закрыть карточку без них?", QMessageBox::Yes);
        PressKey(card, Qt::Key_Escape);
    });
    EXPECT_EQ(host.pictureShown, kShop);
    EXPECT_EQ(m_a_ObjPict_ReadFileToVector(kShop, 0), *platform::ReadFile(picture));
    EXPECT_NE(Object(kShop).DEVICE_TYPE, kDeviceType4p2);
}

TEST_F(ObjectCard, ATypedNumberOrAnEndThatIsTooLongIsNotDroppedWithoutAsking)
{
    AddObject(kShop);
    Object(kShop).ADDRESS = QString(100, u'1');
    RunCard(kShop, ObjectCardMode::Edit, [&](QWidget& card) {
        Type(card, "number", "14");
        script.Message("Закрыть карточку без них?", QMessageBox::No);
        PressKey(card, Qt::Key_Escape);
        Type(card, "number", "12");
        Type(card, "address", QString(101, u'1'));
        script.Message("Закрыть карточку без них?", QMessageBox::Yes);
        PressKey(card, Qt::Key_Escape);
    });
}

TEST_F(ObjectCard, AWrongDeviceTypeThatIsCorrectedLeavesTheZones)
{
    AddObject(kShop);
    Object(kShop).ZONE_FIRE_MASK = 1;
    RunCard(kShop, ObjectCardMode::Edit, [&](QWidget& card) {
        auto& types = Find<QComboBox>(card, "deviceType");
        ComboSelectByItemData(&types, kDeviceType4p2);
        ComboSelectByItemData(&types, Object(kShop).DEVICE_TYPE);
        Click(card, "apply");
    });
    EXPECT_EQ(Object(kShop).ZONE_FIRE_MASK, 1u);
}

TEST_F(ObjectCard, WhatAColleagueRenumbersMeanwhileGetsNeitherAPictureNorALostLink)
{
    AddObject(kShop);
    RunCard(kShop, ObjectCardMode::Edit, [](QWidget& card) {
        TypeAll(card, {{"name", "Магазин"}, {"address", "ул. Ленина, 5"}, {"joinedObjects", "101,102"}});
        Click(card, "apply");
    });
    RunCard(kShop, ObjectCardMode::Edit, [&](QWidget& card) {
        Object(kShop).JOINED_OBJECTZ = "201,102";
        Click(card, "apply");
    });
    EXPECT_EQ(Object(kShop).JOINED_OBJECTZ, "201,102");

    const QString picture = platform::InstallationPath("plan.bmp");
    ASSERT_TRUE(platform::ReplaceFile(picture, "BM plan"));
    RunCard(kShop, ObjectCardMode::Edit, [&](QWidget& card) {
        script
            .Dialog([&](QWidget& chooser) {
                Object(kShop).NAME = "Аптека";
                Object(kShop).ADDRESS = "пр. Мира, 1";
                Find<QLineEdit>(chooser, "fileNameEdit").setText(picture);
                dynamic_cast<QDialog&>(chooser).accept();
            })
            .Message("Объекта нет в базе");
        Click(card, "attachPicture");
    });
    EXPECT_FALSE(m_a_ObjPict_ReadFileToVector(kShop, 0));
}

TEST_F(ObjectCard, StaysLockedForViewingWithoutTheRightAndForAMissingObject)
{
    AddObject(kShop);
    host.fireMonitoring = false;
    const auto expectLocked = [](QWidget& card) {
        for (const char* name : {"ok", "apply", "persons", "feedback", "connected", "deviceType", "editSchedule"})
            EXPECT_FALSE(Find(card, name).isEnabled()) << name;
        EXPECT_TRUE(Find<QLineEdit>(card, "testMinutes").isReadOnly());
        EXPECT_TRUE(Find<CColoredZone>(card, "zone2").Setting().readOnly);
        EXPECT_EQ(Find<QTabWidget>(card, "pages").count(), 5);
    };
    RunCard(kShop, ObjectCardMode::View, expectLocked);
    RunCard(kShop, ObjectCardMode::Add, expectLocked);
    script.Message("Объект 13/1 Не найден в базе").Message("не указан ТИП ОБЪЕКТА");
    RunCard(kBank, ObjectCardMode::Edit, expectLocked);

    s_ObjEditRequest record(data.m_Objects, kBank, {}, ObjectCardMode::Add, C_come_in);
    CObjectEditorDialog card(nullptr, context, record);
    expectLocked(card);
}

TEST(ZoneRules, TheDeviceHasTheLastWord)
{
    // Zone 1 is always an entry zone, 2 an alarm button, 3 switched off; 4 and 5 are free, the rest do not exist.
    const s_DeviceTypeItem device{.DEVICE_SUB_TYPE = kSubTypePanel,
                                  .DEV_BZ_MASK = 0x1F,
                                  .DEV_ALW_EZ_MASK = 0x1,
                                  .DEV_ALW_SZ_MASK = 0x4,
                                  .DEV_ALW_ABZ_MASK = 0x2};
    s_ObjSimplVars object{.ZONE_FIRE_MASK = 0x29, .ZONE_PASSAGE_MASK = 0x12, .ZONE_ODS_MASK = 0x30};
    ZoneSettings expected;
    expected[0] = {ZoneKind::Entry, false, false, true};
    expected[1] = {ZoneKind::AlarmButton, false, false, true};
    expected[3] = {ZoneKind::Fire, false, false, false};
    expected[4] = {ZoneKind::Passage, false, true, false};
    EXPECT_TRUE(ZonesOfObject(device, object, true) == expected);

    ZoneSettings passages;
    passages.fill({ZoneKind::Passage, false, true, false});
    StoreZones(passages, device, object);
    EXPECT_TRUE(object == (s_ObjSimplVars{.ZONE_BEING_MASK = 0x1F,
                                          .ZONE_ENTER_MASK = 0x1,
                                          .ZONE_SHUTDOWN_MASK = 0x4,
                                          .ZONE_ALARM_BUTTON_MASK = 0x2,
                                          .ZONE_PASSAGE_MASK = 0x18,
                                          .ZONE_ODS_MASK = 0x1F}));
    StoreZones(passages, {}, object);
    EXPECT_TRUE(object == s_ObjSimplVars{});
}

} // namespace
