#pragma once

#include "station/network/workstations/station_client.h"
#include "station/network/workstations/station_server.h"
#include "tests/station/network/link_peer.h"
#include "tests/support/free_port.h"
#include "tests/support/hurried_clock.h"
#include "tests/support/station/scripted_operator.h"

#include <QRandomGenerator>

inline QByteArray RandomBytes(int size, quint32 seed = 1)
{
    std::vector<quint32> words(std::size_t(size) / 4 + 1);
    QRandomGenerator(seed).fillRange(words.data(), qsizetype(words.size()));
    return QByteArray(reinterpret_cast<const char*>(words.data()), size);
}

inline s_NetMess NumberedMessage(quint8 source, int number)
{
    return {{.m_chKind = kMessKindSystem, .m_Addr = {12, 1}, .m_bySourceWs = source, .m_wCode = quint16(number)}};
}

inline s_netmsg_ws_account AccountOf(quint8 workstation)
{
    return {workstation, "Пост", "пост", workstation == 2 ? "се крет" : "", "Mar  3 2021  14:05:09"};
}

/// A peer that speaks the workstations' packets, well or badly, from the test's own thread.
class RawWorkstation : public LinkPeer {
public:
    void Say(e_netcmd command, quint8 sender, const QByteArray& payload = {})
    {
        Send(s_netpacket{command, sender, payload}.Build());
    }

    /// A packet with command 0 when none comes.
    s_netpacket Hear()
    {
        std::optional<s_netpacket> packet;
        const bool heard = WaitFor([&] {
            m_reader.Append(readAll());
            return packet || (packet = m_reader.Next({}));
        });
        return heard ? *packet : s_netpacket{};
    }

    /// The reason of the refusal; empty when the server accepts.
    QString LogIn(quint8 sender, const QByteArray& account)
    {
        Say(e_netcmd_ws_account, sender, account);
        const auto answer = s_netmsg_FromText<s_netmsg_base_path_answer>(Hear().payload);
        return answer ? answer->decline_reason : "no answer";
    }

    void Enter(quint16 port, quint8 workstation)
    {
        ASSERT_TRUE(Join(port));
        ASSERT_EQ(LogIn(workstation, s_netmsg_ToText(AccountOf(workstation))), "");
    }

    /// Returns once the server has dealt with all that was said before.
    void Sync(quint8 workstation)
    {
        Say(e_netcmd_ping, workstation);
        s_netpacket answer = Hear();
        // A server that had long work to do has pinged us meanwhile.
        while (answer.command == e_netcmd_ping)
            answer = Hear();
        ASSERT_EQ(answer.command, e_netcmd_echo);
    }

private:
    NetPacketReader m_reader;
};

struct TestClient {
    void Enter(quint16 port, quint8 workstation)
    {
        link.Configure({"127.0.0.1", port});
        link.Start();
        link.SendAccount(AccountOf(workstation));
    }
    [[nodiscard]] bool WaitUntilIn()
    {
        return WaitFor([this] { return link.IsAuthorised(); });
    }

    NetMessQueue intake;
    CThread_client_of_ZV2plus link{intake};
};

/// A server that knows workstations 2 (with a password and every right), 3 (with no right) and 4 (switched off).
class WorkstationNetworkTest : public testing::Test {
protected:
    explicit WorkstationNetworkTest(TestClock::Mode mode = TestClock::Mode::Running) : clock(mode) {}

    void SetUp() override
    {
        for (const int number : {2, 3, 4})
            Admit(quint8(number)).enabledToConnect = number != 4;
        settings.accounts[2].SetPassword("се крет");
        settings.accounts[2].rights = WorkstationRights::All();
        server.Configure(settings);
        server.Start();
        // Once this is over the server listens.
        server.WaitUntilSent(20s);
    }

    s_WorkstationRecord& Admit(quint8 workstation)
    {
        return settings.accounts[workstation] = {.filter = {},
                                                 .enabledToConnect = true,
                                                 .login = "пост",
                                                 .passwordHash = {},
                                                 .name = {},
                                                 .rights = {}};
    }

    TestClock clock;
    const quint16 port = FreePort();
    CThread_server_of_ZV2plus::Settings settings{port, "/база/Zorvan2.fdb", AccountOf(2).buildDate};
    NetMessQueue intake;
    CThread_server_of_ZV2plus server{intake};
    ScriptedOperator ui;
};
