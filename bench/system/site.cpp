#include "bench/system/site.h"

#include "bench/full_station.h"
#include "bench/system/devices.h"
#include "platform/storage/settings_store.h"
#include "station/core/settings/settings_documents.h"
#include "station/database/station_state.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"
#include "tests/support/free_port.h"
#include "tests/support/station/scripted_operator.h"

#include <QEventLoop>
#include <QTimer>

#include <unistd.h>

namespace {

// Devices of the present generation know no partitions: the station has them all in the first.
constexpr int kPartitions = 1;

/// Firebird's folder stays: the engine in this process has it in use.
void EmptyInstallationFolder()
{
    const QDir folder(platform::InstallationFolder());
    for (const QFileInfo& entry : folder.entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)) {
        if (!entry.isDir())
            QFile::remove(entry.filePath());
        else if (entry.fileName() != "FB")
            QDir(entry.filePath()).removeRecursively();
    }
    Require(bool(platform::CreateInstallationFolder()), "cannot create the installation folder");
}

} // namespace

void Require(bool condition, const char* failure)
{
    if (!condition)
        throw std::runtime_error(failure);
}

bool PollUntil(const std::function<bool()>& condition, std::chrono::milliseconds period, std::chrono::seconds limit)
{
    for (const auto deadline = RealClock::now() + limit; !condition(); Pause(period)) {
        if (RealClock::now() > deadline)
            return false;
    }
    return true;
}

void Pause(std::chrono::milliseconds span)
{
    QEventLoop loop;
    QTimer::singleShot(span, Qt::PreciseTimer, &loop, &QEventLoop::quit);
    loop.exec();
}

FullDatabase::FullDatabase()
{
    ScriptedOperator ui;
    StationState state;
    ReferenceData data;
    Database& db = state.m_db;
    db.SetStatementTimeout(Database::kNoTimeout);
    // The first load places the lamps, which happens once in a station's life.
    Require(CreateBenchDatabase(db) && StoreAllObjects(db, kPartitions) && LoadAllReferenceData(data, state, ui) &&
                FillJournal(db, kPartitions),
            "cannot make the database");
    db.Execute("update OPERS set PASSWORD_HASH=null, OPERPASSWORD=''");
    db.Close();
    Require(QFile::rename(s_DBLocation::Default().path, m_path), "cannot put the database aside");
}

void FullDatabase::CopyTo(const QString& path) const
{
    QFile copy(path);
    // Written out now, or the first commit would wait for all of it.
    Require(QFile::copy(m_path, path) && copy.open(QIODevice::ReadOnly) && ::fsync(copy.handle()) == 0,
            "cannot copy the database");
}

Site::Site()
{
    EmptyInstallationFolder();

    // The chief has no password and worked last, so the station logs him in by itself.
    m_station.m_chiefPassword = "";
    platform::s_RegistryKey(kSettingsStoreKey).WriteDword("LastOperator", kLastOperatorNumber);
    m_station.SetLogLimit(kJournalRows);
    m_station.m_bLogAutoSave = false;
    m_station.m_bDontShow_PULT_NE_PODKLU4EN = true;
    m_station.m_25server_TCP_port = FreePort();
    m_station.m_cabinetPort = QString::number(FreePort());
    m_station.m_netServerPort = QString::number(FreePort());

    m_receiver.station = {"127.0.0.1", m_station.m_25server_TCP_port};
    m_receiver.common.fendix4tech_port = 0;
    m_receiver.common.udp_server[0] = {true, FreePort()};
    for (s_server_port_setting& server : m_receiver.common.tcp_server)
        server = {true, FreePort()};
}

Site::Site(const FullDatabase& database) : Site()
{
    database.CopyTo(s_DBLocation::Default().path);
    m_db.Open(s_DBLocation::Default());
}

qint64 Site::NewestRowId()
{
    return m_db.QueryInt("select first 1 MESSAGE_ID from MESS_LOG order by MESSAGE_ID desc");
}

void Site::StartReceiver()
{
    Require(bool(m_receiver.SaveToFile(ConfigJsonPath())), "cannot write the receiver's settings");
    m_receiverProgram.emplace("zorlink");
    Require(PollUntil([this] { return m_receiverProgram->Output().contains("bind - ok"); }, 20ms, 20s),
            "the receiver did not start");
}

void Site::LaunchStation()
{
    Require(bool(m_station.SaveLoadJson(true)), "cannot write the station's settings");
    m_stationProgram.emplace("Zorvan3+");
}

double Site::StartStation()
{
    const qint64 before = NewestRowId();
    DeviceLine line(DeviceLine::Kind::Udp, UdpPort());
    Require(ReportAlarm(line, kLastAlarmNumber, 5s), "the receiver does not answer");

    const Stopwatch watch;
    LaunchStation();
    const auto isJournaled = [&] {
        return m_db.QueryInt("select count(*) from MESS_LOG where MESSAGE_ID > ? and CREATED_BY_IP_RECEIVER = 1",
                             {before}) > 0;
    };
    Require(PollUntil(isJournaled, 50ms, 120s), "the station did not start");
    return watch.Seconds();
}

void Site::StartPrograms()
{
    StartReceiver();
    StartStation();
    Pause(2s);
}
