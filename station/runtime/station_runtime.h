#pragma once

#include "station/core/edition.h"
#include "station/runtime/sound/sound_output.h"
#include "station/runtime/station_context.h"

#include <QObject>

#include <memory>

class CZorvanNMessServiceSocket;
class DataRefresh;
class DatabaseUpkeep;
class GsmModem;
class JournalSaver;
class Notifier;
class ObjectPictureStore;
class OperatorShift;
class PanelFeedback;
class PanelPort;
class ReceiverLink;
class SoundPlayer;
class StationNetwork;
class Supervisor;
template <typename T>
class s_LockedQueue;

struct RuntimeOptions {
    Edition edition = Edition::Plus;
    bool fireMonitoring = false; ///< The command line has "-sc".
    MakeSoundOutput makeSoundOutput = MakeMediaOutput;
    int modemTimeoutScale = 1; ///< See ModemOptions.
};

/// The running station without its windows: owns the data, event processing and the workers, and starts and stops them.
/// For the GUI thread.
///
///     StationRuntime runtime(options, ui, console);  // reads the settings; calls neither ui nor console
///     ... build the windows and connect their signals ...
///     runtime.StartWork();                           // from the event loop: it shows dialogs
///     ...
///     if (runtime.ConfirmExit())
///         runtime.Close();                           // then destroy the windows, and the runtime after them
class StationRuntime : public QObject {
    Q_OBJECT

public:
    /// `ui` and `console` must outlive the runtime.
    StationRuntime(const RuntimeOptions& options, OperatorInterface& ui, ConsoleInterface& console);
    /// Closes, without signals, unless that has been done.
    ~StationRuntime() override;

    /// Opens the database, loads the data, asks for the operator and sets the workers going; the state's phase tells
    /// how far it came. With `keepOperator` the current operator stays. Does nothing inside another start or stop.
    void StartWork(bool keepOperator = false);
    /// Processes the messages that still wait, journals the stop, saves the settings and the lamps, stops the workers,
    /// closes the database and empties the journal and the objects list.
    void StopWork();
    /// Stops the work because a changed setting needs a restart, which comes when the program ends.
    void StopForRestart();
    /// Asks whether to leave the program. Alarms go on being taken in meanwhile.
    bool ConfirmExit();
    /// Stops for good, without a question. No timer runs afterwards.
    void Close();

    /// The start-up login was cancelled or the database is not open: nothing is journaled, only the Loader works.
    bool IsLoaderOnly() const;
    bool IsRestartPending() const { return m_restartPending; }
    /// "Zorvan3+ - Watcher - Сервер" and the like.
    QString Title() const;

    /// Stores the state's settings with their row limit, and hands them to the workers. Tells the operator of a
    /// failure.
    bool SaveSettings();

    const RuntimeOptions& Options() const;
    /// For the functions of operations.h.
    const StationContext& Context();
    StationState& State() { return Context().state; }
    ReferenceData& Data() { return Context().data; }
    Journal& EventJournal() { return Context().journal; }
    MessageProcessor& Processor() { return Context().processor; }
    OperatorInterface& Ui() { return Context().ui; }

    OperatorShift& Shift();
    Supervisor& Supervision();
    DataRefresh& Refresh();
    JournalSaver& Saver();
    DatabaseUpkeep& Upkeep();
    ObjectPictureStore& Pictures();
    PanelFeedback& Feedback();
    PanelPort& Panel();
    /// Its `Link().log` is the common log.
    GsmModem& Modem();
    Notifier& Notifications();
    SoundPlayer& Sounds();
    CZorvanNMessServiceSocket& Companion();
    StationNetwork& Network();
    /// The numbers of responsible persons who ring the station, until the console has shown them.
    s_LockedQueue<QString>& CallingPersons();
    /// Null in the basic edition.
    ReceiverLink* Receiver();

signals:
    /// The title, or which commands are available, may have changed.
    void StateChanged();
    /// The end of a start that has succeeded. See `IsLoaderOnly`.
    void WorkStarted();
    /// The data are still there: save the layouts, and close the windows that show objects.
    void WorkStopping();
    /// From processing, the journal, the reload or the schedules. Comes often: only schedule a repaint.
    void LampsChanged();

private:
    struct Parts;

    void Start(bool keepOperator);
    void BeginWork();
    void Stop();
    void RestartClient();
    bool StoreSettings();

    std::unique_ptr<Parts> m_parts;
    bool m_switching = false; ///< Inside a start or a stop.
    bool m_restartPending = false;
    bool m_closed = false;
};
