#include "station/runtime/station_runtime.h"

#include "common/threads/locked_queue.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/time/timer.h"
#include "station/core/operator_interface.h"
#include "station/core/pictures/picture_store.h"
#include "station/database/message_hold.h"
#include "station/events/decoder/scrambling.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "station/runtime/client_start.h"
#include "station/runtime/console_interface.h"
#include "station/runtime/parts/client_stand_in.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/parts/database_upkeep.h"
#include "station/runtime/parts/feedback_routes.h"
#include "station/runtime/parts/journal_saver.h"
#include "station/runtime/parts/links/cabinet_link.h"
#include "station/runtime/parts/links/companion_link.h"
#include "station/runtime/parts/links/modem_link.h"
#include "station/runtime/parts/links/panel_port.h"
#include "station/runtime/parts/links/receiver_link.h"
#include "station/runtime/parts/links/station_network.h"
#include "station/runtime/parts/message_intake.h"
#include "station/runtime/parts/outside_services.h"
#include "station/runtime/server_start.h"
#include "station/runtime/shift/operator_shift.h"
#include "station/runtime/sound/station_sounds.h"
#include "station/runtime/stored_settings.h"
#include "station/runtime/supervisor.h"

#include <QScopedValueRollback>

namespace {

constexpr std::size_t kMaxCallingPersons = 1000;
constexpr auto kStartPatience = 1min;

void CreateFolders()
{
    Status made = platform::CreateInstallationFolder();
    if (made)
        made = platform::MakeFolders(platform::InstallationPath("MESS_SOUNDS/DEMO"));
    if (!made)
        qWarning().noquote() << "The installation folder is incomplete:" << made.Reason();
}

template <typename Part, typename... Arguments>
std::unique_ptr<Part> MakeInPlusEdition(const StationContext& station, Arguments&... arguments)
{
    return station.state.m_edition == Edition::Plus ? std::make_unique<Part>(station, arguments...) : nullptr;
}

} // namespace

/// The order is that of construction, and so the order in which the hub starts and stops the parts.
struct StationRuntime::Parts {
    const RuntimeOptions options;
    OperatorInterface& ui;
    ConsoleInterface& console;

    StationState state{options.edition};
    ReferenceData data{};
    Journal journal{state, data, ui};
    MessageProcessor processor{state, data, journal, ui};
    Hub hub{state};
    const StationContext station{state, data, journal, processor, ui, console, hub};

    OperatorShift shift{station};
    ObjectPictureStore pictures{state.m_settings, ui};
    StationSounds sounds{station, options.makeSoundOutput};
    s_LockedQueue<QString> callingPersons{kMaxCallingPersons};

    MessageIntake intake{station};
    std::unique_ptr<ReceiverLink> receiver = MakeInPlusEdition<ReceiverLink>(station, intake);
    PanelPort panel{station, intake};
    FeedbackRoutes feedback{station, panel, receiver.get()};
    ModemLink modem{station, panel.Shared(), options.modemTimeoutScale};
    OutsideServices services{station, modem.Modem(), options.fireMonitoring};
    std::unique_ptr<CabinetLink> cabinet = MakeInPlusEdition<CabinetLink>(station);
    CompanionLink companion{station};
    StationNetwork network{station, intake, feedback, pictures};
    ClientStandIn standIn{station, network};

    DataRefresh refresh{station, services.Fire()};
    JournalSaver saver{station};
    DatabaseUpkeep upkeep{station};
    Supervisor supervisor{station,
                          {panel.Shared(), modem.Modem(), receiver.get(), cabinet.get(), options.fireMonitoring},
                          [this] { sounds.PlayReminder(); }};
};

