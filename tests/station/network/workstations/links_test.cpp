#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "platform/storage/files.h"
#include "station/core/codec/lz.h"
#include "station/core/rights/workstation_number.h"
#include "station/network/workstations/client_login.h"
#include "station/objects/event_codes.h"
#include "tests/station/network/workstations/network_fixture.h"
#include "tests/support/reported_lines.h"

#include <QTcpServer>

#include <gmock/gmock.h>

#include <list>

#ifdef __SANITIZE_ADDRESS__
extern "C" std::size_t __sanitizer_get_current_allocated_bytes();
#endif

namespace {

constexpr auto kPauseAfterRefusal = 1001ms;

QByteArray Account(
    quint8 workstation, const std::function<void(s_netmsg_ws_account&)>& change = [](auto&) {})
{
    s_netmsg_ws_account account = AccountOf(workstation);
    change(account);
    return s_netmsg_ToText(account);
}

QByteArray PacketHeader(s_netpacket::Kind kind, quint32 unpackedLength, quint32 totalLength)
{
    ByteWriter out;
    out.U8(s_netpacket::kSync).U16(s_netpacket::kHeaderSize).U16(e_netcmd_ws_account).U16(3).U16(quint16(kind));
    return out.U32(unpackedLength).U32(0).U32(totalLength).Data();
}

qint64 UsedKiB()
{
#ifdef __SANITIZE_ADDRESS__
    // The sanitizer holds freed memory back, so the resident size would count that too.
    return static_cast<qint64>(__sanitizer_get_current_allocated_bytes() / 1024);
#else
    const QByteArray text = *platform::ReadFile("/proc/self/status");
    return text.mid(text.indexOf("VmRSS:")).simplified().split(' ').at(1).toLongLong();
#endif
}

std::vector<int> CodesOf(NetMessQueue& queue)
{
    std::vector<int> codes;
    for (const s_NetMess& message : queue.Take())
        codes.push_back(message.body.m_wCode);
    return codes;
}

} // namespace

TEST_F(WorkstationNetworkTest, EachBadLoginGetsItsOwnRefusal)
{
    RawWorkstation first;
    first.Enter(port, 3);
    EXPECT_EQ(first.LogIn(3, Account(3)), "отказ: ПОВТОРНАЯ авторизация");

    const std::vector<std::tuple<int, QByteArray, QString>> logins{
        {2, "", "отказ:неверный формат команды (1)"},
        {2, R"({"WS":2,"WS_enabled":"yes"})", "отказ: неверный формат команды (2)"},
        {2, Account(1), "отказ: отказ невалидный номер РС"},
        {9, Account(9), "отказ: РС не найдена"},
        {4, Account(4, [](auto& account) { account.login = "чужой"; }), "отказ: РС отключена"},
        {2, Account(2, [](auto& account) { account.login = "Пост"; }), "отказ: неверный логин-пароль"},
        {2, Account(2, [](auto& account) { account.password = ""; }), "отказ: неверный логин-пароль"},
        {2, Account(2, [&](auto& account) { account.password = settings.accounts[2].passwordHash; }),
         "отказ: неверный логин-пароль"},
        {2, Account(2, [](auto& account) { account.buildDate += "0"; }), "отказ: неверная дата компиляции"},
        {2, Account(2, [](auto& account) { account.buildDate = account.password = "0"; }),
         "отказ: неверная дата компиляции"},
        {5, Account(2), "отказ:неверный формат команды (3)"},
        {3, Account(3), "отказ: РС уже зарегистрирована "},
    };
    for (const auto& [sender, account, refusal] : logins) {
        RawWorkstation peer;
        ASSERT_TRUE(peer.Join(port));
        clock.Advance(kPauseAfterRefusal);
        EXPECT_EQ(peer.LogIn(quint8(sender), account), refusal);
    }
    EXPECT_THAT(server.GetConnectedList(), testing::ElementsAre(testing::Key(3)));

    first.abort();
    ASSERT_TRUE(WaitFor([&] { return server.GetConnectedList().empty(); }));
    RawWorkstation().Enter(port, 3);
}

