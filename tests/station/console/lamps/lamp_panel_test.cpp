#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/storage/settings_store.h"
#include "station/objects/reload/reload.h"
#include "tests/station/console/lamps/lamp_panel_fixture.h"

#include <QLabel>
#include <QPainter>
#include <QScreen>

namespace {

/// What a person would call the colour.
std::string NameOf(const QColor& color)
{
    if (color.hsvSaturation() < 60)
        return color.value() < 60 ? "black" : color.value() > 245 ? "white" : "grey";
    const int hue = color.hsvHue();
    return hue < 20 || hue > 340 ? "red" : hue < 80 ? "yellow" : hue < 170 ? "green" : hue < 270 ? "blue" : "magenta";
}

class LampLookTest : public LampPanelTest {
protected:
    std::string ColorAt(QPoint point) { return NameOf(panel.grab().toImage().pixelColor(point)); }
    std::string LookOf(quint16 position)
    {
        return ColorAt(PointOf(position)) + " on " + ColorAt(PointOf(position, {0, 100}));
    }
};

TEST_F(LampLookTest, FollowsArmingAlarmFaultAndAcknowledgement)
{
    EXPECT_EQ(LookOf(1), "grey on green");
    Receive(kSecond, kMessArmed, {}, 1);
    EXPECT_EQ(LookOf(1), "green on green");

    Receive(kSecond, kMessZoneAlarm, 2);
    Receive(kSecond, kMessZoneFault, 3);
    EXPECT_EQ(LookOf(1), "white on red");

    journal.safe_LoadNewWatcherMessagesFromBase();
    for (const CJournalElement& row : journal.Rows().UnquitedOfObject(kSecond))
        processor.Acknowledge(row);
    EXPECT_EQ(LookOf(1), "red on blue");
    EXPECT_EQ(LookOf(0), "grey on green");
}

TEST_F(LampLookTest, ASilentImportantObjectBlinks)
{
    for (const s_ObjAddr address : {kSecond, kThird}) {
        Object(address).CHANCTRL_ON = address == kSecond ? kImportantObject : kMostImportantObject;
        s_ObjTimers& timers = *data.m_Objects.m_a_ObjTimers_GetRawPtr(address);
        timers.test.SetEnabled(true);
        timers.test.ForceDue();
    }
    panel.CNewLampDialog_RepaintLamps();

    std::set<std::string> looks;
    for (int second = 0; second < 2; ++second, clock.Advance(1s))
        looks.insert(ColorAt(PointOf(1)) + " " + ColorAt(PointOf(2)));
    EXPECT_EQ(looks, (std::set<std::string>{"red red", "yellow blue"}));
}

TEST_F(LampLookTest, TheStripOnTheScreenKeepsUpWithThePointerAndTheTimers)
{
    // Unlike `grab`, which paints anew, this sees only what the panel has repainted by itself.
    const QRect strip(0, 0, panel.width(), panel.Layout().m_LDtopSpaceForLamps);
    const auto onScreen = [&] {
        QCoreApplication::processEvents();
        return panel.screen()->grabWindow(panel.winId()).copy(strip).toImage();
    };
    s_IntervalReglament& maintenance = data.m_Objects.m_a_ObjTimers_GetRawPtr(kFirst)->reglament;
    QTest::mouseMove(panel.windowHandle(), PointOf(1));
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"another name", [&] { QTest::mouseMove(panel.windowHandle(), PointOf(2)); }},
        {"a new bar",
         [&] {
             maintenance.SetIntervalMinutes(true, 1, false);
             clock.Advance(200ms);
         }},
        {"a full bar", [&] { clock.Advance(1min); }},
    };
    for (const auto& [what, change] : changes) {
        const QImage before = onScreen();
        change();
        const QImage after = onScreen();
        EXPECT_NE(after, before) << what;
        EXPECT_EQ(after, panel.grab(strip).toImage()) << what;
    }
}

TEST_F(LampLookTest, ARedBarWarnsOfLampsBeyondTheEdge)
{
    const QPoint bar(panel.width() / 2 + 5, panel.height() - 3);
    EXPECT_NE(ColorAt(bar), "red");
    Object(kThird).LAMPOS = 3000;
    panel.CNewLampDialog_RepaintLamps();
    EXPECT_EQ(ColorAt(bar), "red");
}

