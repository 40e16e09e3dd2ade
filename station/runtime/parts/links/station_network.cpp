#include "station/runtime/parts/links/station_network.h"

#include "station/core/is_among.h"
#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/actions/operator_actions.h"
#include "station/events/commands/command_rules.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/network/workstations/client_login.h"
#include "station/objects/lamps/lamp_sync.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"
#include "station/runtime/build_date.h"
#include "station/runtime/console_interface.h"
#include "station/runtime/parts/feedback_routes.h"
#include "station/runtime/parts/message_intake.h"
#include "station/runtime/sound/station_sounds.h"
#include "station/runtime/supervision/indicators.h"

namespace {

constexpr std::size_t kPanelCommandsPerTick = 5;
constexpr auto kSmallestClockChange = 1s;
constexpr auto kReloadPatience = 10s;
constexpr quint16 kObjectEditCodes[] = {kOperObjectRenumbered, kOperObjectChanged, kOperObjectAdded,
                                        kOperObjectDeleted};

/// Changes only when somebody sets the computer's clock.
std::chrono::milliseconds WallClockOffset()
{
    return std::chrono::milliseconds(platform::UtcNow().toMSecsSinceEpoch()) - platform::MonotonicNow();
}

/// The client has asked the same rules, but may not yet have heard that the object was armed or the team deleted.
Permission CheckClientsEvent(const ReferenceData& data, const s_NetMess& event)
{
    const s_MessBody& body = event.body;
    if (body.m_chKind == kMessKindOperator && body.m_wCode == kOperMaintenanceOn)
        return CheckMaintenance(data, body.m_Addr);
    if (body.m_chKind == kMessKindOperator && body.m_wCode == kOperTeamCalled)
        return CheckTeamCall(data, body.m_wValue8, body.m_Addr, event.operatorNumber);
    return {};
}

} // namespace

StationNetwork::StationNetwork(const StationContext& station, MessageIntake& intake, FeedbackRoutes& feedback,
                               ObjectPictureStore& pictures)
    : StationPart(station), m_feedback(feedback), m_serverFiles(m_server, station.data, station.ui),
      m_clientFiles(m_client, station.ui)
{
    station.processor.Outputs().workstations = this;
    pictures.SetServerLink(&m_clientFiles);
    intake.AddQueue(m_messages, [this](const s_NetMess& copy) { return TakeCopy(copy); });
    feedback.SetServerRoute([this](const FeedbackCommand& command) {
        return !command.setClock && m_client.SendCommand(e_netcmd_obx_command, s_netmsg_ToText(command));
    });
    connect(&m_client, &CThread_client_of_ZV2plus::NoticeReceived, this,
            [this](const QString& text) { m_station.ui.Notify({text}); });
    connect(&m_client, &CThread_client_of_ZV2plus::CommandsInDoubt, this, [this] {
        m_station.ui.Notify(
            {"Связь с сервером прервалась. Команды, отданные незадолго до этого, могли до него не дойти.\n\n"
             "Когда связь вернётся, посмотрите в журнале, выполнены ли они."});
    });

    station.hub.Every(Hub::kTick, During::Work, [this] { ServeClients(); });
    station.hub.Every(200ms, During::Work, [this] {
        if (m_station.state.IsDataReady())
            m_serverFiles.s_netmsg_ServePendingAsks();
        m_clientFiles.s_netmsg_ServePendingAsks();
    });
    station.hub.Every(1800ms, During::Work, [this] { m_serverFiles.TakeClientPictures(); });
    station.hub.Every(1s, During::Work, [this] { m_serverFiles.RunObjectCommands(); });
    station.hub.Every(1s, During::Work, [this] { FollowServer(); });
    station.hub.Every(3s, During::Work, [this] {
        if (!NeedsRestart())
            return;
        // When the server's computer has restarted, the connection to the database may be the first to break.
        m_client.DoubtCommands();
        emit ServerLost();
    });
    station.hub.Every(kSirenPeriod, During::Work, [this] { CallWhileCardIsOpen(); });
    station.hub.Every(1s, During::Work, [this] { WatchClock(); });
    station.hub.Every(1s, During::WorkOrLoader, [this] {
        const StationState& state = m_station.state;
        m_portNotice.Check(m_server, state.m_settings.m_netServerPort, state.m_workstations.AnyEnabled());
    });
}

std::vector<ConnectionRow> StationNetwork::ConnectionRows(ConnectionChoice choice) const
{
    return m_server.IsRunning() ? m_server.ConnectionRows(choice) : m_client.ConnectionRows(choice);
}

