#pragma once

#include "station/core/rights/permission.h"
#include "station/network/workstations/workstation_link.h"

/// A client's end of the workstation network. It connects again by itself, but never logs in by itself.
class CThread_client_of_ZV2plus final : public WorkstationLink {
    Q_OBJECT

public:
    struct Settings {
        QString addr = {};
        quint16 port = 0;

        bool operator==(const Settings&) const = default;
    };

    explicit CThread_client_of_ZV2plus(NetMessQueue& intake);
    ~CThread_client_of_ZV2plus() override { Stop(); }

    /// Another address or port drops the connection.
    void Configure(const Settings& settings);
    /// Asks to be admitted as the account's workstation: at once, or as soon as there is a connection.
    void SendAccount(const s_netmsg_ws_account& account);

    /// `kNoConnection` while there is none.
    s_native_conn_key Connection() const { return m_session.Get().connection; }
    /// What the server has said to the account on the present connection.
    std::optional<s_netmsg_base_path_answer> LoginAnswer() const { return m_session.Get().login; }
    bool IsAuthorised() const { return m_session.Get().IsAuthorised(); }
    std::vector<ConnectionRow> ConnectionRows(ConnectionChoice choice) const override;

    /// False, and nothing is sent, while the client has not logged in.
    bool s_netmsg_SendToServer(e_netcmd command, const QByteArray& payload = {});
    /// The same for what an operator commands: `CommandsInDoubt` follows if the link breaks before the server has it.
    bool SendCommand(e_netcmd command, const QByteArray& payload);
    /// The link is to end because of a break that it has not noticed itself yet.
    void DoubtCommands();
    bool SendObjectCommand(const s_netmsg_np_command& command);
    /// The answer to the last object command, once it has come.
    std::optional<s_netmsg_answer> LastAnswer() const;

    /// Why the server last refused an operator's command, if it has since the last call.
    std::optional<Refusal> TakeRefusal() { return m_refusal.Exchange({}); }

    /// See `s_netmsg_ClockDifference`.
    std::chrono::milliseconds ClockDifference() const { return m_session.Get().clockDifference; }
    /// Whether the server has asked for a reload of the journal since the last call.
    bool TakeNotifyFlag() { return m_notified.exchange(false); }

signals:
    // From the link's thread.

    /// The link has broken, and some commands may not have reached the server.
    void CommandsInDoubt();
    void NoticeReceived(const QString& text);

private:
    /// Ends with its connection.
    struct Session {
        s_native_conn_key connection = kNoConnection;
        std::optional<s_netmsg_base_path_answer> login = {};
        std::chrono::milliseconds clockDifference{0};
        int unansweredCommands = 0;
        int commandsUnderWay = 0; ///< Of the operator's, those that the server is not known to have.
        std::optional<s_netmsg_answer> lastAnswer = {};

        bool IsAuthorised() const { return login && login->IsAccepted(); }
    };

    std::optional<quint8> LoggedInPeer(s_native_conn_key connection) const override;
    bool TakeLoginPacket(s_native_conn_key connection, const s_netpacket& packet) override;
    void OnPacket(s_native_conn_key connection, const s_netpacket& packet) override;
    bool MayPushPictures(quint8 /*workstation*/) const override { return false; }

    void TakeAnswer(const std::optional<s_netmsg_answer>& answer);

    void Run() override;
    void Finish() override;
    void Connect();
    /// False when there were none.
    bool ForgetCommands();
    void WriteWaitingAccount();

    s_MutexedValue<Settings> m_settings;
    s_MutexedValue<Session> m_session;
    s_MutexedValue<std::optional<Refusal>> m_refusal;
    std::atomic<bool> m_notified = false;
    QByteArray m_waitingAccount; ///< For the link's thread only.
};