TEST_F(LampLookTest, ZoneSquaresSkipTheZonesThatTheDeviceNeverHas)
{
    data.m_DevTypes.DevTypes_Put({.DEVICE_TYPE = 10, .DEV_ALW_SZ_MASK = 0b10});
    CObjectCondition& object = Object(kFirst);
    object.ma_GZM = 0b00101;
    object.ma_AZM = 0b01100;
    object.ma_BZM = 0b01000;
    object.ZONE_SHUTDOWN_MASK = 0b10010;
    std::vector<std::string> squares;
    for (int slot = 0; slot < 4; ++slot)
        squares.push_back(ColorAt({36 + 18 * slot + 9, 9}));
    EXPECT_EQ(squares, (std::vector<std::string>{"green", "red", "blue", "black"}));
}

TEST(LampPictures, NoTwoLookAlikeEvenAtTheSmallestSize)
{
    std::vector<LampCode> codes{kLampIgnored,       kLampDebtor,   kLampNotAcknowledged,
                                kLampAlarmsIgnored, kLampTestLost, kLampDisarmDelayOver};
    for (LampCode background = kLampNoTrouble; background <= kLampTroubleMarked; background <<= 1) {
        for (LampCode circle = kLampDisarmed; circle <= kLampAlarmMarked; circle <<= 1)
            codes.push_back(background | circle);
    }
    codes.push_back(kLampNoTrouble | kLampArmed | kLampPeriodicsOff);

    QPixmap sheet(6 * 130, 6 * 105);
    sheet.fill(Qt::lightGray);
    QPainter painter(&sheet);
    std::vector<QImage> seen;
    for (const LampCode code : codes) {
        const QImage smallest = CNewLampDialog_DrawLampBitmap(code, 8);
        EXPECT_EQ(std::ranges::count(seen, smallest), 0) << std::hex << code;
        const QPoint corner(int(seen.size()) % 6 * 130, int(seen.size()) / 6 * 105);
        painter.drawImage(corner, CNewLampDialog_DrawLampBitmap(code, 99));
        painter.drawImage(corner + QPoint(106, 0), CNewLampDialog_DrawLampBitmap(code, 11));
        seen.push_back(smallest);
    }
    EXPECT_EQ(NameOf(CNewLampDialog_DrawLampBitmap(kLampBig, 35).pixelColor(9, 9)), "magenta");
    painter.end();
    QLabel window;
    window.setPixmap(sheet);
    window.resize(sheet.size());
    SaveScreenshot(window, "lamps-pictures");
}

TEST_F(LampLookTest, OneAlarmStandsOutOnAFullPanel)
{
    for (quint16 number = 4; number <= 500; ++number) {
        CObjectCondition& object = *data.m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays({number, 1});
        object.LAMPOS = number - 1;
        object.ZONE_BEING_MASK = 0xFF;
        object.Set(ObjectOption::DontShowOffedPeriodics, number % 41 != 0);
        object.m_bIsArmed = number * number % 7 < 4;
        object.bObjectIsIgnored = number % 97 == 0;
        object.Set(LampFlag::MainsDown, number % 53 == 0);
    }
    Object({137, 1}).ma_AZM = 1;
    Object({255, 1}).Set(LampFlag::NotAcknowledged);
    Object(kSecond).NAME = "Магазин «Продукты», ул. Ленина, 5";
    Object(kSecond).ZONE_FIRE_MASK = 0x8;
    Object(kSecond).ZONE_ENTER_MASK = 0x1;
    Object(kSecond).ZONE_PASSAGE_MASK = 0x10;
    Receive(kSecond, kMessArmed, {}, 1);
    Receive(kSecond, kMessZoneAlarm, 2);
    panel.CNewLampDialog_SetCursorToObject(kSecond);
    clock.Advance(200ms);
    SaveScreenshot(panel, "lamps-panel");

    const QImage picture = panel.grab().toImage();
    std::vector<int> red;
    for (quint16 position = 0; position < 500; ++position) {
        if (NameOf(picture.pixelColor(PointOf(position, {15, 50}))) == "red")
            red.push_back(position + 1);
    }
    EXPECT_EQ(red, (std::vector{2, 137, 255}));
}

