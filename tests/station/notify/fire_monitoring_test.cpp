#include "platform/storage/installation.h"
#include "station/core/json.h"
#include "station/database/maintenance.h"
#include "station/notify/fire_monitoring.h"
#include "station/notify/http/fire_mon_rows.h"
#include "station/objects/event_sink.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"
#include "tests/support/notify/http_server.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"
#include "tests/support/station/work_phase.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QElapsedTimer>
#include <QFile>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr TimeKey kNewYear = 20200101000000000;

bool IsAnySetAside()
{
    return QFile::exists(platform::InstallationPath("fire_monitoring_refused.json"));
}

class FireMonitoringTest : public DatabaseTest, public SystemEventSink {
protected:
    FireMonitoringTest()
    {
        EnterWork(state);
        AssignExchangeTo(kServerWorkstation);
        service.answer = [this](const HttpRequest& request) { return Answer(request); };
        fireMon.emplace(state, data, *this, [this](quint8) { return clientConnected; });
    }

    bool AcceptsSystemEvents() const override { return !held; }
    void ProMes_MakeSystemEvent(SystemEventCode code, s_ObjAddr, bool) override { raised.push_back(code); }

    void AssignExchangeTo(quint8 workstation)
    {
        const s_FireMonConnSetts settings{true, workstation, service.Port(), "127.0.0.1"};
        EXPECT_TRUE(SaveToBase(db, settings));
        EXPECT_TRUE(LoadAllReferenceData(data, state, ui));
    }

    HttpAnswer Answer(const HttpRequest& request)
    {
        const Json::Value records = ReadJson(request.body, JsonEncoding::Utf8).value();
        if (!fatalText.isEmpty() && request.body.contains(fatalText)) {
            ++refusals;
            return {fatalStatus};
        }
        for (const Json::Value& record : status == 200 ? records : Json::Value()) {
            if (request.path == "/api/Objs")
                objects.insert(record["object_num"].asInt());
            else if (record.isMember("inc_counter"))
                events.insert(JsonText(record["inc_counter"]).toInt());
        }
        return {status};
    }

    void AddObject(int number, TimeKey time, SqlValue on = 1)
    {
        db.Execute("insert into OBJECTS (NOMER, RAZDEL, FIREMON_ISON, FIREMON_LASTSENT_SERV_UTC, LASTCHANGETIME_UTC) "
                   "values (?, 1, ?, ?, 1)",
                   {number, on, time});
    }

    void AddEvent(int id, TimeKey time, int object = 1, bool meantForService = true)
    {
        db.Execute("insert into MESS_LOG (MESSAGE_ID, NOMER, RAZDEL, DMESSAGE_UTC, FIREMON_IS_FOR, FIREMON_IS_SENT) "
                   "values (?, ?, 1, ?, ?, 0)",
                   {id, object, time, meantForService});
    }

    Row SharedRow() { return db.QueryRow("select * from INTER_WS_SETTS").value(); }
    qint64 MarkedEvents() { return db.QueryInt("select count(*) from MESS_LOG where FIREMON_IS_SENT=1"); }

    /// One second of the station's timers.
    void RunSecond()
    {
        clock.Advance(1001ms);
        fireMon->FireMon_SelectAndMarkSent();
        EXPECT_TRUE(fireMon->CheckSomeChangesInDB_and_Reload(ui));
        RunEventsFor(5ms);
    }

    void RunSeconds(int count)
    {
        while (count-- > 0)
            RunSecond();
    }

    bool RunUntil(const std::function<bool()>& condition)
    {
        return WaitFor([&] {
            RunSecond();
            return condition();
        });
    }

    /// In the station's own time. A second begins only once the service has answered all that the last one asked.
    bool WithinAMinute(const std::function<bool()>& condition)
    {
        for (int second = 0; second < 60 && !condition(); ++second) {
            RunSecond();
            for (std::size_t answered = 0; std::exchange(answered, service.requests.size()) != answered;) {
                clock.Advance(0ms);
                RunEventsFor(5ms);
            }
        }
        return condition();
    }

    void Restart()
    {
        fireMon->Stop();
        fireMon.emplace(state, data, *this, nullptr);
        fireMon->Start();
    }

