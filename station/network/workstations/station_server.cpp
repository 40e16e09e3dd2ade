/*
 * Admits clients to the workstation network and sorts what they send. Each opened connection
 * becomes a visitor, whose account packet waits in m_waitingLogins until AnswerLogins has it
 * checked against the settings; acceptance gives the visitor its workstation number, by which
 * rights are then looked up. Permitted panel commands and all readable object commands go into
 * queues for others to take. The visitors, the wanted settings and the queues are shared between
 * threads; the applied settings, the waiting logins and the refusal logs belong to the link's
 * thread, so public methods that need them post their work.
 */
#include "station/network/workstations/station_server.h"

#include "platform/time/clock.h"
#include "station/core/rights/workstation_number.h"
#include "station/events/commands/command_rules.h"

namespace {

using Settings = CThread_server_of_ZV2plus::Settings;
using Verdict = s_netmsg_base_path_answer::Verdict;

// Checking a password takes a while, and the alarms for all clients wait meanwhile. A real client tries five times.
constexpr int kMaxLoginAttempts = 10;

// Or passwords could be guessed, over as many connections as there are places.
constexpr auto kPauseAfterRefusedLogin = 1s;

// Compares only what a login rests on. A change of rights alone keeps the connection, because
// CheckClient looks them up in the current settings for each request; a workstation missing from
// either set has to go.
bool IsStillAdmitted(quint8 workstation, const Settings& before, const Settings& now)
{
    const auto old = before.accounts.find(workstation);
    const auto current = now.accounts.find(workstation);
    return old != before.accounts.end() && current != now.accounts.end() && current->second.enabledToConnect &&
           current->second.login == old->second.login && current->second.passwordHash == old->second.passwordHash;
}

} // namespace

CThread_server_of_ZV2plus::CThread_server_of_ZV2plus(NetMessQueue& intake)
    : WorkstationLink("station server", kServerWorkstation, intake)
{
}

void CThread_server_of_ZV2plus::Configure(const Settings& settings)
{
    // Exchange returns the former settings, so handing over the same ones again disturbs nobody.
    if (m_wanted.Exchange(settings) != settings)
        Post([this, settings] { Apply(settings); });
}

void CThread_server_of_ZV2plus::Run()
{
    WorkstationLink::Run();
    using Link = C_SOCKET_native_link;
    Link* engine = &Engine();
    // The visitor's login time starts here. The later lookups with at() rely on this entry, since
    // at() throws for an unknown connection.
    connect(engine, &Link::Opened, engine,
            [this](s_native_conn_key connection) { m_visitors.Update([&](Visitors& all) { all[connection] = {}; }); });
    // The waiting logins go together with the visitor; one left behind would reach AnswerLogin
    // without a visitor to look up.
    connect(engine, &Link::Closed, engine, [this](s_native_conn_key connection) {
        m_visitors.Update([&](Visitors& all) { all.erase(connection); });
        std::erase_if(m_waitingLogins, [connection](const auto& login) { return login.connection == connection; });
    });
    // No timer wakes a login that is held back for its address, so this regular pass picks it up
    // once the hold has expired. Stale connections go first and need no answer any more.
    connect(engine, &Link::Checked, engine, [this] {
        DropStalePending();
        AnswerLogins();
        m_refusedLogins.LogIfDue();
    });
    // A pause left over from a former run would hold up every login of this one.
    m_loginsPaused = false;
    Apply(m_wanted.Get());
}

void CThread_server_of_ZV2plus::Apply(const Settings& settings)
{
    // Must come before m_settings is overwritten, which still holds what the clients logged in
    // with. The list is a copy, so closing connections cannot disturb the loop.
    for (const auto& [workstation, connection] : GetConnectedList()) {
        if (!IsStillAdmitted(workstation, m_settings, settings))
            Engine().CloseConnection(connection);
    }
    m_settings = settings;
    Engine().Listen(settings.port, kMaxClients);
}

