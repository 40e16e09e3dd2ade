#include "station/events/actions/operator_actions.h"
#include "station/events/commands/lamp_commands.h"
#include "station/events/journal/acknowledgement_refresh.h"
#include "station/objects/reload/reload.h"
#include "tests/support/events/processing_station.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr s_ObjAddr kShop{12, 1};

class OperatorActions : public EventsTest {
protected:
    void Command(OperatorEventCode code, const OperatorEventDetails& details = {})
    {
        processor.ProMes_MakeOperatorEvent(code, kShop, details);
    }

    CObjectCondition& shop = AddObject(kShop, {}, {.testOn = true, .protectionOn = true});
    s_ObjTimers& timers = *data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop);
};

TEST_F(OperatorActions, StoredCommandsReachTheOtherWorkstationsAndTakeEffect)
{
    ProcessingStation client(*this, 2);
    clock.Advance(1s);
    Command(kOperZoneSwitchedOff, {.zone = 5});
    Command(kOperZoneSwitchedOff, {.zone = 32});
    Command(kOperZoneSwitchedOff, {.zone = 1});
    Command(kOperZoneSwitchedOff, {.zone = 40});
    Command(kOperZoneSwitchedOn, {.zone = 1});
    Command(kOperTamperIgnoringOn);
    Command(kOperRadioBatteryIgnoringOn);
    Command(kOperRadioBatteryIgnoringOff);
    EXPECT_EQ(shop.ZONE_SHUTDOWN_MASK, 0x80000010u);

    ASSERT_TRUE(PollAndReloadTables(client.data, client.state, client.ui));
    const CObjectCondition& seen = *client.data.m_Objects.m_a_ConditionsNP_GetRawPtr(kShop);
    EXPECT_EQ(seen.ZONE_SHUTDOWN_MASK & 0xFFFF, 0x10u);
    EXPECT_TRUE(seen.Has(ObjectOption::CalmTampers));
    EXPECT_FALSE(seen.Has(ObjectOption::CalmRadioBatteries));

    Receive(kShop, kMessZoneAlarm, 5);
    EXPECT_EQ(outputs.sirens, 0);
}

TEST_F(OperatorActions, ACommandThatCannotBeStoredIsReportedAndNotCarriedOut)
{
    Database editor;
    editor.Open(db.Location());
    const Transaction editing(editor);
    editor.Execute("update OBJECTS set NAME='занят'");

    Command(kOperZoneSwitchedOff, {.zone = 5});
    EXPECT_TRUE(ui.WasTold("Команда не выполнена"));
    EXPECT_EQ(shop.ZONE_SHUTDOWN_MASK, 0u);
    EXPECT_THAT(StoredCodes(), IsEmpty());
}

TEST_F(OperatorActions, SetTheLampAndEndLosses)
{
    for (const auto& [on, off, flag] : {std::tuple{kOperMainsLost, kOperMainsRestored, LampFlag::MainsDown},
                                        {kOperBatteryLow, kOperBatteryRestored, LampFlag::BatteryDown},
                                        {kOperFireSet, kOperFireCleared, LampFlag::Fire}}) {
        Command(on);
        EXPECT_TRUE(shop.Has(flag)) << on;
        Command(off);
        EXPECT_FALSE(shop.Has(flag)) << off;
    }
    shop.ma_AZM = shop.ma_BZM = 0b11;
    Command(kOperZoneRestored, {.zone = 2});
    EXPECT_EQ(shop.ma_AZM | shop.ma_BZM, 1u);

    for (const auto& [code, testLost, protectionLost] : {std::tuple{kOperTestRestored, false, true},
                                                         {kOperProtectionRestored, true, false},
                                                         {kOperArmed, false, false}}) {
        timers.test.ForceDue();
        timers.protection.ForceDue();
        Command(code);
        EXPECT_EQ(timers.test.IsDue(), testLost) << code;
        EXPECT_EQ(timers.protection.IsDue(), protectionLost) << code;
    }
    EXPECT_TRUE(StoredRows().back().wasArmed);
}

TEST_F(OperatorActions, AFireSetAtAClientIsToldToTheEmergencyServiceByTheServerAlone)
{
    state.m_settings.m_SMSforR5T.m_ON = shop.SMSR5T_ON = shop.SMSR5T_F_ON = true;
    shop.SMSR5T_SENDWAY = QUuid::createUuid();
    ProcessingStation client(*this, 2);
    for (const bool on : {true, false})
        LampCommands(client.processor, kShop).SetFire(on);
    TakeCopiesFrom(client);
    EXPECT_THAT(client.outputs.notifications, IsEmpty());
    EXPECT_THAT(outputs.notifications, SizeIs(1));
}