void StationNetwork::FillIndicators(Indicators& indicators) const
{
    if (m_server.IsRunning())
        indicators.serverPort = m_station.state.m_settings.m_netServerPort;
    // A client that has logged in but cannot open the server's database does not work yet.
    const StationState& state = m_station.state;
    if (state.IsClient())
        indicators.client =
            state.m_phase.IsStarted() && ReachesServer() ? IndicatorState::Working : IndicatorState::Fault;
    indicators.clockDifference = m_client.ClockDifference();
}

Status StationNetwork::DownloadPicture(s_ObjAddr address, int index)
{
    return m_station.state.IsClient() ? m_clientFiles.DownloadPicture(address, index) : Status();
}

std::optional<QString> StationNetwork::LogIn(int attempt, Progress& progress, const std::function<bool()>& isClosing)
{
    const s_ProgramSettings& settings = m_station.state.m_settings;
    const s_netmsg_ws_account account{settings.GetWorkStation(), settings.m_OwnWsRecord.name, settings.GetNetLogin(),
                                      settings.GetNetPassword(), BuildDateText(false)};
    m_client.Stop();
    m_messages.Clear();
    ConfigureClient();
    return LogInToServer(m_client, account, attempt, progress, isClosing);
}

void StationNetwork::ConfigureClient()
{
    const s_ProgramSettings& settings = m_station.state.m_settings;
    m_client.Configure({settings.m_netClientAddress, PortFromText(settings.m_netClientPort)});
}

void StationNetwork::ApplySettings()
{
    ConfigureClient();
    const StationState& state = m_station.state;
    // Without its password no client can open the database.
    if (!state.IsServer() || !state.m_db.IsOpen() || state.m_phase != Phase::Working ||
        state.m_settings.IsLocked(state.m_settings.m_databasePassword)) {
        m_server.Stop();
        return;
    }
    // A reload empties the table of workstations for a moment, which must not throw them out.
    if (m_station.data.m_bReloadRunning)
        return;
    m_server.Configure({PortFromText(state.m_settings.m_netServerPort), state.m_db.Location().path,
                        BuildDateText(false), state.m_workstations.All()});
    if (!m_server.IsRunning())
        m_server.Start();
}

void StationNetwork::BeginWork()
{
    m_digestDue.Clear();
    m_waitNotices.ForceExpired();
    m_wallClockOffset = WallClockOffset();
    m_client.s_netmsg_SendToServer(e_netcmd_time_request);
}

void StationNetwork::StopInput()
{
    // The server journals what its clients have sent. A client has nothing to add to what the server has sent, and
    // stays connected for its own last events.
    m_server.Stop();
    if (!m_station.state.IsServer())
        m_messages.Clear();
}

std::vector<quint8> StationNetwork::AuthorisedClients() const
{
    std::vector<quint8> clients;
    for (const auto& [workstation, connection] : m_server.GetConnectedList())
        clients.push_back(workstation);
    return clients;
}

void StationNetwork::SendToClient(quint8 workstation, const s_NetMess& message)
{
    m_server.SendToWorkstation(workstation, e_netcmd_mess, s_netmsg_MessToText(message));
}

void StationNetwork::TellClient(quint8 workstation, const QString& text)
{
    m_server.SendToWorkstation(workstation, e_netcmd_notify, text.toUtf8());
}

void StationNetwork::SendToServer(const s_NetMess& message)
{
    const QByteArray text = s_netmsg_MessToText(message);
    if (message.body.m_chKind == kMessKindOperator && ActionOfEvent(message.body.m_wCode))
        m_client.SendCommand(e_netcmd_mess, text);
    else
        m_client.s_netmsg_SendToServer(e_netcmd_mess, text);
}

/// False when it must be offered again. The link has already refused what the sender has no right to.
bool StationNetwork::TakeCopy(const s_NetMess& copy)
{
    const Permission permission = m_station.state.IsServer() ? CheckClientsEvent(m_station.data, copy) : Permission();
    if (!permission) {
        m_server.Refuse(copy.body.m_bySourceWs, e_netcmd_mess, permission.Why());
        return true;
    }
    if (AwaitsReload(copy) || !m_station.processor.ProcessNetMessage(copy))
        return false;
    // While the reload keeps failing, the next edit does not wait anew.
    const bool keepsFailing = m_reloadAwaited && m_reloadAwaited->IsExpired() &&
                              m_station.data.m_db_changes_list[WatchedTable::Objects].changed;
    if (!keepsFailing)
        m_reloadAwaited.reset();
    return true;
}

