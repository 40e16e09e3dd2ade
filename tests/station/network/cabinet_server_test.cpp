#include "station/core/json.h"
#include "station/core/records/event_code_dict.h"
#include "station/events/journal/insert_record.h"
#include "station/network/cabinet/cabinet_server.h"
#include "tests/station/network/link_peer.h"
#include "tests/support/free_port.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

namespace {

struct CabinetServer : testing::Test {
    CabinetServer()
    {
        server.SetPort(QString::number(port));
        server.Start();
        server.SetOn(true);
    }

    void Join(quint16 at)
    {
        ASSERT_TRUE(peer.Join(at));
        ASSERT_TRUE(WaitFor([&] { return !server.Snapshot().empty(); }));
    }

    void QueueRows(int count, const QString& text = {})
    {
        for (int number = 0; number < count; ++number) {
            JournalInsert row;
            row.kind = 'Q';
            row.timeUtc = GetUtcNowTimeKey();
            row.rowIdText = QString("Запись %1").arg(number) + text;
            queue.Push(row);
        }
    }

    TestClock clock;
    const quint16 port = FreePort();
    CabinetQueue queue;
    CEventCodeDict signalTable;
    CThread_server_of_Cabinet server{queue, signalTable};
    LinkPeer peer;
};

TEST_F(CabinetServer, SendsAHundredUtf8LinesASecond)
{
    Join(port);
    QueueRows(250);
    QByteArray lines;
    for (const int expected : {100, 200, 250}) {
        clock.Advance(1s);
        ASSERT_TRUE(WaitFor([&] { return (lines += peer.readAll()).count('\n') >= expected; }));
        EXPECT_EQ(queue.Size(), std::size_t(250 - expected));
    }
    int number = 0;
    for (const QByteArray& line : lines.chopped(1).split('\n')) {
        const auto json = ReadJson(line, JsonEncoding::Utf8);
        ASSERT_TRUE(json);
        ASSERT_EQ(JsonText((*json)["ZV3+"]["ZORVAN_UID"]), QString("Запись %1").arg(number++));
    }
}

TEST_F(CabinetServer, KeepsOnePeerForAsLongAsItSpeaks)
{
    Join(port);
    EXPECT_FALSE(server.IsPeerActive());
    EXPECT_FALSE(LinkPeer().TryConnect(port));
    for (int i = 0; i < 4; ++i) {
        peer.Send("x");
        ASSERT_TRUE(WaitFor([&] { return server.IsPeerActive(); }));
        RunEventsFor(10ms);
        clock.Advance(10s);
    }
    RunEventsFor(10ms);
    EXPECT_TRUE(peer.IsConnected());
    clock.Advance(21s);
    EXPECT_TRUE(peer.WaitUntilDropped());
    EXPECT_TRUE(WaitFor([&] { return !server.IsPeerActive(); }));
}

TEST_F(CabinetServer, KeepsTheRowsOfAnHourForACabinetThatIsAway)
{
    QueueRows(1);
    clock.SetWallTime(platform::LocalNow().addSecs(3601));
    QueueRows(2);
    clock.Advance(1s);
    RunEventsFor(10ms);
    EXPECT_EQ(queue.Size(), 3u);

    Join(port);
    clock.Advance(1s);
    QByteArray lines;
    EXPECT_TRUE(WaitFor([&] { return (lines += peer.readAll()).count('\n') == 2; }));
    EXPECT_TRUE(queue.IsEmpty());
}

TEST_F(CabinetServer, WhatABrokenConnectionHasNotConfirmedGoesOnceToTheNext)
{
    Join(port);
    peer.StopReading();
    const QString moreThanBuffersHold(5000, 'x');
    QueueRows(150, moreThanBuffersHold);
    clock.AdvanceInSteps(3s, 1s);
    ASSERT_TRUE(WaitFor([&] { return queue.IsEmpty(); }));

    QueueRows(1);
    for (const int expected : {150, 1}) {
        peer.abort();
        peer.setReadBufferSize(0);
        ASSERT_TRUE(WaitFor([&] { return server.Snapshot().empty(); }));
        Join(port);
        clock.Advance(1s);
        QByteArray lines;
        EXPECT_TRUE(WaitFor([&] { return (lines += peer.readAll()).count('\n') == expected; }));
    }
}

TEST_F(CabinetServer, FollowsItsPortAndSwitch)
{
    Join(port);
    const quint16 otherPort = FreePort();
    server.SetPort(QString::number(otherPort));
    ASSERT_TRUE(peer.WaitUntilDropped());
    EXPECT_FALSE(peer.TryConnect(port));
    Join(otherPort);
    server.SetOn(false);
    ASSERT_TRUE(peer.WaitUntilDropped());
    EXPECT_FALSE(peer.TryConnect(otherPort));
}

} // namespace