    TestClock clock;
    LoopbackHttpServer service;
    int status = 200;
    /// The service fails on every request that holds this.
    QByteArray fatalText;
    int fatalStatus = 500;
    int refusals = 0;
    std::multiset<int> objects;
    std::multiset<int> events;
    std::vector<int> raised;
    bool held = false;
    bool clientConnected = false;
    ScriptedOperator ui;
    ReferenceData data;
    std::optional<FireMonitoring> fireMon;
};

} // namespace

TEST_F(FireMonitoringTest, NothingIsLostWhileTheServiceFailsAndNothingIsRepeatedAfterARestart)
{
    fireMon->Start();
    ASSERT_TRUE(RunUntil([&] { return !raised.empty(); }));
    EXPECT_EQ(service.requests.at(0).body, R"([{"password":"","port":"","server":"","status":"PING","username":""}])"
                                           "\n");

    status = 500;
    Transaction filling(db);
    for (int number = 1; number <= 600; ++number)
        AddObject(number, kNewYear + (600 - number) / 7);
    for (int id = 1; id <= 3000; ++id)
        AddEvent(id, kNewYear + id / 300);
    filling.Commit();
    ASSERT_TRUE(RunUntil([&] { return raised.size() == 2 && service.requests.size() > 4; }));
    EXPECT_EQ(MarkedEvents(), 0);

    status = 200;
    ASSERT_TRUE(RunUntil([&] { return objects.size() >= 600 && MarkedEvents() == 3000 && raised.size() == 3; }));
    EXPECT_THAT(raised, ElementsAre(287, 286, 287));

    Restart();
    AddEvent(3001, kNewYear + 100);
    ASSERT_TRUE(RunUntil([&] { return MarkedEvents() == 3001; }));
    EXPECT_EQ(objects.size(), 600u);
    EXPECT_EQ(std::set(objects.begin(), objects.end()).size(), 600u);
    EXPECT_EQ(events.size(), 3001u);
}

TEST_F(FireMonitoringTest, AnObjectWhoseSaveEndedLateIsStillSentAndOnlyOnce)
{
    AddObject(1, kNewYear + 5000);
    fireMon->Start();
    ASSERT_TRUE(RunUntil([&] { return objects.contains(1); }));
    AddObject(2, kNewYear);
    AddObject(3, kNewYear + 6000);
    ASSERT_TRUE(RunUntil([&] { return objects.contains(2) && objects.contains(3); }));
    RunSeconds(5);
    Restart();
    RunSeconds(5);
    EXPECT_THAT(objects, ElementsAre(1, 2, 3));
}

TEST_F(FireMonitoringTest, ARefusedBatchIsSkippedUnmarkedAndEventsAfterAClockChangeStillGo)
{
    AddObject(1, 0);
    AddEvent(1, kNewYear + 500);
    status = 400;
    fireMon->Start();
    ASSERT_TRUE(RunUntil([&] { return !service.requests.empty(); }));

    status = 200;
    AddEvent(2, kNewYear + 500);
    AddEvent(3, kNewYear);
    ASSERT_TRUE(RunUntil([&] { return MarkedEvents() == 2; }));
    EXPECT_THAT(events, ElementsAre(2, 3));

    Restart();
    AddEvent(4, kNewYear);
    ASSERT_TRUE(RunUntil([&] { return MarkedEvents() == 3; }));
    EXPECT_THAT(events, ElementsAre(2, 3, 4));
}

TEST_F(FireMonitoringTest, AFireIsSentAfterARestartAlthoughTheClockHadRunAheadBefore)
{
    AddObject(1, 0);
    AddEvent(1, kNewYear + 10000000000);
    fireMon->Start();
    ASSERT_TRUE(RunUntil([&] { return MarkedEvents() == 1; }));
    status = 503;
    AddEvent(2, kNewYear);
    ASSERT_TRUE(RunUntil([&] { return service.requests.back().body.contains(R"("inc_counter":"2")"); }));
    Restart();
    status = 200;
    ASSERT_TRUE(RunUntil([&] { return MarkedEvents() == 2; }));
    EXPECT_THAT(events, ElementsAre(1, 2));
}

