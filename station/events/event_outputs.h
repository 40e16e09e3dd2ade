#pragma once

#include "common/obj_addr.h"

#include <QString>
#include <QUuid>

#include <chrono>
#include <functional>
#include <vector>

class CabinetQueue;
struct DecodedMessage;
struct FeedbackCommand;
struct s_MessTypeItem;
struct s_NetMess;

// What event processing needs from the libraries above it. Every call is made on the GUI thread, in the middle of a
// message: it must only queue its work, and never wait or run the event loop.

/// The workstation network.
class WorkstationCopies {
public:
    virtual ~WorkstationCopies() = default;

    /// On the server: the clients that have logged in.
    virtual std::vector<quint8> AuthorisedClients() const = 0;
    virtual void SendToClient(quint8 workstation, const s_NetMess& message) = 0;
    /// On the server: shows whoever sits at the client a notice.
    virtual void TellClient(quint8 workstation, const QString& text) = 0;
    void TellClients(const QString& text)
    {
        for (const quint8 client : AuthorisedClients())
            TellClient(client, text);
    }
    /// On a client: it is logged in to the server.
    virtual bool ReachesServer() const = 0;
    virtual void SendToServer(const s_NetMess& message) = 0;
    /// At exit only, and the one call that may wait: until the client's queue is empty or the time is over.
    virtual void WaitUntilSent(std::chrono::milliseconds limit) = 0;
};

/// The channel to the companion program.
class MessageService {
public:
    enum Mode : quint32 { kNothing = 0, kObjectStates = 1, kAlarms = 2 };
    enum Option : quint32 { kWithRepeats = 0x02, kRegisteredOnly = 0x08, kOwnGroupsOnly = 0x10 };
    /// Stands for the code when an alarm has been acknowledged.
    static constexpr quint16 kAcknowledgedCode = 0xFFFF;

    virtual ~MessageService() = default;

    virtual quint32 ForwardingMode() const = 0;
    virtual quint32 Options() const = 0;
    /// Message 1007.
    virtual void SendObjectState(const DecodedMessage& message) = 0;
    /// Message 1010.
    virtual void SendAlarm(s_ObjAddr address, quint16 code) = 0;
};

/// The link to the receiver program.
class ReceiverLinkObserver {
public:
    virtual ~ReceiverLinkObserver() = default;

    /// An alarm record has arrived, so the receiver is alive.
    virtual void NoteAlarmRecord() = 0;
    /// On the server, for the objects table: a message of a registered object is being journaled.
    virtual void UpdateObject(const DecodedMessage& message) = 0;
};

/// One text for one recipient.
struct s_SendQueueItem {
    QUuid wayGuid = {};
    QString text = {};
    QString recipient = {}; ///< A telephone number or a mail address.
    s_ObjAddr object = {};
    bool isEmergency = false; ///< Goes before all others.

    bool operator==(const s_SendQueueItem&) const = default;
};

class NotificationSender {
public:
    virtual ~NotificationSender() = default;

    /// False when it cannot leave.
    virtual bool m_a_SendWays_SendNotification(const s_SendQueueItem& item) = 0;
};

class AlarmSounds {
public:
    virtual ~AlarmSounds() = default;

    /// alarm.wav of the installation folder.
    virtual void PlaySiren() = 0;
    /// The sound that is attached to the message type.
    virtual void PlayOwnSound(const s_MessTypeItem& type) = 0;
};

/// The way back to the objects' panels.
class PanelFeedback {
public:
    virtual ~PanelFeedback() = default;

    /// `tellUnsent`, which may be empty, runs once it is certain that no route sends the command: at once, or when the
    /// routes have been down for some seconds. That can be on any thread.
    virtual void CZorvanNView_SendPKPfeedback(const FeedbackCommand& command, std::function<void()> tellUnsent) = 0;
};

/// The port of the station's own control panel.
class PanelPortControl {
public:
    virtual ~PanelPortControl() = default;

    /// A message has come: the seconds since the last activity become 0 and the activity flag true.
    virtual void NoteActivity() = 0;
};

/// Not owned. Each is null while the station has no such thing.
struct EventOutputs {
    WorkstationCopies* workstations = nullptr;
    MessageService* messageService = nullptr;
    ReceiverLinkObserver* receiverLink = nullptr;
    CabinetQueue* cabinet = nullptr;
    NotificationSender* notifications = nullptr;
    AlarmSounds* sounds = nullptr;
    PanelFeedback* feedback = nullptr;
    PanelPortControl* panelPort = nullptr;
};