StationRuntime::StationRuntime(const RuntimeOptions& options, OperatorInterface& ui, ConsoleInterface& console)
{
    CreateFolders();
    m_parts.reset(new Parts{options, ui, console});
    LoadStoredSettings(m_parts->state.m_settings);

    connect(&m_parts->processor, &MessageProcessor::LampsChanged, this, &StationRuntime::LampsChanged);
    connect(&m_parts->journal, &Journal::LampsChanged, this, &StationRuntime::LampsChanged);
    connect(&m_parts->refresh, &DataRefresh::LampsChanged, this, &StationRuntime::LampsChanged);
    connect(&m_parts->supervisor, &Supervisor::LampsChanged, this, &StationRuntime::LampsChanged);
    connect(&m_parts->network, &StationNetwork::LampsChanged, this, &StationRuntime::LampsChanged);
    connect(&m_parts->refresh, &DataRefresh::Reloaded, this, &StationRuntime::StateChanged);

    StationNetwork& network = m_parts->network;
    connect(&m_parts->saver, &JournalSaver::Saved, &network, &StationNetwork::NotifyClients);
    // Queued: the restart stops the very timer that has noticed the loss.
    connect(&network, &StationNetwork::ServerLost, this, &StationRuntime::RestartClient, Qt::QueuedConnection);
    m_parts->supervisor.AddIndicatorSource([&network](Indicators& indicators) { network.FillIndicators(indicators); });
}

StationRuntime::~StationRuntime()
{
    blockSignals(true);
    Close();
}

void StationRuntime::StartWork(bool keepOperator)
{
    StationPhase& phase = State().m_phase;
    if (m_switching || m_closed || phase != Phase::Off)
        return;
    const QScopedValueRollback switching(m_switching, true);
    phase.Enter(Phase::Starting);
    Start(keepOperator);
    if (phase.IsStarting())
        phase.Enter(phase == Phase::ShiftBegins ? Phase::Working : Phase::Off);

    if (m_closed)
        Stop();
    else if (phase.IsStarted())
        BeginWork();
    emit StateChanged();
}

void StationRuntime::Start(bool keepOperator)
{
    Parts& parts = *m_parts;
    if (const Status sound = CheckDecodingArrays(); !sound) {
        parts.ui.Ask({.text = sound.Reason(), .choices = Choices::Ok});
        parts.console.RequestExit();
        return;
    }

    const DocumentFaults faults = LoadStoredSettings(parts.state.m_settings);
    if (!keepOperator)
        parts.shift.RecallLastOperator();
    // No alarm is heard until the start has ended with a login, and the PC may have restarted by itself at night.
    platform::Timer siren([&parts] { CallWithSiren(parts.station); });
    if (parts.state.m_curOperator.number != kNoOperator)
        siren.Start(keepOperator ? StationNetwork::kSirenPeriod : kStartPatience);
    if (!TellOfUnreadSettings(parts.state, parts.ui, faults)) {
        parts.console.RequestExit();
        return;
    }
    if (parts.state.IsServer())
        ServerStartUp(parts.station, parts.refresh, parts.shift);
    else
        ClientStart(parts.station, parts.network, parts.refresh, parts.shift, m_closed).Run(keepOperator);
}

void StationRuntime::BeginWork()
{
    m_parts->hub.BeginWork();
    // An alarm that was raised while a client had lost its server has waited long enough.
    m_parts->supervisor.Remind();
    emit WorkStarted();
}

void StationRuntime::StopWork()
{
    if (m_switching || m_closed)
        return;
    const QScopedValueRollback switching(m_switching, true);
    Stop();
    emit StateChanged();
}

void StationRuntime::StopForRestart()
{
    StopWork();
    m_restartPending = true;
}

void StationRuntime::Stop()
{
    Parts& parts = *m_parts;
    StationState& state = parts.state;
    if (state.m_phase == Phase::Working)
        state.m_phase.Enter(Phase::Stopping);
    emit WorkStopping();

    parts.hub.StopInput();
    parts.intake.TakeWhatIsLeft();
    const MessageHold hold(state);
    parts.processor.LogProgramStopEvents();
    parts.hub.EndWork();
    StoreSettings();

    state.m_db.Close();
    if (state.m_phase != Phase::Off)
        state.m_phase.Enter(Phase::Off);
    state.m_bDataLoaded = false;
    state.m_curOperator = {};
    parts.journal.BottomRows().Clear();
    parts.journal.Rows().Clear();
    parts.journal.Rows().SetFilterObject({}, false);
    parts.data.m_Objects.m_a_ConditionsNP_clear_objects_and_lamps_too();
    emit LampsChanged();
}

