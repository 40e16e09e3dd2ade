/*
 * Keeps one connection to the server, with everything known about it in a Session that is replaced
 * when the connection opens or closes. Run ties the engine's signals to that session and to a
 * timer that tries again after a pause. Callers read the session and count their commands in it
 * through its mutex, while work on the engine's connections and the waiting account is posted to
 * the link. Incoming packets then settle the login, the counts and the last answer.
 */
#include "station/network/workstations/station_client.h"

#include "station/core/rights/workstation_number.h"

namespace {

using Verdict = s_netmsg_base_path_answer::Verdict;

constexpr auto kConnectTime = 10s;
// Kept both after a failed attempt and after a lost connection.
constexpr auto kPauseBetweenAttempts = 2s;

QString AuthorisationText(const std::optional<s_netmsg_base_path_answer>& login)
{
    // No answer yet is told apart from a refusal; an acceptance without a reason reads " |autoriz
    // accepted".
    if (!login)
        return "waiting autoriz answer";
    return " " + login->decline_reason + (login->IsAccepted() ? "|autoriz accepted" : "|autoriz declined");
}

} // namespace

CThread_client_of_ZV2plus::CThread_client_of_ZV2plus(NetMessQueue& intake)
    : WorkstationLink("station client", kStandaloneWorkstation, intake)
{
}

void CThread_client_of_ZV2plus::Configure(const Settings& settings)
{
    if (m_settings.Exchange(settings) == settings)
        return;
    // The commands are forgotten first, so that a Closed caused by the reset finds none and
    // reports no doubt.
    Post([this] {
        ForgetCommands();
        Engine().ResetConnections();
        Connect();
    });
}

void CThread_client_of_ZV2plus::Run()
{
    WorkstationLink::Run();
    using Link = C_SOCKET_native_link;
    Link* engine = &Engine();
    auto* pause = new platform::Timer([this] { Connect(); }, engine);
    // A whole new session is set, so no login, answer or count of the former connection survives
    // into this one.
    connect(engine, &Link::Opened, engine, [this](s_native_conn_key connection) {
        m_session.Set({connection});
        WriteWaitingAccount();
    });
    // The exchange empties the session and yields its old count in one step, so no command counted
    // by another thread can slip in between.
    connect(engine, &Link::Closed, engine, [this, pause] {
        if (m_session.Exchange({}).commandsUnderWay > 0)
            emit CommandsInDoubt();
        pause->StartOnce(kPauseBetweenAttempts);
    });
    connect(engine, &Link::ConnectFailed, engine, [pause] { pause->StartOnce(kPauseBetweenAttempts); });
    // What a former run left behind must not be sent or reported in this one.
    m_waitingAccount.clear();
    m_notified = false;
    Connect();
}

void CThread_client_of_ZV2plus::Finish()
{
    ForgetCommands();
    WorkstationLink::Finish();
}

/// Whoever ends the link himself knows what he does.
bool CThread_client_of_ZV2plus::ForgetCommands()
{
    return m_session.Update([](Session& session) { return std::exchange(session.commandsUnderWay, 0) > 0; });
}

void CThread_client_of_ZV2plus::DoubtCommands()
{
    // The count is now 0, so the Closed that follows does not raise the same doubt again.
    if (ForgetCommands())
        emit CommandsInDoubt();
}

void CThread_client_of_ZV2plus::Connect()
{
    const Settings settings = m_settings.Get();
    Engine().Connect(settings.addr, settings.port, kConnectTime);
}

void CThread_client_of_ZV2plus::SendAccount(const s_netmsg_ws_account& account)
{
    // A later account replaces one that is still waiting.
    Post([this, account] {
        m_ownNumber = account.workstation;
        m_waitingAccount = s_netmsg_ToText(account);
        WriteWaitingAccount();
    });
}

// Called both when a connection opens and when an account is given, so whichever comes second does
// the writing. The exchange empties the account: it goes out once, and a reconnection does not
// repeat it.
void CThread_client_of_ZV2plus::WriteWaitingAccount()
{
    if (Connection() != kNoConnection && !m_waitingAccount.isEmpty())
        Write(Connection(), e_netcmd_ws_account, std::exchange(m_waitingAccount, {}));
}

std::vector<ConnectionRow> CThread_client_of_ZV2plus::ConnectionRows(ConnectionChoice /*choice*/) const
{
    const Session session = m_session.Get();
    std::vector<ConnectionRow> rows;
    for (const auto& [connection, state] : Snapshot())
        rows.push_back({state, session.IsAuthorised(), QString::number(m_ownNumber), AuthorisationText(session.login)});
    return rows;
}

