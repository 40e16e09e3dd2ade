#include "station/core/object_pictures.h"
#include "station/objects/lamps/lamp_positions.h"
#include "station/objects/storage/bulk_edit.h"
#include "station/objects/storage/object_rows.h"
#include "station/objects/storage/object_save.h"
#include "tests/station/objects/sample_object.h"
#include "tests/support/objects/test_station.h"
#include "tests/support/test_clock.h"

namespace {

using enum ObjectEditOperation;

constexpr s_ObjAddr kShop{12, 1};
constexpr s_ObjAddr kMoved{15, 3};

s_ObjEditRequest Card(TestStation& station, ObjectEditOperation operation, s_ObjAddr address = kShop)
{
    s_ObjEditRequest request(station.data.m_Objects, address, address, ObjectCardMode::Edit, 0);
    request.m_Operation = operation;
    return request;
}

std::optional<OperatorEventCode> Save(TestStation& station, const s_ObjEditRequest& request)
{
    return CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(station.data, station.state, station.ui,
                                                               station.pictures, request);
}

struct ObjectSaveTest : testing::Test {
    TestStation server;
    TestStation client{server, 2};
};

TEST_F(ObjectSaveTest, EveryEditReachesTheOtherWorkstationWithOnePoll)
{
    // All within one millisecond: a change must not be lost for sharing its time with the previous one.
    const TestClock clock;
    const auto expectSameOnBoth = [&](s_ObjAddr address) {
        client.Reload();
        ASSERT_TRUE(client.Object(address));
        EXPECT_EQ(client.Object(address)->Config(), server.Object(address)->Config());
        EXPECT_EQ(client.data.m_Objects.m_a_ObjTimers_GetRawPtr(address)->Intervals(), kSampleIntervals);
        EXPECT_TRUE(client.Object(address)->LAMPOS);
        server.Reload();
    };

    s_ObjEditRequest card = Card(server, Add);
    card.m_Object.Config() = SampleObject(server.data.m_a_SendWays);
    card.m_Timers = kSampleIntervals;
    EXPECT_EQ(Save(server, card), kOperObjectAdded);
    expectSameOnBoth(kShop);

    card = Card(server, Change);
    card.m_Object.m_FeedBackProps.throughObx = false;
    card.m_Object.m_FeedBackProps.cellNumber.clear();
    card.m_Object.m_CItemsList_RESPONSIBLE_PERSON.erase(0);
    card.m_Object.m_CItemsList_IMEI_OF_OBJECT.clear();
    EXPECT_EQ(Save(server, card), kOperObjectChanged);
    expectSameOnBoth(kShop);
    EXPECT_EQ(client.Object(kShop)->m_CItemsList_RESPONSIBLE_PERSON.size(), 1u);

    card = Card(server, Renumber);
    card.m_Addr = kMoved;
    EXPECT_EQ(Save(server, card), kOperObjectChanged);
    expectSameOnBoth(kMoved);
    EXPECT_FALSE(client.Object(kShop));

    EXPECT_EQ(Save(client, Card(client, Delete, kMoved)), kOperObjectDeleted);
    server.Reload();
    EXPECT_FALSE(server.Object(kMoved));
    EXPECT_TRUE(server.ui.Notices().empty());
}

TEST_F(ObjectSaveTest, AnEditOnASlowerClockIsLaterThanAllThatFireMonitoringHasSent)
{
    constexpr TimeKey kSent = 29990101000000000;
    s_ObjEditRequest card = Card(server, Add);
    card.m_Object.m_bFireMonAbsent = false;
    ASSERT_TRUE(Save(server, card));
    server.db.Execute("update OBJECTS set FIREMON_LASTSENT_SERV_UTC=? where NOMER=?", {kSent, kShop.NOMER});

    ASSERT_TRUE(Save(server, Card(server, Change)));
    EXPECT_GT(server.db.QueryInt("select FIREMON_LASTSENT_SERV_UTC from OBJECTS where NOMER=?", {kShop.NOMER}), kSent);
}

TEST_F(ObjectSaveTest, AlarmThatArrivesWhileTheCardIsOpenSurvivesSaveRenumberingAndReload)
{
    server.AddObject(kShop, {}, kSampleIntervals);
    ASSERT_TRUE(m_a_LampPoses_SetObjectPos(server.data, server.state, kShop, 77));
    ASSERT_TRUE(SaveObjectPictureFile(kShop, 1, "plan"));
    server.data.m_Objects.m_a_SnapShot[kShop] = server.data.m_Objects.m_a_SnapShot[kMoved] = {};

    s_ObjEditRequest card = Card(server, Change);
    card.m_Object.NAME = "Склад";
    server.Object(kShop)->ma_AZM = 0x4;
    server.Object(kShop)->m_bIsArmed = true;
    server.Object(kShop)->Set(LampFlag::NotAcknowledged);
    server.data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop)->reglament.SetIntervalMinutes(true, 60, false);
    const ObjectLiveState live = server.Object(kShop)->Live();