void StationRuntime::RestartClient()
{
    // A reload may have begun since the call, and runs the event loop; it could not end under a restart. The network
    // calls again.
    if (m_switching || State().m_phase != Phase::Working || !m_parts->network.NeedsRestart())
        return;
    const s_OperatorRecord onShift = State().m_curOperator;
    StopWork();
    State().m_curOperator = onShift;
    StartWork(true);
}

bool StationRuntime::ConfirmExit()
{
    // The work has stopped already, or never began: a "No" would leave a station that takes no alarms.
    if (State().m_phase == Phase::Off)
        return true;
    const bool confirmed =
        Ui().Ask({"Вы действительно хотите выйти из программы?", "Закрытие программы"}) == Answer::Yes;
    // A client may have lost its server under the question, and its operator have given up.
    return confirmed || State().m_phase == Phase::Off;
}

void StationRuntime::Close()
{
    // Under a dialog of the start nothing may be taken away; the start stops the work itself when it returns.
    StopWork();
    m_closed = true;
    m_parts->supervisor.Close();
    m_parts->sounds.Player().Stop();
}

bool StationRuntime::IsLoaderOnly() const
{
    return m_parts->state.m_phase == Phase::LoaderOnly;
}

QString StationRuntime::Title() const
{
    const StationState& state = m_parts->state;
    const char* role = !state.m_phase.IsStarted() ? "отключено" : state.IsServer() ? "Сервер" : "Клиент";
    return EditionName(state.m_edition) + " - Watcher - " + role + (IsLoaderOnly() ? " - ЖУРНАЛ НЕ ВЕДЁТСЯ" : "");
}

bool StationRuntime::SaveSettings()
{
    const bool stored = StoreSettings();
    if (stored && State().m_phase.IsStarted())
        m_parts->hub.ApplySettings();
    return stored;
}

bool StationRuntime::StoreSettings()
{
    const Status saved = SaveStoredSettings(State().m_settings, Data().m_a_SendWays);
    if (!saved)
        Ui().Notify({.text = saved.Reason(), .severity = Severity::Error});
    return bool(saved);
}

const RuntimeOptions& StationRuntime::Options() const
{
    return m_parts->options;
}

const StationContext& StationRuntime::Context()
{
    return m_parts->station;
}

OperatorShift& StationRuntime::Shift()
{
    return m_parts->shift;
}

Supervisor& StationRuntime::Supervision()
{
    return m_parts->supervisor;
}

DataRefresh& StationRuntime::Refresh()
{
    return m_parts->refresh;
}

JournalSaver& StationRuntime::Saver()
{
    return m_parts->saver;
}

DatabaseUpkeep& StationRuntime::Upkeep()
{
    return m_parts->upkeep;
}

ObjectPictureStore& StationRuntime::Pictures()
{
    return m_parts->pictures;
}

PanelFeedback& StationRuntime::Feedback()
{
    return m_parts->feedback;
}

PanelPort& StationRuntime::Panel()
{
    return m_parts->panel;
}

GsmModem& StationRuntime::Modem()
{
    return m_parts->modem.Modem();
}

Notifier& StationRuntime::Notifications()
{
    return m_parts->services.Notifications();
}

SoundPlayer& StationRuntime::Sounds()
{
    return m_parts->sounds.Player();
}

CZorvanNMessServiceSocket& StationRuntime::Companion()
{
    return m_parts->companion.Channel();
}

StationNetwork& StationRuntime::Network()
{
    return m_parts->network;
}

s_LockedQueue<QString>& StationRuntime::CallingPersons()
{
    return m_parts->callingPersons;
}

ReceiverLink* StationRuntime::Receiver()
{
    return m_parts->receiver.get();
}