TEST_F(FireMonitoringTest, OnlyARefusalOfTheRecordItselfIsFinal)
{
    AddObject(1, 0);
    fireMon->Start();
    int id = 0;
    for (const int refusal : {401, 403, 404, 408, 413, 429, 302}) {
        status = refusal;
        ++id;
        AddEvent(id, kNewYear + id);
        const std::size_t before = service.requests.size();
        ASSERT_TRUE(RunUntil([&] { return service.requests.size() > before + 3; }));
        status = 200;
        EXPECT_TRUE(RunUntil([&] { return MarkedEvents() == id; })) << refusal;
    }
    for (const int refusal : {400, 409, 422}) {
        status = refusal;
        ++id;
        AddEvent(id, kNewYear + id);
        const QByteArray counter = R"("inc_counter":")" + QByteArray::number(id) + '"';
        const auto attempts = [&] {
            return std::ranges::count_if(service.requests,
                                         [&](auto& request) { return request.body.contains(counter); });
        };
        ASSERT_TRUE(RunUntil([&] { return attempts() == 1; }));
        RunSeconds(5);
        EXPECT_EQ(attempts(), 1) << refusal;
    }
}

TEST_F(FireMonitoringTest, ARecordThatIsRefusedForGoodTakesNoOthersWithIt)
{
    AddObject(1, kNewYear);
    AddObject(13, kNewYear);
    fatalText = R"("object_num":13,)";
    fatalStatus = 400;
    for (int id = 1; id <= 20; ++id)
        AddEvent(id, kNewYear + id, id == 7 ? 13 : 1);
    fireMon->Start();
    ASSERT_TRUE(WithinAMinute([&] { return MarkedEvents() == 19 && !IsAnySetAside(); }));
    EXPECT_TRUE(objects.contains(1));
    const std::vector<FireMonRefusal> told = fireMon->TakeRefusals();
    ASSERT_EQ(told.size(), 1u) << "the card; the event is no fire";
    EXPECT_EQ(told[0].object, (s_ObjAddr{13, 1}));

    const int refusalsSoFar = refusals;
    RunSeconds(5);
    EXPECT_EQ(refusals, refusalsSoFar);
}

TEST_F(FireMonitoringTest, ARefusedFireIsToldOfOnceAndIsNoLossOfTheService)
{
    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_SER_CONNECTED=1");
    AddObject(1, 0);
    AddObject(13, 0);
    fireMon->Start();
    int id = 0;
    const auto told = [&](int refusal, int alarm, std::chrono::milliseconds age) {
        fatalText = R"("object_num":13,)";
        fatalStatus = refusal;
        const TimeKey time = ShiftTimeKey(GetUtcNowTimeKey(), -age);
        Transaction both(db);
        AddEvent(++id, time, 13);
        db.Execute("update MESS_LOG set FIREMON_ALARM=? where MESSAGE_ID=?", {alarm, id});
        AddEvent(++id, time);
        both.Commit();
        EXPECT_TRUE(WithinAMinute([&] { return events.contains(id); }));
        RunSeconds(5);
        return fireMon->TakeRefusals().size();
    };
    EXPECT_EQ(told(400, 501, 0s), 1u);
    EXPECT_EQ(told(422, 501, 50min), 1u);
    EXPECT_EQ(told(422, 501, 2h), 0u) << "nobody should call the fire brigade to it any more";
    EXPECT_EQ(told(409, 501, 0s), 0u) << "the service may have it already";
    EXPECT_EQ(told(400, 506, 0s), 0u) << "no fire";
    EXPECT_THAT(raised, ElementsAre());
    EXPECT_EQ(told(500, 501, 0s), 1u) << "it is tried again and again";
}

TEST_F(FireMonitoringTest, AServiceThatRefusesEverythingIsLostAlsoWhileEventsKeepComing)
{
    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_SER_CONNECTED=1");
    AddObject(1, 0);
    status = 400;
    fireMon->Start();
    for (int id = 1; id <= 15; ++id) {
        AddEvent(id, GetUtcNowTimeKey());
        RunSeconds(2);
    }
    ASSERT_TRUE(RunUntil([&] { return service.requests.size() >= 5; }));
    RunSeconds(2);
    EXPECT_THAT(raised, ElementsAre(286));
}

