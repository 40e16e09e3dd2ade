#pragma once

#include "receiver/settings/settings.h"
#include "station/core/settings/program_settings.h"
#include "station/database/connection.h"
#include "tests/support/system/running_program.h"

#include <QTemporaryDir>

/// A database with 16,000 objects and 500,000 journal rows. It is made once, and each measurement gets a copy.
class FullDatabase {
public:
    FullDatabase();

    void CopyTo(const QString& path) const;

private:
    QTemporaryDir m_folder;
    const QString m_path = m_folder.filePath("full.fdb");
};

/// The installation folder as a measurement needs it, and the two real programs in it. Nobody sits at the console, so
/// no alarm is ever acknowledged. Whatever goes wrong is thrown.
class Site {
public:
    /// Without a database: the station makes an empty one.
    Site();
    explicit Site(const FullDatabase& database);

    /// Read when the station starts. The automatic save is off, as it would empty the full journal at once.
    s_ProgramSettings& StationSettings() { return m_station; }
    /// A connection of the measuring program's own, which sees what the station has committed.
    Database& Db() { return m_db; }
    qint64 NewestRowId();

    quint16 UdpPort() const { return m_receiver.common.udp_server[0].port; }
    quint16 TcpPort(int index) const { return m_receiver.common.tcp_server.at(index).port; }

    /// Returns once it takes packets.
    void StartReceiver();
    /// Returns at once.
    void LaunchStation();
    /// Leaves the running receiver an alarm, starts the station and waits for that alarm's row. Returns the seconds.
    double StartStation();
    /// Both, and a pause for what follows a start.
    void StartPrograms();

    qint64 ReceiverId() const { return m_receiverProgram->Id(); }
    qint64 StationId() const { return m_stationProgram->Id(); }

private:
    s_ProgramSettings m_station;
    s_settings m_receiver;
    Database m_db;
    std::optional<RunningProgram> m_stationProgram;
    std::optional<RunningProgram> m_receiverProgram;
};

/// Throws unless the condition holds.
void Require(bool condition, const char* failure);
/// Runs the event loop and asks every `period` until the answer is yes. False when the time is up.
bool PollUntil(const std::function<bool()>& condition, std::chrono::milliseconds period, std::chrono::seconds limit);
/// Sleeps in the event loop, where the programs' output is read.
void Pause(std::chrono::milliseconds span);
