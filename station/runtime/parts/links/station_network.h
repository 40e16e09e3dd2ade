#pragma once

#include "station/events/event_outputs.h"
#include "station/network/workstations/files/client_files.h"
#include "station/network/workstations/files/server_files.h"
#include "station/network/workstations/station_client.h"
#include "station/network/workstations/station_server.h"
#include "station/runtime/hub.h"
#include "station/runtime/parts/links/port_notice.h"

#include <QObject>

class FeedbackRoutes;
class MessageIntake;
class Progress;
struct Indicators;

/// This workstation's end of the workstation network, as the server or as a client.
class StationNetwork : public QObject, public StationPart, private WorkstationCopies {
    Q_OBJECT

public:
    StationNetwork(const StationContext& station, MessageIntake& intake, FeedbackRoutes& feedback,
                   ObjectPictureStore& pictures);

    CThread_server_of_ZV2plus& Server() { return m_server; }
    CThread_client_of_ZV2plus& Client() { return m_client; }

    /// For the connections window: those of the end that runs.
    std::vector<ConnectionRow> ConnectionRows(ConnectionChoice choice) const;
    void FillIndicators(Indicators& indicators) const;
    /// On the server: those that show their objects to an operator.
    std::set<quint8> ClientsAtWork() { return m_serverFiles.ClientsAtWork(); }
    void TellClient(quint8 workstation, const QString& text) override;

    /// On the server, after the journal or the workstations' rights have been saved: the clients reload the journal.
    void NotifyClients() { m_server.SendToAll(e_netcmd_notify); }
    /// On a client: tells the server now what it has, so that lamp states that differ are sent again.
    void ReportToServerSoon() { m_digestDue.Start(0ms); }
    /// On a client, brings its copy of a picture up to date under a progress window; elsewhere there is nothing to do.
    /// The reason of a failure is the picture window's caption.
    Status DownloadPicture(s_ObjAddr address, int index);

    /// One attempt of the client's start; see `LogInToServer`.
    std::optional<QString> LogIn(int attempt, Progress& progress, const std::function<bool()>& isClosing);

    void ApplySettings() override;
    void BeginWork() override;
    void StopInput() override;
    void EndWork() override { m_client.Stop(); }

    /// A client has lost the server or its database, and can now be stopped and started again.
    bool NeedsRestart() const;
    /// While a client has lost its server, no alarm comes, and whoever should hear it may not be looking.
    static constexpr std::chrono::seconds kSirenPeriod{30};

signals:
    /// Comes every three seconds while `NeedsRestart`.
    void ServerLost();
    /// By the server.
    void LampsChanged();

private:
    std::vector<quint8> AuthorisedClients() const override;
    void SendToClient(quint8 workstation, const s_NetMess& message) override;
    bool ReachesServer() const override { return m_client.IsAuthorised(); }
    void SendToServer(const s_NetMess& message) override;
    void WaitUntilSent(std::chrono::milliseconds limit) override { m_client.WaitUntilSent(limit); }

    void ConfigureClient();
    bool HasLostServer() const;
    bool TakeCopy(const s_NetMess& copy);
    bool AwaitsReload(const s_NetMess& copy);
    void ServeClients();
    void FollowServer();
    void CallWhileCardIsOpen();
    void WatchClock();

    FeedbackRoutes& m_feedback;
    NetMessQueue m_messages;
    CThread_server_of_ZV2plus m_server{m_messages};
    CThread_client_of_ZV2plus m_client{m_messages};
    PortNotice m_portNotice{m_station, "Рабочие станции не могут подключиться."};
    ServerFiles m_serverFiles;
    ClientFiles m_clientFiles;
    s_TickTimer m_digestDue;
    std::optional<s_TickTimer> m_reloadAwaited; ///< For an edit that a client has reported.
    std::chrono::milliseconds m_wallClockOffset{0};
    s_TickTimer m_waitNotices{5min}; ///< That an open window holds up the return to the server.
};