bool CThread_client_of_ZV2plus::s_netmsg_SendToServer(e_netcmd command, const QByteArray& payload)
{
    // One copy supplies both the connection and the result, so the two belong to the same session.
    const Session session = m_session.Get();
    Send(session.connection, command, payload);
    return session.IsAuthorised();
}

bool CThread_client_of_ZV2plus::SendCommand(e_netcmd command, const QByteArray& payload)
{
    // Counted before it is sent, so that neither a break nor the echo can come ahead of the count.
    // With two commands under way and one echo back, 1 is left, and a break now raises
    // CommandsInDoubt.
    m_session.Update([](Session& session) { session.commandsUnderWay += session.IsAuthorised() ? 1 : 0; });
    const bool isSent = s_netmsg_SendToServer(command, payload);
    // The server takes packets in their order: once it answers this one, it has the command.
    s_netmsg_SendToServer(e_netcmd_ping);
    return isSent;
}

bool CThread_client_of_ZV2plus::SendObjectCommand(const s_netmsg_np_command& command)
{
    m_session.Update([](Session& session) { session.unansweredCommands += session.IsAuthorised() ? 1 : 0; });
    return s_netmsg_SendToServer(e_netcmd_np_command, s_netmsg_ToText(command));
}

std::optional<s_netmsg_answer> CThread_client_of_ZV2plus::LastAnswer() const
{
    // Answers come in the order of their commands, and carry nothing else by which to tell them apart.
    const Session session = m_session.Get();
    // After two commands and one answer the count is 1, so the answer to the first is not mistaken
    // for that to the second.
    return session.unansweredCommands == 0 ? session.lastAnswer : std::nullopt;
}

std::optional<quint8> CThread_client_of_ZV2plus::LoggedInPeer(s_native_conn_key connection) const
{
    const Session session = m_session.Get();
    return session.connection == connection && session.IsAuthorised() ? std::optional(kServerWorkstation)
                                                                      : std::nullopt;
}

bool CThread_client_of_ZV2plus::TakeLoginPacket(s_native_conn_key /*connection*/, const s_netpacket& packet)
{
    if (packet.command != e_netcmd_base_path_answer || !WsNum_IsServer(packet.sender_ws))
        return false;
    // An unreadable answer leaves the login as it was, but the packet still counts as taken.
    const auto answer = s_netmsg_FromText<s_netmsg_base_path_answer>(packet.payload);
    // An account that was sent twice is refused the second time; the client is logged in all the same.
    if (answer && (answer->IsAccepted() || (answer->m_result == Verdict::Refused && !IsAuthorised())))
        m_session.Update([&](Session& session) { session.login = answer; });
    return true;
}

void CThread_client_of_ZV2plus::OnPacket(s_native_conn_key /*connection*/, const s_netpacket& packet)
{
    if (packet.command == e_netcmd_notify && !packet.payload.isEmpty()) {
        emit NoticeReceived(QString::fromUtf8(packet.payload));
    } else if (packet.command == e_netcmd_notify) {
        // Only a flag, so several notices before the next TakeNotifyFlag amount to one reload.
        m_notified = true;
    } else if (packet.command == e_netcmd_echo) {
        // Held at 0, because an echo may still arrive after ForgetCommands has cleared the count.
        m_session.Update(
            [](Session& session) { session.commandsUnderWay = std::max(session.commandsUnderWay - 1, 0); });
    } else if (packet.command == e_netcmd_server_time) {
        if (const auto time = s_netmsg_ServerTimeFromText(packet.payload))
            m_session.Update([&](Session& session) { session.clockDifference = s_netmsg_ClockDifference(*time); });
    } else if (packet.command == e_netcmd_answer) {
        TakeAnswer(s_netmsg_FromText<s_netmsg_answer>(packet.payload));
    }
}

void CThread_client_of_ZV2plus::TakeAnswer(const std::optional<s_netmsg_answer>& answer)
{
    // These commands are not counted in unansweredCommands, so their refusals must not use up the
    // answer to an object command. The refusal lies outside the session and outlasts a
    // reconnection.
    if (answer && (answer->m_command_answered == e_netcmd_mess || answer->m_command_answered == e_netcmd_obx_command)) {
        m_refusal.Set(Refusal{answer->m_answer});
        return;
    }
    // An unreadable answer also ends up here: it settles one command, and LastAnswer then has
    // nothing to give.
    m_session.Update([&](Session& session) {
        session.unansweredCommands = std::max(session.unansweredCommands - 1, 0);
        session.lastAnswer = answer;
    });
}