TEST_F(LampPanelTest, EachFilterShowsExactlyItsObjects)
{
    using enum LampFilter;
    using Change = std::function<void(CObjectCondition&, s_ObjTimers&)>;
    const std::pair<LampFilter, Change> cases[] = {
        {ScheduleViolated, [](auto& object, auto&) { object.m_bTimeTableAlarm = true; }},
        {NotificationsOn, [](auto& object, auto&) { object.m_FeedBackProps.Set(kFbckNotificationsOn, true); }},
        {NotAcknowledged, [](auto& object, auto&) { object.Set(LampFlag::NotAcknowledged); }},
        {InAlarm, [](auto& object, auto&) { object.ma_AZM = 4; }},
        {Faulty, [](auto& object, auto&) { object.ma_BZM = 4; }},
        {BatteryDown, [](auto& object, auto&) { object.Set(LampFlag::BatteryDown); }},
        {MainsDown, [](auto& object, auto&) { object.Set(LampFlag::MainsDown); }},
        {TestLost, [](auto&, auto& timers) { timers.test.ForceDue(); }},
        {ProtectionLost, [](auto&, auto& timers) { timers.protection.ForceDue(); }},
        {PeriodicLost, [](auto&, auto& timers) { timers.protection.ForceDue(); }},
        {TestOff, [](auto&, auto& timers) { timers.test.SetEnabled(false); }},
        {ProtectionOff, [](auto&, auto& timers) { timers.protection.SetEnabled(false); }},
        {ZonesOff, [](auto& object, auto&) { object.ZONE_SHUTDOWN_MASK = 1; }},
        {Debtors, [](auto& object, auto&) { object.Set(ObjectOption::Debtor); }},
        {UnderMaintenance, [](auto&, auto& timers) { timers.reglament.SetIntervalMinutes(true, 60, false); }},
        {Commercial, [](auto& object, auto&) { object.Set(ObjectOption::Commercial); }},
    };
    data.m_Objects.m_a_ConditionsNP_deleteObjectAndLamp(kControlPanelAddr, true);
    const CObjectCondition plain = Object(kFirst);
    for (const auto& [filter, change] : cases) {
        data.m_Objects.ForEach([&, &apply = change](s_ObjAddr address, CObjectCondition& object, s_ObjTimers& timers) {
            object = plain;
            object.LAMPOS = address.NOMER - 1;
            object.bObjectIsIgnored = address == kThird;
            timers = {};
            timers.SetIntervals({.testOn = true, .protectionOn = true}, false);
            if (address != kFirst)
                apply(object, timers);
        });
        panel.SetFilter(filter);
        panel.CNewLampDialog_SetCursorToObject(kSecond);
        EXPECT_EQ(panel.SelectedObject(), kSecond) << int(filter);
        EXPECT_TRUE(panel.windowTitle().startsWith("Объектов: 1 (")) << int(filter);
        panel.CNewLampDialog_SetCursorToObject(kThird);
        EXPECT_EQ(panel.SelectedObject(), s_ObjAddr()) << int(filter);
    }
    panel.SetFilter(NotIgnored);
    EXPECT_EQ(panel.windowTitle(), "Объектов: 2 (фильтр - всё, кр.отключенных)");
    panel.SetFilter(All);
    EXPECT_EQ(panel.windowTitle(), "Объекты: 3 ");
}

TEST_F(LampPanelTest, NamesNobodyBesideTheRowOfAnUnregisteredObject)
{
    panel.CNewLampDialog_SetCursorToObject(kSecond);
    panel.CNewLampDialog_SetCursorToObject({99, 1});
    EXPECT_EQ(panel.SelectedObject(), s_ObjAddr());
}

TEST_F(LampPanelTest, ClicksSelectAnObjectAndFilterTheJournal)
{
    s_ObjAddr described;
    QObject::connect(&panel, &CNewLampDialog::ObjectSelected, [&](s_ObjAddr address) { described = address; });
    ClickSlot(2);
    EXPECT_EQ(described, kThird);

    QTest::mouseDClick(&panel, Qt::LeftButton, {}, PointOf(1));
    EXPECT_EQ(journal.Rows().Filter(), (s_GridObjectFilter{kSecond, true, true}));
    ClickSlot(kEmptySlot);
    EXPECT_FALSE(journal.Rows().Filter().objectOn);
}