    ASSERT_TRUE(Save(server, card));
    server.Reload();
    EXPECT_EQ(server.Object(kShop)->Live(), live);
    EXPECT_EQ(server.Object(kShop)->NAME, "Склад");

    card.m_Operation = Renumber;
    card.m_Addr = kMoved;
    ASSERT_TRUE(Save(server, card));
    server.Reload();
    EXPECT_EQ(server.Object(kMoved)->Live(), live);
    EXPECT_TRUE(server.data.m_Objects.m_a_ObjTimers_GetIsReglamentNow(kMoved));
    EXPECT_EQ(server.db.QueryInt("select LAMPOS from WS_LAM_POS where WS = 1 and NOMER = 15"), 77);
    EXPECT_EQ(m_a_ObjPict_ReadFileToVector(kMoved, 1), "plan");
}

TEST_F(ObjectSaveTest, ObjectThatAClientRenumbersStaysArmedOnTheServer)
{
    const TestClock clock;
    CObjectCondition& shop = server.AddObject(kShop);
    ASSERT_TRUE(m_a_LampPoses_SetObjectPos(server.data, server.state, kShop, 77));
    shop.m_bIsArmed = true;
    shop.ma_AZM = 0x4;
    server.data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop)->reglament.SetIntervalMinutes(true, 60, false);
    const ObjectLiveState live = shop.Live();

    client.Reload();
    s_ObjEditRequest card = Card(client, Renumber);
    card.m_Addr = kMoved;
    card.m_Timers = kSampleIntervals;
    ASSERT_TRUE(Save(client, card));
    server.Reload();
    EXPECT_FALSE(server.Object(kShop));
    EXPECT_EQ(server.Object(kMoved)->Live(), live);
    EXPECT_EQ(server.data.m_Objects.m_a_ObjTimers_GetRawPtr(kMoved)->Intervals(), kSampleIntervals);
    EXPECT_TRUE(server.data.m_Objects.m_a_ObjTimers_GetIsReglamentNow(kMoved));
    EXPECT_EQ(server.db.QueryInt("select LAMPOS from WS_LAM_POS where WS = 1 and NOMER = 15"), 77);

    // A deletion and an addition are no renumbering, even within one millisecond.
    ASSERT_TRUE(Save(client, Card(client, Delete, kMoved)));
    ASSERT_TRUE(Save(client, Card(client, Add)));
    server.Reload();
    EXPECT_FALSE(server.Object(kShop)->m_bIsArmed);
}

TEST_F(ObjectSaveTest, ARenumberedObjectKeepsItsLampAtAClientThatWasClosed)
{
    server.AddObject(kShop);
    client.Reload();
    ASSERT_TRUE(m_a_LampPoses_SetObjectPos(client.data, client.state, kShop, 77));

    s_ObjEditRequest card = Card(server, Renumber);
    card.m_Addr = kMoved;
    ASSERT_TRUE(Save(server, card));
    EXPECT_EQ(TestStation(server, client.state.Workstation()).Object(kMoved)->LAMPOS, 77);
}

