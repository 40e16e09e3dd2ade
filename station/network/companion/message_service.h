#pragma once

#include "platform/result.h"
#include "station/events/event_outputs.h"
#include "station/network/companion/low_protocol.h"
#include "station/network/engine/socket_engine.h"

class ByteReader;
class CZV3ObjectsList;
struct s_ProgramSettings;

/// The channel to one companion program on this computer, which follows alarms and places objects on a map.
/// It has no login, so it listens on the loopback interface only. For the GUI thread; no call blocks.
class CZorvanNMessServiceSocket final : public QObject, public MessageService {
    Q_OBJECT

public:
    /// The settings give the workstation number that every frame carries.
    CZorvanNMessServiceSocket(CZV3ObjectsList& objects, const s_ProgramSettings& settings, QObject* parent = nullptr);

    /// Drops a companion and listens anew. When the port is taken the channel stays off.
    Status Open(quint16 port);
    void Close() { m_engine.Shutdown(); }

    bool IsConnected() const { return m_companion.connection != kNoConnection; }
    /// Whether the companion wants the main window to go to the tray when it is minimised.
    bool WantsTrayOnMinimise() const;
    /// The object card's request to place the object on the map.
    void AskCoordinates(s_ObjAddr address);

    quint32 ForwardingMode() const override { return m_companion.mode; }
    quint32 Options() const override { return m_companion.options; }
    void SendObjectState(const DecodedMessage& message) override;
    /// Sends nothing for an object that is unknown or has no coordinates.
    void SendAlarm(s_ObjAddr address, quint16 code) override;

signals:
    void HideWindowRequested();
    void RestoreWindowRequested();

private:
    /// All that is known of a companion goes with its connection.
    struct Companion {
        s_native_conn_key connection = kNoConnection;
        s_lowProtocol reader;
        quint32 options = 0;
        quint32 mode = kNothing;
        std::optional<bool> wantsWindowHidden; ///< Asked for, and not yet passed on.
    };

    void OnAccept(s_native_conn_key connection);
    void OnReceive(s_native_conn_key connection, const QByteArray& bytes);
    void OnClose(s_native_conn_key connection);
    void DispatchIncoming(const s_lowProtocol_frame& frame);
    void SetOptions(quint32 bits);
    void ClearOptions(quint32 bits);
    void SetCoordinates(ByteReader& payload);
    void SendMessage(const s_lowProtocol_frame& frame);

    CZV3ObjectsList& m_objects;
    const s_ProgramSettings& m_settings;
    Companion m_companion;
    C_SOCKET_native_link m_engine;
};