TEST_F(OperatorActions, MaintenanceSilencesAnObjectUntilItsTimeOrAnArmingInsideTheArmedHours)
{
    Command(kOperMaintenanceOn, {.value = 10});
    clock.Advance(9min);
    Receive(kShop, kMessZoneAlarm, 1);
    EXPECT_EQ(outputs.sirens, 0);
    clock.Advance(61s);
    Receive(kShop, kMessZoneAlarm, 2);
    EXPECT_EQ(outputs.sirens, 1);

    Command(kOperMaintenanceOn, {.value = 10});
    Receive(kShop, kMessArmed, {}, 1);
    EXPECT_TRUE(timers.reglament.IsRunning());
    for (s_SecurityScheduleDay& day : shop.m_TimeTable.days)
        day.on = true;
    Receive(kShop, kMessArmed, {}, 2);
    EXPECT_FALSE(timers.reglament.IsRunning());

    Command(kOperDisarmed);
    Command(kOperMaintenanceOn, {.value = 10});
    Receive(kShop, kMessProtectionPeriodic);
    EXPECT_TRUE(shop.m_bIsArmed && timers.reglament.IsRunning());
    shop.DEVICE_TYPE = kDeviceType4p2;
    shop.F_4P2[1] = {.text = "Взят", .action = 2};
    Receive(kShop, kMessCode4p2, 1);
    EXPECT_FALSE(timers.reglament.IsRunning());
}

TEST_F(OperatorActions, SpecialSymbolsAreHiddenAndShownOnTheChosenLamps)
{
    AddObject({13, 1}, [](ObjectConfig& object) { object.ZONE_SHUTDOWN_MASK = 1; },
              {.testOn = true, .protectionOn = true});
    AddObject({14, 1}, {}, {.testOn = true});
    const std::pair<SpecialSymbolsCommand, const char*> steps[] = {
        {kHideWhereZonesOff, "13"}, {kHideWherePeriodicsOff, "13 14"}, {kShowWhereZonesOff, "14"},
        {kHideOnAll, "12 13 14"},   {kShowWherePeriodicsOff, "12 13"}, {kShowOnAll, ""},
    };
    for (const auto& [command, hidden] : steps) {
        processor.ProMes_MakeOperatorEvent(command < kShowOnAll ? kOperSpecialSymbolsHidden : kOperSpecialSymbolsShown,
                                           {}, {.value = command});
        QStringList inMemory;
        QStringList stored;
        for (const Row& row : db.Query("select NOMER, HIDE_SPECIAL_SYMB from OBJECTS where RAZDEL=1 order by NOMER")) {
            if (data.m_Objects.m_a_ConditionsNP_GetRawPtr({quint16(row.Int(0)), 1})
                    ->Has(ObjectOption::HideSpecialSymbols))
                inMemory << row.Text(0);
            if (row.Bool(1))
                stored << row.Text(0);
        }
        EXPECT_EQ(inMemory.join(' '), hidden) << command;
        EXPECT_EQ(stored.join(' '), hidden) << command;
    }
}

TEST_F(OperatorActions, TheRefreshSetsTheRedLampsOrLeavesThemAsTheyAre)
{
    CObjectCondition& garage = AddObject({13, 1});
    CObjectCondition& foreign = AddObject({14, 1}, [](ObjectConfig& object) { object.WORKSTATION = 9; });
    data.m_a_ObjGroups.ObjGroups_ParseGroup(9, "3|");
    for (const quint16 number : {12, 13, 14})
        Receive({number, 1}, kMessZoneAlarm, 1);
    db.Execute("update MESS_LOG set QUIT_REASON=1 where NOMER=12");

    QString mark;
    ASSERT_TRUE(safe_RefreshObjectQuiting_ID(state, data, mark));
    EXPECT_FALSE(shop.Has(LampFlag::NotAcknowledged));
    EXPECT_TRUE(garage.Has(LampFlag::NotAcknowledged));
    EXPECT_FALSE(foreign.Has(LampFlag::NotAcknowledged));

    db.Reopen();
    db.Execute("drop procedure pr_GET_QUITING_REFRESH_LIST");
    EXPECT_FALSE(safe_RefreshObjectQuiting_ID(state, data, mark).Reason().isEmpty());
    EXPECT_TRUE(garage.Has(LampFlag::NotAcknowledged));
}

} // namespace