TEST_F(LampPanelTest, TheDescriptionFollowsTheHandToTheNextLamp)
{
    s_ObjAddr described;
    QObject::connect(&panel, &CNewLampDialog::ObjectSelected, [&](s_ObjAddr address) { described = address; });
    ModalScript script;
    script.Dialog([&](QWidget&) { EXPECT_EQ(described, kSecond); });
    QTest::mousePress(&panel, Qt::RightButton, {}, PointOf(0));
    QTest::mouseRelease(&panel, Qt::RightButton, {}, PointOf(1));

    ClickSlot(0);
    QMouseEvent secondPress(QEvent::MouseButtonDblClick, PointOf(1), panel.mapToGlobal(PointOf(1)), Qt::LeftButton,
                            Qt::LeftButton, {});
    QCoreApplication::sendEvent(&panel, &secondPress);
    EXPECT_TRUE(journal.Rows().ShowsOnly(kSecond));
    EXPECT_EQ(described, kSecond);
    EXPECT_EQ(panel.SelectedObject(), kSecond);

    script.Menu("Перетаскивание объектов");
    ClickSlot(kEmptySlot, Qt::RightButton);
    ClickSlot(0);
    EXPECT_EQ(described, kFirst);
    ClickSlot(2);
    EXPECT_EQ(described, kFirst);
    EXPECT_EQ(panel.SelectedObject(), kFirst);
}

TEST_F(LampPanelTest, DraggedLampsKeepTheirNewSlotsAfterARestart)
{
    {
        ModalScript script;
        script.Menu("Перетаскивание объектов");
        ClickSlot(kEmptySlot, Qt::RightButton);
    }
    for (const quint16 position : {0, 2, 1, 45, 0})
        ClickSlot(position);
    ClickSlot(7, Qt::RightButton);
    ClickSlot(7);

    ReferenceData restarted;
    ASSERT_TRUE(LoadAllReferenceData(restarted, state, ui));
    for (const auto& [address, position] : {std::pair(kFirst, 2), {kSecond, 45}, {kThird, 0}})
        EXPECT_EQ(restarted.m_Objects.m_a_ConditionsNP_GetRawPtr(address)->LAMPOS, position);
}

TEST_F(LampPanelTest, AClosedMinimisedOrLostPanelComesBack)
{
    EXPECT_FALSE(panel.close());
    EXPECT_FALSE(panel.isVisible());
    EXPECT_TRUE(panel.ComeBack() && panel.isVisible());

    panel.showMinimized();
    EXPECT_TRUE(panel.ComeBack() && !panel.isMinimized());

    panel.move(panel.screen()->geometry().bottomRight() - QPoint(20, 20));
    EXPECT_FALSE(panel.ComeBack()) << "the operator pushed it there";
    emit qApp->screenRemoved(panel.screen());
    EXPECT_TRUE(panel.ComeBack() && panel.screen()->geometry().contains(panel.geometry()));

    panel.move(panel.screen()->geometry().bottomRight() - QPoint(20, 20));
    emit panel.screen()->geometryChanged(panel.screen()->geometry());
    EXPECT_TRUE(panel.ComeBack()) << "its monitor has become smaller";
}

TEST(LampGrid, APointLeadsBackToItsSlotAcrossTheGroupGaps)
{
    const s_LampLayout layout;
    EXPECT_EQ(CNewLampDialog_SlotOrigin(layout, 10), QPoint(133, 62));
    for (const quint16 position : {0, 9, 10, 29, 300, 29999})
        EXPECT_EQ(CNewLampDialog_SlotAtPoint(layout, *CNewLampDialog_SlotOrigin(layout, position) + QPoint(6, 6)),
                  position);
    EXPECT_FALSE(CNewLampDialog_SlotOrigin(layout, 30000));
    EXPECT_FALSE(CNewLampDialog_SlotAtPoint(layout, {20, 30}));
    EXPECT_FALSE(CNewLampDialog_SlotAtPoint(layout, {405, 70}));
}

TEST(LampGrid, TheLayoutComesFromTheFileOrTheOlderStoreAndIsNormalised)
{
    platform::s_RegistryKey(R"(SOFTWARE\_Zorvan2_Settings\Lamps\Properties)").WriteDword("m_LDlampSlotSize", 20);
    EXPECT_EQ(LoadLampLayout().m_LDlampSlotSize, 20);

    const QString file = platform::InstallationPath("settings_LampsProperties.json");
    ASSERT_TRUE(platform::ReplaceFile(
        file, R"({"m_LDZoneSlotSize":40, "m_wLDmaxLampsInLine_nzb":65536, "m_LDlampSlotSize":"x"})"));
    EXPECT_EQ(LoadLampLayout(), (s_LampLayout{.m_wLDmaxLampsInLine_nzb = 100}));
    ASSERT_TRUE(platform::ReplaceFile(file, "[1"));
    EXPECT_EQ(LoadLampLayout(), s_LampLayout{});
}

} // namespace
