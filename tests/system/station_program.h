#pragma once

#include "common/text/cp1251.h"
#include "platform/storage/settings_store.h"
#include "receiver/settings/settings.h"
#include "station/core/settings/settings_documents.h"
#include "station/database/connection.h"
#include "station/objects/event_codes.h"
#include "tests/support/free_port.h"
#include "tests/support/objects/test_station.h"
#include "tests/support/receiver/device_line.h"
#include "tests/support/system/running_program.h"
#include "tests/support/wait_for.h"

#include <QFileInfo>

constexpr s_ObjAddr kShop{12, 1};

/// The real receiver and station in one installation. Nobody sits at the console: the chief has no password and worked
/// last, so the station logs him in by itself.
class StationProgram : public testing::Test {
protected:
    StationProgram()
    {
        m_settings.m_chiefPassword = "";
        m_settings.SetLogLimit(500000); // Or the smallest journal would be saved in the middle of a test.
        m_settings.m_25server_TCP_port = FreePort();
        m_settings.m_databasePort = FreePort();
        m_settings.m_cabinetPort = QString::number(FreePort());
        m_settings.m_netServerPort = QString::number(FreePort());
        m_settings.m_IPRecieverDisappMessage = false;
        m_settings.m_bDontShow_PULT_NE_PODKLU4EN = true;
        platform::s_RegistryKey(kSettingsStoreKey).WriteDword("LastOperator", kLastOperatorNumber);
    }

    /// `stationPort` is for a link that does not lead straight to the station.
    void StartReceiver(quint16 stationPort = 0)
    {
        s_settings settings;
        settings.station = {"127.0.0.1", stationPort != 0 ? stationPort : m_settings.m_25server_TCP_port};
        settings.keys.link = ToCp1251(m_settings.m_linkKey);
        settings.common.fendix4tech_port = 0;
        settings.common.tcp_server[0] = settings.common.udp_server[0] = {true, m_devicePort};
        ASSERT_TRUE(settings.SaveToFile(ConfigJsonPath()));
        m_receiver.emplace("zorlink");
        ASSERT_TRUE(WaitFor([&] { return m_receiver->Output().contains("bind - ok"); }));
    }

    /// Returns once the shift has been journaled.
    RunningProgram& StartStation(const QString& program = "Zorvan3+", const QStringList& arguments = {})
    {
        const auto shifts = m_db.IsOpen() ? CountLogged(kOperShiftTaken) : 0;
        EXPECT_TRUE(m_settings.SaveLoadJson(true));
        m_station.emplace(program, platform::InstallationFolder(), arguments);
        const s_DBLocation location = s_DBLocation::Default();
        if (!m_db.IsOpen() && WaitFor([&] { return QFileInfo::exists(location.path); }, 60s))
            m_db.Open(location);
        EXPECT_TRUE(WaitFor([&] { return CountLogged(kOperShiftTaken) > shifts; }, 60s));
        return *m_station;
    }

    /// As another workstation's configurator would, while the station is not running.
    void RegisterShop(const ObjectConfig& shop = {})
    {
        EXPECT_EQ(StartStation().Stop(), 0);
        StoreTestObject(m_db, kShop, shop);
    }

    /// True when the receiver has accepted it.
    bool ReportAlarm(int zone, quint16 object = kShop.NOMER, quint8 code = kZoneViolated)
    {
        const FakeDevice device{.adminpass = kDefaultAdminPassword};
        const auto answer = DeviceLine(DeviceLine::Kind::Udp, m_devicePort)
                                .Report(device, PacketFormat::Clocked, {ZoneEvent(object, code, zone)});
        return answer && answer->status == 0;
    }

    std::vector<int> Column(const QString& sql)
    {
        std::vector<int> values;
        for (const Row& row : m_db.Query(sql))
            values.push_back(row.Int(0));
        return values;
    }

    std::vector<int> LoggedCodes() { return Column("select MESS_TYPE from MESS_LOG order by MESSAGE_ID"); }
    qint64 CountLogged(int code) { return m_db.QueryInt("select count(*) from MESS_LOG where MESS_TYPE=?", {code}); }

    /// The zones of the shop's alarms that wait for acknowledgement, oldest first.
    std::vector<int> WaitingAlarms()
    {
        return Column("select DATAWORD from MESS_LOG where NOMER=12 and QUIT_REASON=4 order by MESSAGE_ID");
    }

    bool AwaitWaitingAlarms(std::size_t count)
    {
        return WaitFor([&] { return WaitingAlarms().size() >= count; }, 60s);
    }

    const quint16 m_devicePort = FreePort();
    s_ProgramSettings m_settings;
    std::optional<RunningProgram> m_station;
    std::optional<RunningProgram> m_receiver;
    Database m_db; ///< Closed first: a station that is killed may die with a lock that it shares.
};