TEST_F(FireMonitoringTest, EventsThatTheServiceFailsOnBlockNoOthersAndAreTriedUntilTheyGo)
{
    AddObject(1, 0);
    AddObject(13, 0);
    fatalText = R"("object_num":13,)";
    Transaction filling(db);
    for (int id = 1; id <= 2000; ++id)
        AddEvent(id, kNewYear + id / 10, id % 100 == 1 ? 13 : 1);
    filling.Commit();
    fireMon->Start();
    ASSERT_TRUE(WithinAMinute([&] { return MarkedEvents() == 1980; }));

    Restart();
    AddEvent(2001, kNewYear + 500);
    refusals = 0;
    ASSERT_TRUE(WithinAMinute([&] { return MarkedEvents() == 1981 && refusals > 0; }));
    EXPECT_FALSE(events.contains(1));

    fatalText.clear();
    ASSERT_TRUE(RunUntil([&] { return MarkedEvents() == 2001; }));
    Restart();
    AddEvent(2002, kNewYear + 600);
    ASSERT_TRUE(RunUntil([&] { return MarkedEvents() == 2002; }));
    EXPECT_EQ(events.size(), 2002u);
}

TEST_F(FireMonitoringTest, AnEventOnWhichTheServiceHangsUpBlocksNoOthers)
{
    AddObject(1, 0);
    AddObject(13, 0);
    fatalText = R"("object_num":13,)";
    fatalStatus = 100; // "Continue", and then no reply
    AddEvent(1, kNewYear, 13);
    AddEvent(2, kNewYear + 1);
    fireMon->Start();
    ASSERT_TRUE(WithinAMinute([&] { return MarkedEvents() == 1; }));

    fatalText.clear();
    ASSERT_TRUE(RunUntil([&] { return MarkedEvents() == 2; }));
    EXPECT_THAT(events, ElementsAre(1, 2));
}

TEST_F(FireMonitoringTest, AfterARestartASoundEventThatWasSetAsideDoesNotQueueBehindTheFaultyOnes)
{
    AddObject(13, 0);
    AddObject(14, 0);
    Transaction filling(db);
    for (int id = 1; id <= 200; ++id)
        AddEvent(id, kNewYear + id, id < 200 ? 13 : 14);
    filling.Commit();
    fatalText = "inc_counter";
    fireMon->Start();
    ASSERT_TRUE(RunUntil(IsAnySetAside));

    Restart();
    fatalText = R"("object_num":13,)";
    EXPECT_TRUE(WithinAMinute([&] { return MarkedEvents() == 1; }));
}

TEST_F(FireMonitoringTest, EventsThatWaitFollowTheirObjectToItsNewNumber)
{
    AddObject(13, 0);
    ASSERT_TRUE(LoadAllReferenceData(data, state, ui));
    fatalText = R"("object_num":13,)";
    AddEvent(1, kNewYear, 13);
    fireMon->Start();
    ASSERT_TRUE(RunUntil(IsAnySetAside));
    status = 503;
    AddEvent(2, kNewYear + 1, 13);
    ASSERT_TRUE(RunUntil([&] { return service.requests.back().body.contains(R"("inc_counter":"2")"); }));

    ASSERT_TRUE(Objects_RenumberInBase(db, {13, 1}, {14, 1}));
    RunSeconds(3);
    status = 200;
    ASSERT_TRUE(WithinAMinute([&] { return MarkedEvents() == 2; }));
    EXPECT_THAT(events, ElementsAre(1, 2));
}

TEST_F(FireMonitoringTest, AnObjectThatTheServiceFailsOnIsReportedOnceAndGivesWayToItsNextEdit)
{
    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_SER_CONNECTED=1");
    AddObject(1, 0);
    AddObject(13, kNewYear);
    db.Execute("update OBJECTS set NAME='fatal' where NOMER=13");
    fatalText = "fatal";
    fireMon->Start();
    ASSERT_TRUE(RunUntil([&] { return !raised.empty(); }));
    for (int id = 1; id <= 6; ++id) {
        AddEvent(id, kNewYear + id);
        ASSERT_TRUE(RunUntil([&, before = refusals] { return MarkedEvents() == id && refusals > before + 2; }));
    }
    EXPECT_THAT(raised, ElementsAre(286, 287));

    // The refused record does not hide a real loss.
    status = 500;
    ASSERT_TRUE(RunUntil([&] { return raised.size() == 3; }));
    status = 200;

    db.Execute("update OBJECTS set NAME='mended', FIREMON_LASTSENT_SERV_UTC=? where NOMER=13", {kNewYear + 1});
    // A stop before the answer has been read would have the description sent again.
    ASSERT_TRUE(RunUntil([&] { return objects.contains(13) && !IsAnySetAside(); }));
    fatalText.clear();
    Restart();
    AddEvent(7, kNewYear + 7);
    ASSERT_TRUE(RunUntil([&] { return MarkedEvents() == 7; }));
    EXPECT_THAT(objects, ElementsAre(13));
}