TEST_F(WorkstationNetworkTest, AStrangerGetsNothingAndIsDroppedAfterThirtySeconds)
{
    RawWorkstation stranger;
    ASSERT_TRUE(stranger.Join(port));
    stranger.Say(e_netcmd_mess, 2, s_netmsg_MessToText(NumberedMessage(2, 1)));
    stranger.Say(e_netcmd_ping, 2);
    stranger.Say(e_netcmd_time_request, 2);
    stranger.Say(e_netcmd_obx_command, 2, s_netmsg_ToText(FeedbackCommand{{12, 1}, 5}));
    stranger.Say(e_netcmd_np_command, 2, s_netmsg_ToText(s_netmsg_np_command{1}));
    stranger.Say(e_netcmd_file_ask, 2, s_netmsg_ToText(s_netmsg_file_ask{QUuid::createUuid(), e_filename_index{1}}));
    ASSERT_EQ(stranger.LogIn(9, Account(9)), "отказ: РС не найдена");
    EXPECT_TRUE(intake.IsEmpty() && server.PanelCommands().IsEmpty() && server.ObjectCommands().IsEmpty());
    EXPECT_FALSE(server.Files().TakePendingAsk());

    clock.Advance(kPauseAfterRefusal);
    RawWorkstation client;
    client.Enter(port, 3);
    EXPECT_EQ(server.ConnectionRows(ConnectionChoice::All).size(), 2U);
    EXPECT_EQ(server.ConnectionRows(ConnectionChoice::Authorised).at(0).authorisationText, " autorized<WS 3>");
    const ConnectionRow waiting = server.ConnectionRows(ConnectionChoice::Pending).at(0);
    EXPECT_TRUE(waiting.authorisationText.startsWith(" отказ: РС не найдена|wait autoriz<"));
    server.Send(waiting.connection.key, e_netcmd_notify);

    clock.Advance(20s);
    client.Sync(3);
    ASSERT_EQ(stranger.LogIn(9, Account(9)), "отказ: РС не найдена");
    clock.Advance(11s);
    EXPECT_TRUE(stranger.WaitUntilDropped());
    client.Sync(3);
}

TEST_F(WorkstationNetworkTest, LoginsThatWaitBehindARefusalAreAnsweredInOrderUnlessTheirSenderHasLeft)
{
    const auto login = [](quint8 number) { return s_netpacket{e_netcmd_ws_account, number, Account(number)}.Build(); };
    RawWorkstation peer;
    ASSERT_TRUE(peer.Join(port));
    peer.Send(login(9).repeated(10));
    peer.close();

    ASSERT_TRUE(peer.Join(port));
    peer.Send(login(9) + login(4) + login(3));
    for (const char* reason : {"отказ: РС не найдена", "отказ: РС отключена", ""}) {
        clock.Advance(kPauseAfterRefusal);
        EXPECT_EQ(s_netmsg_FromText<s_netmsg_base_path_answer>(peer.Hear().payload).value().decline_reason, reason);
    }
    peer.Sync(3);
}

struct GuessedPassword : WorkstationNetworkTest {
    GuessedPassword() : WorkstationNetworkTest(TestClock::Mode::Frozen) {}
};

TEST_F(GuessedPassword, IsTriedOnceASecondOverAllConnectionsOfAnAddressAndLogged)
{
    const ReportedLines reported;
    RawWorkstation first;
    RawWorkstation second;
    ASSERT_TRUE(first.Join(port) && second.Join(port));
    const QByteArray guess = Account(2, [](auto& account) { account.password = "guess"; });
    EXPECT_EQ(first.LogIn(2, guess), "отказ: неверный логин-пароль");
    second.Say(e_netcmd_ws_account, 2, Account(2));

    RawWorkstation neighbour;
    ASSERT_TRUE(neighbour.bind(QHostAddress("127.0.0.2")));
    neighbour.connectToHost("127.0.0.1", port);
    ASSERT_TRUE(neighbour.waitForConnected());
    neighbour.Enter(port, 3);
    EXPECT_THAT(server.GetConnectedList(), testing::ElementsAre(testing::Key(3)));

    clock.Advance(kPauseAfterRefusal);
    EXPECT_TRUE(WaitFor([&] { return server.GetConnectedList().contains(2); }));
    const QStringList refusals = reported.With("logins refused");
    ASSERT_EQ(refusals.size(), 1);
    EXPECT_TRUE(refusals.front().contains("127.0.0.1"));
}

TEST_F(WorkstationNetworkTest, ASilentClientIsPingedAndThenDropped)
{
    RawWorkstation client;
    client.Enter(port, 3);
    clock.Advance(25s);
    EXPECT_EQ(client.Hear().command, e_netcmd_ping);
    clock.Advance(6s);
    EXPECT_TRUE(client.WaitUntilDropped());
}