void CThread_server_of_ZV2plus::DropStalePending()
{
    // Works on a copy, because closing a connection may erase its visitor. Those that have logged
    // in are passed over, however old their timer.
    for (const auto& [connection, visitor] : m_visitors.Get()) {
        if (!visitor.workstation && visitor.loginTime.IsExpired())
            Engine().CloseConnection(connection);
    }
}

std::optional<quint8> CThread_server_of_ZV2plus::LoggedInPeer(s_native_conn_key connection) const
{
    // An unknown connection and one that has not logged in look the same to the caller.
    return m_visitors.Read([connection](const Visitors& all) {
        const auto found = all.find(connection);
        return found == all.end() ? std::nullopt : found->second.workstation;
    });
}

std::map<quint8, s_native_conn_key> CThread_server_of_ZV2plus::GetConnectedList() const
{
    return m_visitors.Read([](const Visitors& all) {
        std::map<quint8, s_native_conn_key> connected;
        for (const auto& [connection, visitor] : all) {
            // Authorise refuses a number that is already connected, so emplace has no duplicates
            // to drop.
            if (visitor.workstation)
                connected.emplace(*visitor.workstation, connection);
        }
        return connected;
    });
}

std::vector<ConnectionRow> CThread_server_of_ZV2plus::ConnectionRows(ConnectionChoice choice) const
{
    // The snapshot is taken separately and may hold a connection without a visitor. The index
    // operator then adds a blank one, to this copy only, and the row is shown as pending.
    Visitors visitors = m_visitors.Get();
    std::vector<ConnectionRow> rows;
    for (const auto& [connection, state] : Snapshot()) {
        const Visitor& visitor = visitors[connection];
        if (visitor.workstation && choice != ConnectionChoice::Pending) {
            const QString number = QString::number(*visitor.workstation);
            rows.push_back({state, true, number, " autorized<WS " + number + ">"});
        } else if (!visitor.workstation && choice != ConnectionChoice::Authorised) {
            const QString waiting = visitor.loginTime.FormatState("wait autoriz");
            rows.push_back({state, false, "?", " " + visitor.lastRefusal + "|" + waiting});
        }
    }
    return rows;
}

void CThread_server_of_ZV2plus::SendToWorkstation(quint8 workstation, e_netcmd command, const QByteArray& payload)
{
    // A workstation that is not connected is passed over without a word to the caller.
    const auto connected = GetConnectedList();
    if (const auto found = connected.find(workstation); found != connected.end())
        Send(found->second, command, payload);
}

void CThread_server_of_ZV2plus::SendToAll(e_netcmd command, const QByteArray& payload)
{
    for (const auto& [workstation, connection] : GetConnectedList())
        Send(connection, command, payload);
}

bool CThread_server_of_ZV2plus::TakeLoginPacket(s_native_conn_key connection, const s_netpacket& packet)
{
    if (packet.command != e_netcmd_ws_account)
        return false;
    // Repeated accounts count as well. With a limit of 10, the eleventh packet on a connection is
    // still taken as a login packet, but dropped without an answer.
    const bool mayTry = m_visitors.Update([connection](Visitors& all) {
        int& attempts = all.at(connection).loginAttempts;
        if (attempts >= kMaxLoginAttempts)
            return false;
        ++attempts;
        return true;
    });
    if (mayTry) {
        // The address is kept with the login because a refusal holds back the address, not just
        // the connection.
        m_waitingLogins.push_back({connection, Engine().GetConnInfo(connection)->info.address, packet});
        AnswerLogins();
    }
    return true;
}

/// Passes over the addresses that have just been refused, so that nobody else waits for them.
void CThread_server_of_ZV2plus::AnswerLogins()
{
    // Expired holds are removed first, so that mere presence in the map means "held" below.
    std::erase_if(m_heldAddresses, [](const auto& held) { return held.second.IsExpired(); });
    while (!m_loginsPaused) {
        // Takes the earliest login whose address is free. If A, A and B wait and the first A is
        // refused, B is next after the pause, and the second A stays until A's hold of 1 s is
        // over.
        const auto next = std::ranges::find_if(
            m_waitingLogins, [this](const WaitingLogin& login) { return !m_heldAddresses.contains(login.address); });
        if (next == m_waitingLogins.end())
            return;
        // Taken out of the queue before it is answered, so that nothing done meanwhile to the
        // queue can affect it.
        const WaitingLogin login = std::move(*next);
        m_waitingLogins.erase(next);
        AnswerLogin(login);
    }
}