TEST_F(FireMonitoringTest, AServiceThatWasWhollyDownGetsItsEventsInOrder)
{
    AddObject(1, 0);
    AddEvent(1, kNewYear);
    status = 503;
    fireMon->Start();
    ASSERT_TRUE(RunUntil([&] { return service.requests.size() > 20; }));
    AddEvent(2, kNewYear + 1);
    ASSERT_TRUE(RunUntil([&] { return service.requests.size() > 40; }));
    for (const HttpRequest& request : service.requests)
        EXPECT_FALSE(request.body.contains(R"("inc_counter":"2")"));

    status = 200;
    EXPECT_TRUE(RunUntil([&] { return MarkedEvents() == 2; }));
}

TEST_F(FireMonitoringTest, AnObjectChangedOnASlowerClockIsStillSelected)
{
    constexpr TimeKey kMark = 29991231235959999;
    AddObject(1, kMark);
    AddObject(2, kNewYear);

    ASSERT_TRUE(Objects_TouchOrDeleteInBase(db, {1, 1}));
    ASSERT_TRUE(Objects_RenumberInBase(db, {2, 1}, {4, 1}));
    const auto selected = SelectFireMonObjects(db, kMark, {});
    ASSERT_EQ(selected.size(), 3u);
    EXPECT_EQ(selected.front().time, 30000101000000000);
}

TEST_F(FireMonitoringTest, ABatchNeverEndsInsideARunOfEqualTimes)
{
    Transaction filling(db);
    for (int number = 1; number <= 1020; ++number)
        AddObject(number, kNewYear + (number <= 490 ? 1 : number <= 1010 ? 2 : 3));

    EXPECT_EQ(SelectFireMonObjects(db, 0, {}).size(), 490u);
    EXPECT_EQ(SelectFireMonObjects(db, kNewYear + 1, {}).size(), 520u);
    EXPECT_EQ(SelectFireMonObjects(db, kNewYear + 2, {}).size(), 10u);
}

TEST_F(FireMonitoringTest, OnlyMonitoredObjectsAreSelectedAndAnEditAfterTheSelectionSurvives)
{
    AddObject(1, kNewYear);
    AddObject(2, kNewYear + 1, 0);
    AddObject(3, kNewYear + 2, std::nullopt);
    AddEvent(1, kNewYear, 1);
    AddEvent(2, kNewYear, 1, false);
    AddEvent(3, kNewYear, 2);
    EXPECT_THAT(SelectFireMonEvents(db, 0, 0), ElementsAre(testing::Field(&s_FireMonObjectEvent::messageId, 1)));

    const auto selected = SelectFireMonObjects(db, 0, {});
    ASSERT_EQ(selected.size(), 2u);
    EXPECT_TRUE(selected[0].on);
    EXPECT_FALSE(selected[1].on);

    db.Execute("update OBJECTS set FIREMON_LASTSENT_SERV_UTC=? where NOMER=1", {kNewYear + 50});
    MarkFireMonObjectsSent(db, selected, kNewYear + 1);
    EXPECT_EQ(SelectFireMonObjects(db, kNewYear + 1, {}).size(), 1u);
}

TEST_F(FireMonitoringTest, ANumberHasTheDescriptionOfItsFirstMonitoredPartitionUntilNoneIsLeft)
{
    using Known = std::map<int, QString>;
    auto known = [&, told = Known(), mark = TimeKey{0}]() mutable {
        for (const s_FireMonObjectDescribe& object : SelectFireMonObjects(db, mark, {})) {
            mark = object.time;
            told.erase(object.object.NOMER);
            if (object.on)
                told[object.object.NOMER] = object.name;
        }
        return told;
    };
    AddObject(12, kNewYear);
    AddObject(13, kNewYear + 1);
    db.Execute("update OBJECTS set NAME=iif(NOMER=12, 'shop', 'flat')");
    ASSERT_TRUE(Objects_RenumberInBase(db, {13, 1}, {12, 2}));
    EXPECT_EQ(known(), (Known{{12, "shop"}}));
    ASSERT_TRUE(Objects_RenumberInBase(db, {12, 1}, {15, 1}));
    EXPECT_EQ(known(), (Known{{12, "flat"}, {15, "shop"}}));
    ASSERT_TRUE(Objects_RenumberInBase(db, {15, 1}, {12, 1}));
    EXPECT_EQ(known(), (Known{{12, "shop"}}));
    db.Execute("update OBJECTS set FIREMON_ISON=0, FIREMON_LASTSENT_SERV_UTC=? where RAZDEL=1",
               {FireMonitoringChangeTime(db, 0)});
    EXPECT_EQ(known(), (Known{{12, "flat"}}));
    ASSERT_TRUE(Objects_TouchOrDeleteInBase(db, {12, 2}));
    EXPECT_EQ(known(), Known());
}