TEST_F(WorkstationNetworkTest, AnIdleLinkStaysUp)
{
    TestClient client;
    client.Enter(port, 3);
    ASSERT_TRUE(client.WaitUntilIn());
    for (int step = 0; step < 25; ++step) {
        clock.Advance(3s);
        RunEventsFor(60ms);
    }
    EXPECT_TRUE(client.link.IsAuthorised());
}

TEST_F(WorkstationNetworkTest, AClientSpeaksOnlyInItsOwnName)
{
    RawWorkstation privileged;
    RawWorkstation plain;
    privileged.Enter(port, 2);
    plain.Enter(port, 3);
    plain.Say(e_netcmd_mess, 2, s_netmsg_MessToText(NumberedMessage(2, 1)));
    plain.Say(e_netcmd_mess, 3, s_netmsg_MessToText(NumberedMessage(2, 2)));
    plain.Say(e_netcmd_mess, 3, s_netmsg_MessToText(NumberedMessage(3, 3)));
    plain.Sync(3);
    privileged.Say(e_netcmd_obx_command, 2, s_netmsg_ToText(FeedbackCommand{{12, 1}, 17, 3, 0x1234}));
    privileged.Sync(2);

    EXPECT_EQ(CodesOf(intake), std::vector{3});
    ASSERT_EQ(server.PanelCommands().Size(), 1U);
    const FeedbackCommand command = server.PanelCommands().TakeOldest().value().command;
    EXPECT_EQ(std::tuple(command.address.NOMER, command.command, command.value, command.extra),
              std::tuple(12, 17, 3, 0x1234));
}

TEST_F(WorkstationNetworkTest, EveryCommandBeyondAClientsRightsIsAnsweredAndFewAreLogged)
{
    const ReportedLines reported;
    RawWorkstation plain;
    plain.Enter(port, 3);
    const auto raise = [&plain](int code) {
        s_NetMess event = NumberedMessage(3, code);
        event.body.m_chKind = kMessKindOperator;
        plain.Say(e_netcmd_mess, 3, s_netmsg_MessToText(event));
    };
    const auto answer = [&plain] {
        const auto heard = s_netmsg_FromText<s_netmsg_answer>(plain.Hear().payload).value_or(s_netmsg_answer{});
        return std::pair(e_netcmd(heard.m_command_answered), Refusal{heard.m_answer});
    };

    for (const int code : {kOperMaintenanceOn, kOperDisarmed, kOperZoneSwitchedOff, kOperTeamCalled}) {
        raise(code);
        ASSERT_EQ(answer(), std::pair(e_netcmd_mess, Refusal::WorkstationMayNotControl)) << code;
    }
    raise(kOperSpecialSymbolsHidden);
    EXPECT_EQ(answer(), std::pair(e_netcmd_mess, Refusal::WorkstationMayNotConfigure));
    plain.Say(e_netcmd_obx_command, 3, s_netmsg_ToText(FeedbackCommand{{13, 1}, 5}));
    EXPECT_EQ(answer(), std::pair(e_netcmd_obx_command, Refusal::WorkstationMayNotControl));
    raise(kOperShiftTaken);
    plain.Sync(3);

    EXPECT_EQ(CodesOf(intake), std::vector<int>{kOperShiftTaken});
    EXPECT_TRUE(server.PanelCommands().IsEmpty());
    EXPECT_EQ(reported.With("command refused").size(), 1);
}

TEST_F(WorkstationNetworkTest, AChangedAccountMustLogInAgain)
{
    RawWorkstation changed;
    RawWorkstation kept;
    changed.Enter(port, 2);
    kept.Enter(port, 3);
    settings.accounts[2].SetPassword("новый");
    settings.accounts[3].rights.canReport = true;
    server.Configure(settings);
    EXPECT_TRUE(changed.WaitUntilDropped());
    kept.Sync(3);

    settings.accounts[3].enabledToConnect = false;
    server.Configure(settings);
    EXPECT_TRUE(kept.WaitUntilDropped());
}