TEST_F(ObjectSaveTest, RenumberingIsFollowedThroughFurtherEditsBeforeThePoll)
{
    constexpr s_ObjAddr kMovedAgain{16, 1};
    constexpr s_ObjAddr kStore{20, 1};
    server.AddObject(kStore);
    server.AddObject(kShop).m_bIsArmed = true;
    client.Reload();

    for (const auto& [from, to] : {std::pair(kShop, kMoved), std::pair(kMoved, kMovedAgain)}) {
        s_ObjEditRequest card = Card(client, Renumber, from);
        card.m_Addr = to;
        ASSERT_TRUE(Save(client, card));
        ASSERT_TRUE(Save(client, Card(client, Change, to)));
    }
    // The server still knows the object by its old number when it learns an IMEI.
    ASSERT_TRUE(StoreObjectImeis(server.db, kShop, {}));
    server.Reload();
    EXPECT_FALSE(server.Object(kShop));
    EXPECT_TRUE(server.Object(kMovedAgain)->m_bIsArmed);

    // An edit of all objects ties no deleted object to the next one that is changed.
    ASSERT_TRUE(Save(client, Card(client, Delete, kMovedAgain)));
    ApplyBulkEdit(client.db, {});
    ASSERT_TRUE(Save(client, Card(client, Change, kStore)));
    server.Reload();
    EXPECT_FALSE(server.Object(kStore)->m_bIsArmed);
}

TEST_F(ObjectSaveTest, ARenumberedObjectStaysJoinedToItsParent)
{
    constexpr s_ObjAddr kParent{20, 1};
    constexpr s_ObjAddr kChild{15, 1};
    ObjectConfig parent;
    parent.JOINED_OBJECTZ = "7,12";
    server.AddObject(kParent, parent);
    server.AddObject(kShop).m_bIsArmed = true;
    client.Reload();

    s_ObjEditRequest card = Card(client, Renumber);
    card.m_Addr = kChild;
    ASSERT_TRUE(Save(client, card));
    server.Reload();
    for (TestStation* station : {&client, &server}) {
        EXPECT_EQ(station->Object(kParent)->JOINED_OBJECTZ, NormalizeJoinedObjects("7,15"));
        EXPECT_EQ(station->Object(kChild)->m_ParentObject, kParent);
    }
    EXPECT_TRUE(server.Object(kChild)->m_bIsArmed);

    ASSERT_TRUE(Save(client, Card(client, Delete, kChild)));
    server.AddObject(kChild);
    EXPECT_TRUE(server.Object(kChild)->m_ParentObject.IsNull());
}

TEST_F(ObjectSaveTest, CoordinatesFromTheCompanionOutliveAReloadAndARenumbering)
{
    server.AddObject(kShop);
    client.Reload();
    server.data.m_Objects.m_a_ConditionsNP_OLDNET_MsrvTSR_SetCoord(kShop, 55.75f, 37.5f);
    s_ObjEditRequest card = Card(client, Renumber);
    card.m_Addr = kMoved;
    ASSERT_TRUE(Save(client, Card(client, Change)));
    server.Reload();
    EXPECT_EQ(server.Object(kShop)->CRD_LAT, 55.75f);
    ASSERT_TRUE(Save(client, card));
    server.Reload();
    EXPECT_EQ(server.Object(kMoved)->CRD_LON, 37.5f);
}

TEST_F(ObjectSaveTest, ACardThatWasOpenElsewhereDoesNotBringTheOldNumberBack)
{
    server.AddObject(kShop);
    client.Reload();
    const s_ObjEditRequest stale = Card(client, Change);
    s_ObjEditRequest card = Card(server, Renumber);
    card.m_Addr = kMoved;
    ASSERT_TRUE(Save(server, card));

    EXPECT_EQ(Save(client, stale), std::nullopt);
    EXPECT_TRUE(client.ui.WasTold("другой номер"));
    server.Reload();
    EXPECT_FALSE(server.Object(kShop));
}

TEST_F(ObjectSaveTest, WhatAnotherWorkstationHasJustSavedIsNeitherOverwrittenNorDeleted)
{
    server.AddObject(kShop);
    client.Reload();
    s_ObjEditRequest added = Card(client, Add, kMoved);
    added.m_Object.NAME = "Аптека";
    ASSERT_TRUE(Save(client, added));

    s_ObjEditRequest renumbered = Card(server, Renumber);
    renumbered.m_Addr = kMoved;
    for (const s_ObjEditRequest& card : {Card(server, Add, kMoved), renumbered})
        EXPECT_EQ(Save(server, card), std::nullopt);
    EXPECT_EQ(server.ui.NoticeTexts().filter("уже есть в базе данных").size(), 2);
    server.Reload();
    EXPECT_EQ(server.Object(kMoved)->NAME, "Аптека");

    renumbered.m_Addr = {16, 1};
    ASSERT_TRUE(Save(server, renumbered));
    EXPECT_EQ(Save(client, Card(client, Delete)), std::nullopt);
    EXPECT_TRUE(client.ui.WasTold("другой номер"));
}

