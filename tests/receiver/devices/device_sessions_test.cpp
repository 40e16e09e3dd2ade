/*
 * Feeds device messages into a session table through Speak and checks what the table then reports
 * by identity, by socket and to the tool list. Each test starts with an empty table, so its own
 * Speak calls are the whole history and their order matters.
 */
#include "receiver/devices/session_forms.h"
#include "tests/support/test_clock.h"

#include <QJsonDocument>

namespace {

const s_MessSourceId kFirst{{.n = 12, .gr = 1}, 356938035643809};
// Shares its device id with kFirst, so the address alone keeps the two sessions apart.
const s_MessSourceId kSecond{{.n = 13, .gr = 2}, 356938035643809};

class DeviceSessions : public testing::Test {
protected:
    void Speak(const s_MessSourceId& identity, quint64 uid, quint8 protocol = 0x26)
    {
        m_sessions.UpdateSessionFromMessage(identity,
                                            {uid, QHostAddress("10.0.0.7"), 40112, 2, e_transport::Tcp, protocol, 777});
    }

    QString SocketsOf(const s_MessSourceId& identity) const
    {
        const auto entry = m_sessions.FindSessionByIdent(identity);
        return entry ? Session_SocketUidsText(*entry) : "no session";
    }

    s_device_sessions m_sessions;
};

TEST_F(DeviceSessions, DeviceKeepsItsTenNewestConnections)
{
    // Uid 12 pushes out 2, uid 1 is lower than the ten already held and is not kept, and the
    // second 5 adds no duplicate. Rank follows the uid, so 12 is the working socket although 5
    // spoke last.
    for (const quint64 uid : {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 1, 5})
        Speak(kFirst, uid);
    EXPECT_EQ(SocketsOf(kFirst), "12,11,10,9,8,7,6,5,4,3");
    EXPECT_EQ(Session_WorkingSocketUidText(*m_sessions.FindSessionBySockUid(3)), "12");
    EXPECT_FALSE(m_sessions.FindSessionBySockUid(2));
}

TEST_F(DeviceSessions, ConnectionBelongsToWhoeverSpokeLastAndADeviceGoesWithItsLastOne)
{
    Speak(kFirst, 1);
    Speak(kFirst, 2);
    Speak(kSecond, 2);
    EXPECT_EQ(SocketsOf(kFirst), "1");
    Speak(kSecond, 1);
    EXPECT_EQ(SocketsOf(kFirst), "no session");

    m_sessions.DeviceSessions_RemoveSocket(2);
    m_sessions.DeviceSessions_RemoveSocket(99);
    EXPECT_EQ(SocketsOf(kSecond), "1");
    m_sessions.DeviceSessions_RemoveSocket(1);
    // An identity that lacks the device id or the address opens no session.
    Speak({kFirst.address, 0}, 3);
    Speak({{}, kFirst.IMEIorMAC}, 4);
    EXPECT_EQ(m_sessions.Count(), 0);
}

TEST_F(DeviceSessions, ToolListIsFilteredAndHidesPasswords)
{
    Speak(kFirst, 1, 0x26);
    Speak(kSecond, 2, 0x28);

    const auto all = m_sessions.ListToolSessions(10, {});
    ASSERT_EQ(all.size(), 2U);
    EXPECT_EQ(all[0].m_SI.m_adminpass, 777U);
    EXPECT_EQ(all[1].m_SI.m_adminpass, 0U);
    EXPECT_EQ(m_sessions.ListToolSessions(1, {}).size(), 1U);
    // A zero filter field matches anything, but the set fields must match together: n 12 and gr 2
    // both exist, in different devices.
    EXPECT_EQ(m_sessions.ListToolSessions(10, {{.gr = 2}}), std::vector{all[1]});
    EXPECT_EQ(m_sessions.ListToolSessions(10, kFirst), std::vector{all[0]});
    EXPECT_TRUE(m_sessions.ListToolSessions(10, {{.n = 12, .gr = 2}}).empty());
}

TEST_F(DeviceSessions, SessionIsShownAndSurvivesJson)
{
    TestClock clock;
    clock.SetWallTime(QDateTime({2026, 1, 2}, {3, 4, 5, 60}));
    Speak(kFirst, 1);
    const auto entry = m_sessions.DeviceSessions_Snapshot().at(0);
    EXPECT_EQ(Session_WorkingSocketText(entry), "10.0.0.7:40112, TCP, HDR=0x26, (02.01.2026/03:04:05.060)");

    for (const auto& session : {ToolSessionOf(entry), s_device_session{}}) {
        const QByteArray json = QJsonDocument::fromVariant(DeviceSession_ToVariantMap(session)).toJson();
        EXPECT_EQ(DeviceSession_FromVariant(QJsonDocument::fromJson(json).toVariant()), session) << json.data();
    }
}

} // namespace