TEST_F(WorkstationNetworkTest, FortyNineClientsGetEveryMessageInOrder)
{
    constexpr int kMessages = 50;
    for (quint8 number = 3; number <= 50; ++number)
        Admit(number);
    server.Configure(settings);
    std::list<TestClient> clients;
    for (quint8 number = 2; number <= 50; ++number)
        clients.emplace_back().Enter(port, number);
    ASSERT_TRUE(WaitFor([&] { return server.GetConnectedList().size() == 49; }));

    std::vector<int> sent;
    for (int code = 0; code < kMessages; ++code)
        server.SendToAll(e_netcmd_mess, s_netmsg_MessToText(NumberedMessage(1, sent.emplace_back(code))));
    for (TestClient& client : clients) {
        ASSERT_TRUE(WaitFor([&] { return client.intake.Size() == kMessages; }));
        EXPECT_EQ(CodesOf(client.intake), sent);
    }
}

TEST_F(WorkstationNetworkTest, AClientsLastMessagesLeaveBeforeItStops)
{
    TestClient client;
    client.Enter(port, 3);
    ASSERT_TRUE(client.WaitUntilIn());
    for (int code = 0; code < 500; ++code)
        client.link.s_netmsg_SendToServer(e_netcmd_mess, s_netmsg_MessToText(NumberedMessage(3, code)));
    client.link.Stop();
    EXPECT_TRUE(WaitFor([&] { return intake.Size() == 500; }));
}

TEST_F(WorkstationNetworkTest, ACutLinkLeavesOnlyCommandsInDoubtThatTheServerHasNotAnswered)
{
    QTcpServer deaf;
    ASSERT_TRUE(deaf.listen(QHostAddress::LocalHost));
    TestClient client;
    int doubts = 0;
    QObject context;
    QObject::connect(&client.link, &CThread_client_of_ZV2plus::CommandsInDoubt, &context, [&] { ++doubts; });
    const QByteArray command = s_netmsg_ToText(FeedbackCommand{{12, 1}, 5});
    const auto doubtsAfter = [&](int commands, const std::function<void(QTcpSocket&)>& end) {
        doubts = 0;
        client.Enter(deaf.serverPort(), 3);
        EXPECT_TRUE(deaf.waitForNewConnection(10000));
        const std::unique_ptr<QTcpSocket> server(deaf.nextPendingConnection());
        const auto say = [&server](e_netcmd what, const QByteArray& payload = {}) {
            server->write(s_netpacket{what, kServerWorkstation, payload}.Build());
        };
        say(e_netcmd_base_path_answer,
            s_netmsg_ToText(s_netmsg_base_path_answer{s_netmsg_base_path_answer::Verdict::Accepted}));
        EXPECT_TRUE(client.WaitUntilIn());
        client.link.s_netmsg_SendToServer(e_netcmd_mess, s_netmsg_MessToText(NumberedMessage(3, 1)));
        for (int sent = 0; sent < commands; ++sent)
            client.link.SendCommand(e_netcmd_obx_command, command);
        // The server has taken the first.
        say(e_netcmd_echo);
        say(e_netcmd_server_time, s_netmsg_ServerTimeToText(platform::LocalNow().addSecs(600)));
        EXPECT_TRUE(WaitFor([&] { return client.link.ClockDifference() != 0s; }));
        end(*server);
        EXPECT_TRUE(WaitFor([&] { return !client.link.IsAuthorised(); }));
        RunEventsFor(20ms);
        client.link.Stop();
        return doubts;
    };
    const auto silence = [this](QTcpSocket&) { clock.Advance(31s); };
    EXPECT_EQ(doubtsAfter(0, silence), 0);
    EXPECT_EQ(doubtsAfter(1, silence), 0);
    EXPECT_EQ(doubtsAfter(3, silence), 1);
    EXPECT_EQ(doubtsAfter(2, [](QTcpSocket& server) { server.abort(); }), 1);
    EXPECT_EQ(doubtsAfter(2, [&](QTcpSocket&) { client.link.Stop(); }), 0);
    const auto otherBreak = [&](QTcpSocket&) {
        client.link.DoubtCommands();
        client.link.Stop();
    };
    EXPECT_EQ(doubtsAfter(1, otherBreak), 0);
    EXPECT_EQ(doubtsAfter(2, otherBreak), 1);
    EXPECT_EQ(doubtsAfter(2, [&](QTcpSocket&) { client.link.Configure({"127.0.0.1", port}); }), 0);
}