TEST_F(FireMonitoringTest, AnOldDescriptionOfADeletedPartitionDoesNotComeBack)
{
    AddObject(12, kNewYear);
    AddObject(13, kNewYear + 1);
    ASSERT_TRUE(Objects_RenumberInBase(db, {13, 1}, {12, 2}));
    db.Execute("update OBJECTS set NAME='fatal' where NOMER=12 and RAZDEL=1");
    fatalText = "fatal";
    fireMon->Start();
    ASSERT_TRUE(RunUntil(IsAnySetAside));
    ASSERT_TRUE(Objects_TouchOrDeleteInBase(db, {12, 1}));
    EXPECT_TRUE(WithinAMinute([] { return !IsAnySetAside(); }));
}

TEST_F(FireMonitoringTest, TheServerReportsAnAbsentExchangeWorkstationOnceAndGivesItTimeToComeBack)
{
    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_SER_CONNECTED=1");
    AssignExchangeTo(3);
    AddObject(1, kNewYear);
    fireMon->Start();
    for (const int losses : {1, 2}) {
        RunSeconds(50);
        EXPECT_EQ(raised.size(), losses - 1u);
        RunSeconds(60);
        EXPECT_EQ(raised.size(), losses);
        clientConnected = true;
        RunSeconds(11);
        clientConnected = false;
    }
    EXPECT_THAT(raised, testing::Each(286));
    EXPECT_TRUE(service.requests.empty());
}

TEST_F(FireMonitoringTest, AnExchangeThatCannotRunHereIsReportedAsLost)
{
    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_SER_CONNECTED=1");
    fireMon->Start(false);
    RunSeconds(3);
    EXPECT_THAT(raised, ElementsAre(286));
    EXPECT_FALSE(SharedRow().Bool("M_FIREMONITORING_SER_CONNECTED"));

    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_SER_CONNECTED=1");
    ASSERT_TRUE(SaveToBase(db, s_FireMonConnSetts{true, kServerWorkstation}));
    fireMon->Start();
    RunSeconds(3);
    EXPECT_THAT(raised, ElementsAre(286, 286));
}

TEST_F(FireMonitoringTest, WhatChangedWhileTheExchangeWasStoppedIsReportedAfterItsStart)
{
    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_SER_CONNECTED=1");
    status = 500;
    fireMon->Start();
    ASSERT_TRUE(RunUntil([&] { return raised.size() == 1; }));
    status = 200;
    ASSERT_TRUE(RunUntil([&] { return raised.size() == 2; }));

    // As the server does for a client that has dropped off the network.
    fireMon->Stop();
    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_SER_CONNECTED=0");
    fireMon->Start();
    ASSERT_TRUE(RunUntil([&] { return raised.size() == 3; }));
    EXPECT_THAT(raised, ElementsAre(286, 287, 287));
    EXPECT_TRUE(SharedRow().Bool("M_FIREMONITORING_SER_CONNECTED"));
}

TEST_F(FireMonitoringTest, AnExchangeThatWasSwitchedOffWhileConnectedIsNotReportedAsBack)
{
    db.Execute("update INTER_WS_SETTS set M_FIREMONITORING_SER_CONNECTED=1");
    ASSERT_TRUE(SaveToBase(db, s_FireMonConnSetts{false, kServerWorkstation}));
    RunSeconds(4);
    EXPECT_TRUE(raised.empty());
}

