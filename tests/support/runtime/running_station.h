#pragma once

#include "station/database/station_state.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "station/runtime/console_interface.h"
#include "station/runtime/shift/operator_login.h"
#include "station/runtime/station_runtime.h"
#include "tests/support/objects/test_station.h"
#include "tests/support/station/scripted_operator.h"

#include <QTcpSocket>

/// Answers the runtime's dialogs from its members, and counts them.
struct ScriptedConsole : ConsoleInterface {
    std::optional<quint16> chosenOperator = kLastOperatorNumber; ///< The emergency chief; nothing cancels the login.
    QString password = "1";
    /// Runs before the one further attempt to open the database; without it the dialog is cancelled.
    std::function<void()> beforeConnectingAgain;
    UpgradeConsent consent;
    std::vector<QString> workstationPasswords; ///< The answers to come; without one the dialog is cancelled.
    bool becomesServer = false;
    bool configuratorEditing = false;

    std::vector<OperatorLogin> logins;
    QStringList connectFailures;
    int exitRequests = 0;

    /// A refused login counts as cancelled.
    std::optional<quint16> AskOperator(const OperatorLogin& login) override;
    bool AskToConnectAgain(const QString& failure, const std::function<Status()>& connect) override;
    UpgradeConsent AskUpgradeConsent() override { return consent; }
    std::optional<QString> AskWorkstationPassword(const QString& login) override;
    bool AskToBecomeServer() override { return becomesServer; }
    bool IsConfiguratorEditing() const override { return configuratorEditing; }
    void RequestExit() override { ++exitRequests; }
};

/// What a sound player was asked for: "play alarm.wav", "close 80.wav".
class RecordedSounds {
public:
    MakeSoundOutput Output();
    QStringList Commands() const { return m_commands.Get(); }

    std::atomic<platform::SoundPath> path = platform::SoundPath::Works;

private:
    s_MutexedValue<QStringList> m_commands;
};

/// An alarm record as the receiver makes it. Each has a device time of its own, so none is a repeat of another.
s_decoded_six_bytes TestAlarm(s_ObjAddr address, quint16 code = kMessZoneAlarm, quint16 zone = 1);

/// Plays the receiver program on a station's link port.
class FakeReceiver {
public:
    explicit FakeReceiver(quint16 port) : m_port(port) {}

    // Both connect first if need be, waiting for the station to listen.
    void Send(const s_decoded_six_bytes& alarm);
    void SendStatus();

    QTcpSocket& Socket() { return m_socket; }

private:
    void Write(const QByteArray& frame);

    const quint16 m_port;
    QTcpSocket m_socket;
};

/// The real station without its windows, on a copy of a new database and on free ports. The loss of the receiver and of
/// the control panel is not journaled unless a test switches that on.
///
///     RunningStation station;
///     station.state.m_settings.m_bSoundOff = true;
///     station.Start();
///     station.AddObject({12, 1});
///     station.Alarm({12, 1});
struct RunningStation {
    explicit RunningStation(RuntimeOptions options = {});
    /// For a window test whose windows are the operator interface or the console; null leaves the scripted one.
    RunningStation(RuntimeOptions options, OperatorInterface* ownUi, ConsoleInterface* ownConsole);

    /// Saves the settings as they are now and starts; the emergency chief logs in.
    void Start();
    /// Stores the object and reloads.
    CObjectCondition& AddObject(s_ObjAddr address, const ObjectConfig& object = {},
                                const ObjectIntervals& intervals = {});
    /// Hands an alarm straight to processing and loads its row into the journal.
    void Alarm(s_ObjAddr address, quint16 code = kMessZoneAlarm, quint16 zone = 1);

    /// The codes of MESS_LOG, oldest first. Works after the stop too.
    std::vector<int> LoggedCodes();
    int CountLogged(int code);

    ScriptedOperator ui;
    ScriptedConsole console;
    RecordedSounds sounds;
    StationRuntime runtime;

    StationState& state = runtime.State();
    Database& db = state.m_db;
    ReferenceData& data = runtime.Data();
    Journal& journal = runtime.EventJournal();
    MessageProcessor& processor = runtime.Processor();
};