TEST_F(ObjectSaveTest, ARequestDoesNotHitAnotherObjectThatHasGotTheNumberSince)
{
    ObjectConfig shop;
    shop.NAME = "Магазин";
    shop.ADDRESS = "ул. Ленина, 5";
    server.AddObject(kShop, shop);
    client.Reload();
    s_ObjEditRequest stale[] = {Card(client, Change), Card(client, Renumber), Card(client, Delete)};
    stale[1].m_Addr = {16, 1};

    s_ObjEditRequest card = Card(server, Renumber);
    card.m_Addr = kMoved;
    ASSERT_TRUE(Save(server, card));
    card = Card(server, Add);
    card.m_Object.NAME = "Аптека";
    card.m_Object.ADDRESS = "пр. Мира, 1";
    ASSERT_TRUE(Save(server, card));
    for (const s_ObjEditRequest& request : stale)
        EXPECT_EQ(Save(client, request), std::nullopt);
    EXPECT_EQ(client.ui.NoticeTexts().filter("другой номер").size(), 3);

    // Under another name it is still the same pharmacy.
    client.Reload();
    const s_ObjEditRequest deletion = Card(client, Delete);
    card = Card(server, Change);
    card.m_Object.NAME = "Аптека 24";
    ASSERT_TRUE(Save(server, card));
    EXPECT_EQ(Save(client, deletion), kOperObjectDeleted);
}

TEST_F(ObjectSaveTest, OfTwoWhoTakeANumberAtOnceOneIsRefused)
{
    Database other;
    other.Open(server.db.Location());
    Transaction adding(other);
    WriteObjectToBase(other, kShop, SampleObject({}), {}, NextChangeTimeInBase(other, WatchedTable::Objects));
    EXPECT_EQ(Save(server, Card(server, Add)), std::nullopt);
    EXPECT_EQ(Save(server, Card(server, Add, kMoved)), kOperObjectAdded) << "another number is free to be saved";
    adding.Commit();
    server.Reload();
    EXPECT_EQ(server.Object(kShop)->NAME, SampleObject({}).NAME);
}

TEST_F(ObjectSaveTest, EditFromAWorkstationWithASlowClockIsRead)
{
    server.AddObject(kShop);
    client.Reload();
    // Written an hour ahead of the client's clock, and so far loaded only by the server.
    server.db.Execute("update OBJECTS set LASTCHANGETIME_UTC = LASTCHANGETIME_UTC + 10000000");
    server.Reload();

    s_ObjEditRequest card = Card(client, Change);
    card.m_Object.NAME = "Склад";
    ASSERT_TRUE(Save(client, card));
    server.Reload();
    EXPECT_EQ(server.Object(kShop)->NAME, "Склад");
}

TEST_F(ObjectSaveTest, RefusedSaveChangesNothing)
{
    const CObjectCondition before = server.AddObject(kShop, SampleObject(server.data.m_a_SendWays));
    for (const ObjectEditOperation operation : {Add, Change, Renumber}) {
        s_ObjEditRequest card = Card(server, operation);
        card.m_Addr = operation == Change ? kShop : kMoved;
        card.m_Object.NAME = QString(101, u'я');
        card.m_Timers = kSampleIntervals;
        EXPECT_EQ(Save(server, card), std::nullopt);
        EXPECT_EQ(server.ui.Notices().back().caption, "Ошибка 2641");
    }
    server.Reload();
    client.Reload();
    EXPECT_EQ(*server.Object(kShop), before);
    EXPECT_EQ(client.Object(kShop)->Config(), before.Config());
    EXPECT_EQ(server.data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop)->Intervals(), ObjectIntervals{});
    EXPECT_FALSE(server.Object(kMoved));

    client.state.m_bConfiguratorVisible = false;
    EXPECT_EQ(Save(client, Card(client, Delete)), std::nullopt);
    EXPECT_TRUE(client.ui.WasTold("нет прав на эту операцию"));
}

} // namespace