void CThread_server_of_ZV2plus::AnswerLogin(const WaitingLogin& login)
{
    const s_native_conn_key connection = login.connection;
    // Authorise reads the visitors itself, so it is finished before the update below takes hold of
    // them.
    const Status admitted = Authorise(connection, login.packet);
    // The number is recorded before the answer is written, so the client already counts as logged
    // in when it hears of it. A refusal leaves an earlier login untouched.
    m_visitors.Update([&](Visitors& all) {
        if (admitted)
            all.at(connection).workstation = login.packet.sender_ws;
        else
            all.at(connection).lastRefusal = admitted.Reason();
    });
    const auto answer = admitted ? s_netmsg_base_path_answer{Verdict::Accepted, {}, m_settings.databasePath}
                                 : s_netmsg_base_path_answer{Verdict::Refused, admitted.Reason()};
    Write(connection, e_netcmd_base_path_answer, s_netmsg_ToText(answer));
    // An acceptance sets no pause, so AnswerLogins goes straight on to the next login.
    if (admitted)
        return;

    // A client that has repeated its account is logged in all the same.
    if (!LoggedInPeer(connection)) {
        m_heldAddresses[login.address] = s_TickTimer(kPauseAfterRefusedLogin);
        m_refusedLogins.Add(1, QHostAddress(login.address));
    }
    // One refusal for each turn of the event loop, so that a crowd of strangers holds up no alarm for longer than that.
    m_loginsPaused = true;
    // Posted rather than called, so that other events get their turn before the next login is
    // checked.
    Post([this] {
        m_loginsPaused = false;
        AnswerLogins();
    });
}

Status CThread_server_of_ZV2plus::Authorise(s_native_conn_key connection, const s_netpacket& packet) const
{
    if (LoggedInPeer(connection))
        return Failure{"отказ: ПОВТОРНАЯ авторизация"};
    // Checked again here, because the login may have waited behind a hold or a pause while its
    // time ran on.
    if (m_visitors.Get().at(connection).loginTime.IsExpired())
        return Failure{"отказ: отсутствие в очереди на авторизацию"};
    if (packet.payload.isEmpty())
        return Failure{"отказ:неверный формат команды (1)"};
    const auto account = s_netmsg_FromText<s_netmsg_ws_account>(packet.payload);
    if (!account)
        return Failure{"отказ: неверный формат команды (2)"};
    if (const Status checked = CheckAccount(*account); !checked)
        return checked;
    // AnswerLogin records the number from the packet's header, while the password was checked for
    // the one in the account, so the two must agree.
    if (packet.sender_ws != account->workstation)
        return Failure{"отказ:неверный формат команды (3)"};
    // The connection that is already there keeps the number. This comes after the password check,
    // so only someone who passed it learns that the number is in use.
    if (GetConnectedList().contains(account->workstation))
        return Failure{"отказ: РС уже зарегистрирована "};
    return {};
}

Status CThread_server_of_ZV2plus::CheckAccount(const s_netmsg_ws_account& account) const
{
    if (!WsNum_IsClient(account.workstation))
        return Failure{"отказ: отказ невалидный номер РС"};
    const auto found = m_settings.accounts.find(account.workstation);
    if (found == m_settings.accounts.end())
        return Failure{"отказ: РС не найдена"};
    const s_WorkstationRecord& stored = found->second;
    if (!stored.enabledToConnect)
        return Failure{"отказ: РС отключена"};
    // Before the password, which another refusal would confirm.
    if (account.buildDate != m_settings.buildDate)
        return Failure{"отказ: неверная дата компиляции"};
    // One reason covers both cases, so the answer does not tell which of the two was wrong.
    if (stored.login != account.login || !stored.CheckPassword(account.password))
        return Failure{"отказ: неверный логин-пароль"};
    return {};
}