TEST_F(WorkstationNetworkTest, AClientStaysInWhenItsAccountIsRepeatedButNotWhenItReconnects)
{
    TestClient client;
    client.Enter(port, 3);
    client.link.SendAccount(AccountOf(3));
    ASSERT_TRUE(client.WaitUntilIn());
    client.link.SendAccount(AccountOf(3));
    client.link.SendObjectCommand({1});
    ASSERT_TRUE(WaitFor([&] { return !server.ObjectCommands().IsEmpty(); }));
    server.SendToAll(e_netcmd_server_time, s_netmsg_ServerTimeToText(platform::LocalNow().addSecs(600)));
    ASSERT_TRUE(WaitFor([&] { return client.link.ClockDifference() < -590s; }));
    EXPECT_EQ(client.link.ConnectionRows(ConnectionChoice::Pending).at(0).authorisationText, " |autoriz accepted");

    const s_native_conn_key first = client.link.Connection();
    server.Start();
    ASSERT_TRUE(WaitFor([&] {
        clock.Advance(100ms);
        return client.link.Connection() > first;
    }));
    EXPECT_FALSE(client.link.IsAuthorised());
    EXPECT_FALSE(client.link.s_netmsg_SendToServer(e_netcmd_time_request));
}

TEST_F(WorkstationNetworkTest, TheLoginShowsWhyItFails)
{
    TestClient client;
    const auto attempt = [&](quint16 serverPort, quint8 workstation, int number) {
        client.link.Configure({"localhost", serverPort});
        return LogInToServer(client.link, AccountOf(workstation), number, *ui.StartProgress({}), [] { return false; });
    };
    EXPECT_EQ(attempt(port, 2, 0), "/база/Zorvan2.fdb");

    const HurriedClock hurry(clock, 500ms);
    EXPECT_FALSE(attempt(port, 4, 1));
    EXPECT_EQ(ui.progresses.back().captions.back(), "отказ: РС отключена");
    EXPECT_FALSE(attempt(FreePort(), 2, 11));
    EXPECT_EQ(ui.progresses.back().captions.mid(6),
              QStringList({"Ожидается ответ на авторизацию (5) (попытка № 12, таймаут=15000 мс)",
                           "НЕТ ОТВЕТА от сервера (таймаут)"}));
    ui.stopAtPercent = 41;
    EXPECT_FALSE(attempt(FreePort(), 2, 0));
    EXPECT_EQ(ui.progresses.back().percents.back(), 41);
}

TEST_F(WorkstationNetworkTest, HostileBytesCostNoMemoryAndNoAlarm)
{
    using enum s_netpacket::Kind;
    const QByteArray bomb = ARCH::LZ::Compress(QByteArray(3 * 1024 * 1024, 0), ARCH::LZ::Mode::Alphabet);
    const s_netmsg_file_piece hugeFile{.m_mode = s_netmsg_file_piece::Mode::Opening,
                                       .file_asker = {QUuid::createUuid(), e_filename_index_object_picture},
                                       .filesize = 0xFFFFFFFF};
    const std::vector<QByteArray> attacks{
        WithCrc16(PacketHeader(Packed, 100, quint32(bomb.size()) + 23) + bomb),
        WithCrc16(PacketHeader(Packed, 0xFFFFFFFF, quint32(bomb.size()) + 23) + bomb),
        PacketHeader(Plain, 100, 0xFFFFFFFF),
        s_netpacket{e_netcmd_file_piece, 2, s_netmsg_PackPiece({hugeFile})}.Build(),
        RandomBytes(1024 * 1024),
    };
    TestClient client;
    client.Enter(port, 3);
    ASSERT_TRUE(client.WaitUntilIn());
    RawWorkstation insider;
    insider.Enter(port, 2);
    RawWorkstation stranger;
    ASSERT_TRUE(stranger.Join(port));

    const qint64 before = UsedKiB();
    constexpr int kRounds = 40;
    for (int round = 0; round < kRounds; ++round) {
        for (const QByteArray& attack : attacks) {
            insider.Send(attack);
            stranger.Send(attack);
        }
        // Each of these would cost a CRC over 60,000 bytes.
        stranger.Send(PacketHeader(Plain, 100, 60000).repeated(20000));
        server.SendToWorkstation(3, e_netcmd_mess, s_netmsg_MessToText(NumberedMessage(1, round)));
    }
    insider.Sync(2);
    EXPECT_TRUE(WaitFor([&] { return client.intake.Size() == kRounds; }));
    EXPECT_LT(UsedKiB() - before, 24 * 1024);
}
