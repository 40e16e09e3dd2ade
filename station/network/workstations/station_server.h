#pragma once

#include "common/port_tally.h"
#include "station/core/rights/permission.h"
#include "station/network/workstations/workstation_link.h"

/// A client's wish to delete or rename pictures.
struct ClientObjectCommand {
    s_native_conn_key connection = kNoConnection;
    s_netmsg_np_command command;
    bool permitted = false; ///< That workstation may use the configurator.
};

/// A client's command for an object's panel.
struct ClientPanelCommand {
    quint8 workstation = 0;
    s_netmsg_obx_command command;
};

/// The server's end of the workstation network. A connection has 30 s to log in, and until then can do nothing else.
class CThread_server_of_ZV2plus final : public WorkstationLink {
public:
    static constexpr int kMaxClients = 49;
    static constexpr std::size_t kMaxWaitingCommands = 1000;

    struct Settings {
        quint16 port = 0;
        QString databasePath = {}; ///< What a client that has logged in is told.
        QString buildDate = {};    ///< A client must have the same.
        std::map<quint8, s_WorkstationRecord> accounts = {};

        bool operator==(const Settings&) const = default;
    };

    explicit CThread_server_of_ZV2plus(NetMessQueue& intake);
    ~CThread_server_of_ZV2plus() override { Stop(); }

    /// Another port drops everybody. A workstation whose login, password or admission changes must log in again.
    void Configure(const Settings& settings);

    /// The workstations that have logged in.
    std::map<quint8, s_native_conn_key> GetConnectedList() const;
    /// 0 for a connection that has not logged in.
    quint8 WsNumOfConnection(s_native_conn_key connection) const { return LoggedInPeer(connection).value_or(0); }
    std::vector<ConnectionRow> ConnectionRows(ConnectionChoice choice) const override;

    void SendToWorkstation(quint8 workstation, e_netcmd command, const QByteArray& payload = {});
    void SendToAll(e_netcmd command, const QByteArray& payload = {});

    /// Tells a client why its command is not carried out, and logs that.
    void Refuse(quint8 workstation, e_netcmd command, Refusal refusal);

    /// For objects' panels, from the clients that have the right to send them.
    s_LockedQueue<ClientPanelCommand>& PanelCommands() { return m_panelCommands; }
    s_LockedQueue<ClientObjectCommand>& ObjectCommands() { return m_objectCommands; }

private:
    static constexpr std::chrono::milliseconds kLoginTime{30000};
    static constexpr std::chrono::milliseconds kRefusalLogPause{10000};

    struct Visitor {
        std::optional<quint8> workstation = {}; ///< Once it has logged in.
        s_TickTimer loginTime{kLoginTime};
        int loginAttempts = 0;
        QString lastRefusal = {};
    };
    using Visitors = std::map<s_native_conn_key, Visitor>;

    struct WaitingLogin {
        s_native_conn_key connection = kNoConnection;
        QString address;
        s_netpacket packet;
    };

    /// A client that repeats a refused command must not fill the log.
    struct RefusalLog {
        s_TickTimer pause = s_TickTimer::Expired(kRefusalLogPause);
        quint64 total = 0;
    };

    std::optional<quint8> LoggedInPeer(s_native_conn_key connection) const override;
    bool TakeLoginPacket(s_native_conn_key connection, const s_netpacket& packet) override;
    void OnPacket(s_native_conn_key connection, const s_netpacket& packet) override;
    bool Admits(s_native_conn_key connection, const s_NetMess& message) override;
    bool MayPushPictures(quint8 workstation) const override;

    void Run() override;
    void Apply(const Settings& settings);
    void DropStalePending();
    void AnswerLogins();
    void AnswerLogin(const WaitingLogin& login);
    Status Authorise(s_native_conn_key connection, const s_netpacket& packet) const;
    Status CheckAccount(const s_netmsg_ws_account& account) const;
    Permission CheckClient(quint8 workstation, Action action) const;
    /// False, after the answer and the log line, when the client lacks the right.
    bool Grants(s_native_conn_key connection, e_netcmd command, Action action);
    void WriteRefusal(s_native_conn_key connection, e_netcmd command, Refusal refusal);
    void LogRefusal(quint8 workstation, e_netcmd command, Refusal refusal);

    s_MutexedValue<Settings> m_wanted;
    s_MutexedValue<Visitors> m_visitors;
    s_LockedQueue<ClientPanelCommand> m_panelCommands{kMaxWaitingCommands};
    s_LockedQueue<ClientObjectCommand> m_objectCommands{kMaxWaitingCommands};

    // For the link's thread only.
    Settings m_settings;
    bool m_loginsPaused = false;
    std::deque<WaitingLogin> m_waitingLogins;
    std::map<QString, s_TickTimer> m_heldAddresses; ///< Since their last refusal.
    PortTally m_refusedLogins{"station server: logins refused"};
    std::map<quint8, RefusalLog> m_refusalLogs;
};