Permission CThread_server_of_ZV2plus::CheckClient(quint8 workstation, Action action) const
{
    // An unknown number, such as the 0 of a connection that has not logged in, is judged by
    // default rights.
    const auto found = m_settings.accounts.find(workstation);
    return CheckWorkstation(action, found == m_settings.accounts.end() ? WorkstationRights{} : found->second.rights);
}

bool CThread_server_of_ZV2plus::Grants(s_native_conn_key connection, e_netcmd command, Action action)
{
    const Permission permission = CheckClient(WsNumOfConnection(connection), action);
    if (!permission)
        WriteRefusal(connection, command, permission.Why());
    return bool(permission);
}

void CThread_server_of_ZV2plus::Refuse(quint8 workstation, e_netcmd command, Refusal refusal)
{
    // Posted because the refusal logs belong to the link's thread. The workstation is looked up
    // only when the work runs; if it has gone by then, the refusal is just logged.
    Post([=, this] {
        const auto connected = GetConnectedList();
        if (const auto found = connected.find(workstation); found != connected.end())
            WriteRefusal(found->second, command, refusal);
        else
            LogRefusal(workstation, command, refusal);
    });
}

void CThread_server_of_ZV2plus::WriteRefusal(s_native_conn_key connection, e_netcmd command, Refusal refusal)
{
    LogRefusal(WsNumOfConnection(connection), command, refusal);
    Write(connection, e_netcmd_answer, s_netmsg_ToText(s_netmsg_answer{qint32(refusal), command}));
}

void CThread_server_of_ZV2plus::LogRefusal(quint8 workstation, e_netcmd command, Refusal refusal)
{
    // A new entry starts with its pause expired, so the first refusal is logged at once. If 25
    // come within 5 s, one line says 1 so far; the next refusal after the 10 s logs 26, so the
    // silenced ones still show in the total.
    RefusalLog& log = m_refusalLogs[workstation];
    ++log.total;
    if (log.pause.RestartIfExpired()) {
        qWarning("workstation %d: command refused (packet %d, %llu so far): %s", workstation, command, log.total,
                 qUtf8Printable(Permission(refusal).Reason()));
    }
}

bool CThread_server_of_ZV2plus::Admits(s_native_conn_key connection, const s_NetMess& message)
{
    // Only operator messages whose code stands for an action are checked; the others pass without
    // a look at the rights.
    const auto action = message.body.m_chKind == kMessKindOperator ? ActionOfEvent(message.body.m_wCode) : std::nullopt;
    return !action || Grants(connection, e_netcmd_mess, *action);
}

bool CThread_server_of_ZV2plus::MayPushPictures(quint8 workstation) const
{
    return bool(CheckClient(workstation, Action::OpenConfigurator));
}

void CThread_server_of_ZV2plus::OnPacket(s_native_conn_key connection, const s_netpacket& packet)
{
    if (packet.command == e_netcmd_time_request) {
        Write(connection, e_netcmd_server_time, s_netmsg_ServerTimeToText(platform::LocalNow()));
    } else if (packet.command == e_netcmd_obx_command) {
        const auto command = s_netmsg_FromText<s_netmsg_obx_command>(packet.payload);
        // The command is read first, so an unreadable one is dropped without a refusal. Beyond
        // 1000 waiting commands the queue takes no more.
        if (command && Grants(connection, e_netcmd_obx_command, Action::CommandPanel))
            m_panelCommands.Push({packet.sender_ws, *command}, WhenFull::Refuse);
    } else if (packet.command == e_netcmd_np_command) {
        // Answered in its turn, whatever becomes of it.
        const Permission permission = CheckClient(packet.sender_ws, Action::OpenConfigurator);
        // Only logged, not answered: an answer written from here could overtake those to commands
        // still in the queue, and the client matches answers by order alone. The command is queued
        // with its permission instead.
        if (!permission)
            LogRefusal(packet.sender_ws, e_netcmd_np_command, permission.Why());
        if (const auto command = s_netmsg_FromText<s_netmsg_np_command>(packet.payload))
            m_objectCommands.Push({connection, *command, bool(permission)}, WhenFull::Refuse);
    }
}
