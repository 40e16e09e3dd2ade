#include "station/notify/http/fire_mon_rows.h"
#include "station/objects/lamps/lamp_snapshot.h"
#include "station/objects/storage/object_save.h"
#include "station/runtime/parts/data_refresh.h"
#include "tests/station/runtime/runtime_test.h"

using testing::ElementsAre;

namespace {

constexpr s_ObjAddr kMoved{15, 3};

/// The parameter is the workstation whose operator edits: the running one itself, or one that it learns of by a reload.
class Renumbering : public RuntimeTest, public testing::WithParamInterface<quint8> {
protected:
    Renumbering()
    {
        Start();
        ObjectConfig shop = Shop();
        shop.m_bFireMonAbsent = false;
        shop.FIREMON_ISON = true;
        AddObject(kShop, shop);
    }

    void Edit(
        ObjectEditOperation operation, s_ObjAddr to, const std::function<void()>& beforeReload = [] {})
    {
        s_ObjEditRequest request(data.m_Objects, kShop, kShop, ObjectCardMode::Edit, 0);
        request.m_Operation = operation;
        request.m_Addr = to;
        ReferenceData elsewhere;
        state.m_bConfiguratorVisible = true;
        state.m_configuratorOperator = state.m_curOperator;
        ASSERT_TRUE(CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(GetParam() == 1 ? data : elsewhere, state, ui,
                                                                        runtime.Pictures(), request));
        beforeReload();
        ASSERT_TRUE(runtime.Refresh().ReloadNow());
    }

    CObjectCondition& Object(s_ObjAddr address) { return *data.m_Objects.m_a_ConditionsNP_GetRawPtr(address); }

    std::vector<int> CodesOf(s_ObjAddr address)
    {
        std::vector<int> codes;
        db.ForEach("select MESS_TYPE from MESS_LOG where NOMER=? and RAZDEL=? order by MESSAGE_ID",
                   {address.NOMER, address.RAZDEL}, [&](const Row& row) { codes.push_back(row.Int("MESS_TYPE")); });
        return codes;
    }
};

TEST_P(Renumbering, WhatWaitsForItsTimeHappensUnderTheNewNumber)
{
    data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop)->ignoring.emplace(30s);
    processor.Context().blackListedUsers = {kShop};
    data.m_NewlyViolatedSchedules = {kShop};
    Alarm(kShop, kMessBusError, 241);

    Edit(ObjectEditOperation::Renumber, kMoved);
    Pass(130s);
    EXPECT_THAT(CodesOf(kMoved), testing::UnorderedElementsAre(kSysBlackListedUser, kSysScheduleViolated, kMessBusError,
                                                               kSysAlarmIgnoringEnded));
}

TEST_P(Renumbering, AnOpenAlarmGoesAlongAndTheHistoryStays)
{
    Alarm(kShop, kMessArmed);
    Alarm(kShop, kMessZoneAlarm);
    Alarm(kShop, kMessFire2, 2);
    processor.Acknowledge(*journal.Rows().ItemAtRow(0));
    journal.Rows().SetFilterObject(kShop, true);

    Edit(ObjectEditOperation::Renumber, kMoved);
    Pass(2s);
    EXPECT_THAT(CodesOf(kShop), ElementsAre(kMessArmed));
    EXPECT_THAT(SelectFireMonEvents(db, 0, 0), ElementsAre(testing::Field(&s_FireMonObjectEvent::object, kMoved)));
    EXPECT_TRUE(Object(kMoved).Has(LampFlag::NotAcknowledged));
    EXPECT_TRUE(journal.Rows().ShowsOnly(kMoved));

    CZV3ObjectsList afterACrash;
    ASSERT_TRUE(m_a_SnapShot_FrFile(afterACrash, 1, {}));
    EXPECT_TRUE(afterACrash.m_a_SnapShot.contains(kMoved));

    const auto waiting = journal.Rows().UnquitedOfObject(kMoved);
    ASSERT_EQ(waiting.size(), 1u);
    processor.Acknowledge(waiting.front());
    EXPECT_FALSE(Object(kMoved).Has(LampFlag::NotAcknowledged));
    ASSERT_EQ(journal.BottomRows().Count(), 2);
    Alarm(kMoved, kMessDisarmed);
    EXPECT_EQ(journal.BottomRows().Count(), 0);
}

TEST_P(Renumbering, IsNotTakenForADeletionAfterACommandToTheOldNumber)
{
    Alarm(kShop, kMessArmed);
    Edit(ObjectEditOperation::Renumber, kMoved,
         [this] { processor.ProMes_MakeOperatorEvent(kOperZoneSwitchedOff, kShop, {.zone = 2}); });
    EXPECT_TRUE(Object(kMoved).m_bIsArmed);
}

TEST_P(Renumbering, ADeletedObjectLeavesItsSuccessorOnlyTheRowsToAcknowledge)
{
    Alarm(kShop, kMessZoneAlarm);
    processor.Context().blackListedUsers = {kShop};
    data.m_NewlyViolatedSchedules = {kShop};

    Edit(ObjectEditOperation::Delete, kShop);
    AddObject(kShop, Shop());
    Pass(4s);
    EXPECT_THAT(CodesOf(kShop), ElementsAre(kMessZoneAlarm));
    EXPECT_TRUE(journal.Rows().HasUnquitedOfObject(kShop));
    EXPECT_EQ(journal.BottomRows().Count(), 0);
}

INSTANTIATE_TEST_SUITE_P(AtWorkstation, Renumbering, testing::Values(1, 2));

} // namespace
