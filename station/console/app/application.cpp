#include "station/console/app/application.h"

#include "platform/awake/stay_awake.h"
#include "platform/display_loss.h"
#include "platform/instance_lock.h"
#include "platform/process.h"
#include "platform/program_log.h"
#include "platform/quit_signals.h"
#include "platform/storage/installation.h"
#include "platform/time/time_zone.h"
#include "station/console/dialogs/console_dialogs.h"
#include "station/console/frame/main_frame.h"
#include "station/console/view/main_view.h"
#include "station/database/database_server.h"
#include "station/database/firebird/firebird_folder.h"
#include "station/database/station_state.h"
#include "station/resources/icons.h"
#include "station/runtime/station_runtime.h"
#include "station/widgets/look.h"
#include "station/widgets/prompts.h"
#include "station/widgets/window_operator.h"

#include <QSessionManager>

#include <cstdlib>

namespace {

// One name for both editions: they would fight over the database and the ports.
constexpr auto kInstanceName = "runned_AFX_Zorvan3+station";
constexpr auto kInstancePatience = 100ms;
constexpr int kFirstUdpObject = 1;
constexpr int kLastUdpObject = 10;

void ShowNumberLimits()
{
    const QString text = QString("\nМаксимальный номер=%1\nМаксимальный раздел=%2\n"
                                 "Ограничение номера объекта для UDP: %3...%4")
                             .arg(s_ObjAddr::kMaxObjectNumber)
                             .arg(s_ObjAddr::kMaxPartition)
                             .arg(kFirstUdpObject)
                             .arg(kLastUdpObject);
    ShowInfo(nullptr, text, "Максимальный номер и раздел");
}

/// Tells both the person at the screen and whoever reads the log of a start-up script.
int GiveUp(const QString& reason)
{
    qWarning("%s", qUtf8Printable(reason));
    const platform::QuitSignals quitSignals([] { QCoreApplication::exit(); });
    ShowWarning(nullptr, reason);
    return EXIT_FAILURE;
}

} // namespace

CZorvanNApp::CZorvanNApp(int& argc, char** argv, Edition edition)
    : QApplication(argc, argv), m_edition(edition), m_arguments(arguments().mid(1)),
      m_commandLine(CommandLine::Parse(m_arguments, platform::LocalNow().time()))
{
    setApplicationName(EditionName(edition));
    setWindowIcon(DrawIcon(Icon::Station));
    setQuitOnLastWindowClosed(false);
    // A desktop's helper that ends while all windows are hidden would otherwise end the program.
    setQuitLockEnabled(false);
    ApplyStationLook();
}

/// The desktop session has ended. QApplication would ask the windows to close.
bool CZorvanNApp::event(QEvent* event)
{
    if (event->type() != QEvent::Quit)
        return QApplication::event(event);
    platform::AskToQuit();
    return true;
}

int CZorvanNApp::Main(int argc, char** argv, Edition edition)
{
    platform::UseUtf8WithoutLocale();
    platform::FixTimeZone();
    // While the first name server is silent, the system asks the next one after 5 s. Much here has given up by then.
    qputenv("RES_OPTIONS", "timeout:1 attempts:5 " + qgetenv("RES_OPTIONS"));
    platform::PreferXServer();
    platform::KeepWindowSize();
    auto application = std::make_unique<CZorvanNApp>(argc, argv, edition);
    const int exitCode = application->Run();
    platform::DestroyOrExit(std::move(application), exitCode);
    return exitCode;
}

int CZorvanNApp::Run()
{
    if (m_commandLine.task == CommandLine::Task::ShowNumberLimits)
        ShowNumberLimits();
    else if (m_commandLine.task != CommandLine::Task::Nothing)
        return RunAlone();
    return EXIT_SUCCESS;
}

int CZorvanNApp::RunAlone()
{
    if (const Status created = platform::CreateInstallationFolder(); !created)
        return GiveUp(created.Reason());

    platform::InstanceLock instance(kInstanceName);
    const auto outcome = instance.Acquire(kInstancePatience);
    if (outcome == platform::InstanceLock::Outcome::HeldByAnother)
        return GiveUp("Программа уже запущена");
    if (outcome == platform::InstanceLock::Outcome::Failed)
        return GiveUp("Нет доступа к папке " + platform::InstallationFolder());

    platform::KeepProgramLog("station.log");
    if (m_commandLine.task == CommandLine::Task::StopFirebird) {
        StopFirebirdServer();
    } else if (RunStation() == Ending::Restart) {
        instance.Release();
        CloseFirebirdClient();
        if (!platform::WasAskedToQuit())
            return GiveUp(platform::ReplaceThisProcess(applicationFilePath(), m_arguments).Reason());
    }
    return EXIT_SUCCESS;
}

CZorvanNApp::Ending CZorvanNApp::RunStation()
{
    WindowOperator ui;
    ConsoleDialogs dialogs;
    StationRuntime runtime({.edition = m_edition, .fireMonitoring = m_commandLine.fireMonitoring}, ui, dialogs);

    bool closing = false;
    const auto leave = [&] {
        // The closing waits in event loops of its own, which must run to their end.
        if (closing)
            return;
        ui.StopWaiting();
        // A start that went on without its operator would take in alarms and not journal them.
        if (runtime.State().m_phase.IsStarting())
            runtime.Close();
        // Ends the loops of all open dialogs too, so that the station is closed with none of its work under way.
        exit();
    };
    const platform::QuitSignals quitSignals(leave);
    platform::QuitInOrderWhenDisplayEnds();

    CMainFrame frame(runtime);
    ui.SetOwner(&frame);
    dialogs.SetFrame(frame);
    frame.View().SetServiceView(m_commandLine.serviceView);
    connect(&frame, &CMainFrame::ExitConfirmed, this, leave);
    connect(this, &QGuiApplication::commitDataRequest, &frame, [&frame](QSessionManager& session) {
        // A desktop that brings back its last session would start the station a second time, beside its autostart.
        session.setRestartHint(QSessionManager::RestartNever);
        if (session.allowsInteraction() && !frame.AskToLeave())
            session.cancel();
    });
    frame.showMaximized();

    platform::StayAwake awake("Станция принимает тревоги");
    const auto front = connect(this, &QGuiApplication::applicationStateChanged, [&awake](Qt::ApplicationState state) {
        awake.KeepScreenOn(state == Qt::ApplicationActive);
    });

    QMetaObject::invokeMethod(
        &runtime, [&runtime] { runtime.StartWork(); }, Qt::QueuedConnection);
    exec();

    disconnect(front);
    closing = true;
    const bool restart = runtime.IsRestartPending();
    runtime.Close();
    return restart ? Ending::Restart : Ending::Exit;
}