/// Until another workstation's edit is loaded, alarms are taken by the old card or dropped as unregistered, so it does
/// not wait for the poll. The server journals the edit afterwards, because the row says whether the object is armed. A
/// reload that fails, or a stop, must not hold up the client's other events behind it.
bool StationNetwork::AwaitsReload(const s_NetMess& copy)
{
    if (copy.body.m_chKind != kMessKindOperator || !IsAmong(copy.body.m_wCode, kObjectEditCodes))
        return false;
    ChangeCounter& objects = m_station.data.m_db_changes_list[WatchedTable::Objects];
    if (!m_reloadAwaited) {
        m_reloadAwaited.emplace(kReloadPatience);
        objects.changed = true;
    }
    const StationState& state = m_station.state;
    return objects.changed && state.IsServer() && state.m_phase == Phase::Working && !m_reloadAwaited->IsExpired();
}

void StationNetwork::ServeClients()
{
    if (!m_station.state.IsDataReady())
        return;
    for (const auto& [workstation, command] : m_server.PanelCommands().Take(kPanelCommandsPerTick)) {
        m_feedback.CZorvanNView_SendPKPfeedback(command, [this, workstation = workstation] {
            m_server.Refuse(workstation, e_netcmd_obx_command, Refusal::NoWayToPanel);
        });
    }
}

void StationNetwork::FollowServer()
{
    if (!m_client.IsAuthorised() || !m_station.state.IsDataReady())
        return;
    if (const std::optional<Refusal> refusal = m_client.TakeRefusal()) {
        m_station.ui.Notify({"Сервер не выполнил команду.\n\n" + Permission(*refusal).Reason()});
        // The lamps here already show the command as carried out.
        ReportToServerSoon();
        if (refusal == Refusal::WorkstationMayNotControl || refusal == Refusal::WorkstationMayNotConfigure)
            TakeBackRefusedCommands(m_station.processor.Context());
    }
    if (const auto lamps = m_clientFiles.TakeServerLamps()) {
        ReferenceData& data = m_station.data;
        if (ApplyPackedLampStates(data.m_Objects, m_station.state.Workstation(), *lamps, data.m_NewerThanServerLamps))
            emit LampsChanged();
    }
    if (m_digestDue.IsExpired()) {
        if (const auto digest = BaseDigestForServer(m_station.data, m_station.state)) {
            m_station.data.m_NewerThanServerLamps.clear();
            m_clientFiles.SendBaseDigestToServer(*digest);
        }
        m_digestDue.Start(NextBaseDigestPeriod());
    }
    if (m_client.TakeNotifyFlag())
        m_station.journal.Reload();
}

bool StationNetwork::HasLostServer() const
{
    return m_client.IsRunning() && (!m_client.IsAuthorised() || m_station.state.m_db.IsLost());
}

bool StationNetwork::NeedsRestart() const
{
    // The restart empties the objects list, which a reload or an editor is working on. A download fails by itself
    // within seconds, but could not end under a restart that waits for the server.
    const bool busy =
        m_station.data.m_bReloadRunning || m_station.console.IsConfiguratorEditing() || m_clientFiles.IsDownloading();
    return HasLostServer() && !busy;
}

/// A card may stay open all night, and the restart waits for it. Without a word about that, whoever hears the siren
/// looks for an alarm that does not exist. Somebody who types may press the word away unread, so it comes again, but
/// rarely.
void StationNetwork::CallWhileCardIsOpen()
{
    if (!HasLostServer() || !m_station.console.IsConfiguratorEditing())
        return;
    CallWithSiren(m_station);
    // A lost database alone comes back under an open card, too.
    if (!m_client.IsAuthorised() && m_waitNotices.RestartIfExpired()) {
        m_station.ui.Notify({.text = "Связь с сервером прервалась. Чтобы программа подключилась к нему снова, карточка "
                                     "объекта и другие окна конфигуратора должны быть закрыты.",
                             .severity = Severity::Error});
    }
}

void StationNetwork::WatchClock()
{
    const auto before = std::exchange(m_wallClockOffset, WallClockOffset());
    if (std::chrono::abs(m_wallClockOffset - before) < kSmallestClockChange)
        return;
    m_server.SendToAll(e_netcmd_server_time, s_netmsg_ServerTimeToText(platform::LocalNow()));
    m_client.s_netmsg_SendToServer(e_netcmd_time_request);
}