TEST_F(FireMonitoringTest, TriggersOutliveAHoldAndAFastClockAndEndWithThePresentState)
{
    constexpr TimeKey kFarFuture = 29990101000000000;
    db.Execute("update INTER_WS_SETTS set LASTCHANGETIME_UTC=?", {kFarFuture});
    RunSecond();
    held = true;
    fireMon->Start();
    for (const int answer : {200, 500}) {
        status = answer;
        ASSERT_TRUE(RunUntil([&] { return SharedRow().Bool("M_FIREMONITORING_SER_CONNECTED") == (status == 200); }));
    }
    AddObject(1, 0);
    db.Execute("update OBJECTS set LASTCHANGETIME_UTC=?", {kFarFuture});
    RunSecond();

    held = false;
    RunSecond();
    EXPECT_THAT(raised, ElementsAre(287, 286));
}

TEST_F(FireMonitoringTest, IndicatorsArePublishedWithoutTheExchangeAndOnlyWhenTheyChange)
{
    data.m_IndicForCli.modemOn = 1;
    RunSecond();
    const Row published = SharedRow();
    EXPECT_EQ(published.Int("INDIC_FOR_CLI_MODEM_ON"), 1);
    RunSeconds(6);
    EXPECT_EQ(SharedRow().Int64("LASTCHANGETIME_UTC"), published.Int64("LASTCHANGETIME_UTC"));

    data.m_IndicForCli.ipReceiverOn = 0;
    RunSeconds(6);
    EXPECT_EQ(SharedRow().Int("INDIC_FOR_CLI_IPRECEIVER_ON", -1), 0);
    EXPECT_GT(SharedRow().Int64("LASTCHANGETIME_UTC"), published.Int64("LASTCHANGETIME_UTC"));

    fireMon->Stop();
    EXPECT_FALSE(QFile::exists(platform::InstallationPath("CThread_FIREMONITORING_client.json")));
}

TEST_F(FireMonitoringTest, AfterARestartTheClientsAreToldOfAMissingReceiverOnceItHasHadTimeToCall)
{
    db.Execute("update INTER_WS_SETTS set INDIC_FOR_CLI_IPRECEIVER_ON=1");
    data.m_IndicForCli.ipReceiverOn = 0;
    fireMon->Start(false);
    RunSeconds(4);
    EXPECT_EQ(SharedRow().Int("INDIC_FOR_CLI_IPRECEIVER_ON"), 1);
    RunSeconds(2);
    EXPECT_EQ(SharedRow().Int("INDIC_FOR_CLI_IPRECEIVER_ON"), 0);
}

TEST_F(FireMonitoringTest, ASilentServiceDoesNotDelayTheExitAndItsBatchGoesAfterTheRestart)
{
    service.answer = [](const HttpRequest&) { return std::nullopt; };
    AddObject(1, kNewYear);
    fireMon->Start();
    ASSERT_TRUE(RunUntil([&] { return !service.requests.empty(); }));

    QElapsedTimer stopping;
    stopping.start();
    fireMon.emplace(state, data, *this, nullptr);
    EXPECT_LT(stopping.elapsed(), 10000) << "a request would be given up after thirty seconds";

    service.answer = [this](const HttpRequest& request) { return Answer(request); };
    fireMon->Start();
    EXPECT_TRUE(RunUntil([&] { return objects.contains(1); }));
}

TEST(FireMonRequest, IsCompactSortedUtf8WithTimesToTheNearestSecond)
{
    const s_FireMonConnSetts setts{.parUser = "u", .parPassword = "p", .parHost = "h", .parPort = "1"};
    const s_FireMonObjectDescribe object{{15, 1},       false, kNewYear + 500, "55.1", "37.2",
                                         "Склад \"1\"", "ул.", "тип",          "о"};
    EXPECT_EQ(FireMonRequestBody(std::vector{object}, setts),
              R"([{"addr":"ул.","description":"о","isdeleted":true,"latitude":"55.1","longitude":"37.2",)"
              R"("name":"Склад \"1\"","object_num":15,"password":"p","port":"1","server":"h","type":"тип",)"
              R"("update_date":"1577836801","username":"u"}])"
              "\n");

    const s_FireMonObjectEvent fire{{15, 1}, 77, kNewYear + 499, kNewYear, 103, 501};
    EXPECT_EQ(
        FireMonRequestBody(std::vector{fire, s_FireMonObjectEvent()}, setts),
        R"([{"alarm":501,"event_date":"1577836800","inc_counter":"77","object_num":15,"password":"p","port":"1",)"
        R"("server":"h","status":103,"update_date":"1577836800","username":"u"},)"
        R"({"event_date":"0","object_num":0,"password":"p","port":"1","server":"h","update_date":"0","username":"u"}])"
        "\n");
}
