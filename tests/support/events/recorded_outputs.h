/*
 * Takes the place of the services that event processing reports to, and keeps the gist of what
 * they are told in public members for a test to compare. All() hands out this one object for seven
 * roles and a CabinetQueue for the eighth. The flags and modes at the top only decide what the
 * queries and the notification call return; recording goes on whatever they say.
 */
#pragma once

#include "station/core/records/net_mess.h"
#include "station/events/decoder/decoded_message.h"
#include "station/events/event_outputs.h"
#include "station/events/journal/insert_record.h"
#include "station/objects/feedback_packet.h"
#include "station/objects/reference/reference_items.h"

#include <map>
#include <vector>

/// Stands for everything above event processing and remembers what it was asked to do.
struct RecordedOutputs : WorkstationCopies,
                         MessageService,
                         ReceiverLinkObserver,
                         NotificationSender,
                         AlarmSounds,
                         PanelFeedback,
                         PanelPortControl {
    // For the test to set.
    std::vector<quint8> clients;
    // Only reported by ReachesServer(); SendToServer records its message either way.
    bool reachesServer = true;
    bool takesNotifications = true;
    quint32 serviceMode = kNothing;
    quint32 serviceOptions = 0;

    std::map<quint8, std::vector<s_NetMess>> copies; ///< By the workstation that they are for.
    std::map<quint8, QStringList> clientNotices;
    std::vector<quint16> serviceStates; ///< Codes, as are the next two.
    std::vector<quint16> serviceAlarms;
    std::vector<quint16> ownSounds;
    int sirens = 0;
    int alarmRecords = 0;
    std::vector<s_ObjAddr> updatedObjects;
    std::vector<s_SendQueueItem> notifications;
    std::vector<FeedbackCommand> commands;
    CabinetQueue cabinet;
    int portActivity = 0;

    // The pointers lead into this object, so it must outlive whatever uses them and stay at its
    // address.
    EventOutputs All() { return {this, this, this, &cabinet, this, this, this, this}; }

    std::vector<quint8> AuthorisedClients() const override { return clients; }
    void SendToClient(quint8 workstation, const s_NetMess& message) override
    {
        // The message goes through its image and back, so a test sees only what survives the
        // transfer, and an image that cannot be read back fails at value().
        copies[workstation].push_back(s_NetMess::FromImage(message.ToImage()).value());
    }
    void TellClient(quint8 workstation, const QString& text) override { clientNotices[workstation] << text; }
    bool ReachesServer() const override { return reachesServer; }
    // Messages to the server land in copies[1].
    void SendToServer(const s_NetMess& message) override { SendToClient(1, message); }
    void WaitUntilSent(std::chrono::milliseconds /*limit*/) override {}

    quint32 ForwardingMode() const override { return serviceMode; }
    quint32 Options() const override { return serviceOptions; }
    void SendObjectState(const DecodedMessage& message) override { serviceStates.push_back(message.code); }
    void SendAlarm(s_ObjAddr /*address*/, quint16 code) override { serviceAlarms.push_back(code); }

    void NoteAlarmRecord() override { ++alarmRecords; }
    void UpdateObject(const DecodedMessage& message) override { updatedObjects.push_back(message.address); }
    bool m_a_SendWays_SendNotification(const s_SendQueueItem& item) override
    {
        // Recorded before the verdict, so refused notifications are in the list too.
        notifications.push_back(item);
        return takesNotifications;
    }
    void PlaySiren() override { ++sirens; }
    void PlayOwnSound(const s_MessTypeItem& type) override { ownSounds.push_back(type.code); }
    // tellUnsent is dropped, so the sender is never told that a command went unsent.
    void CZorvanNView_SendPKPfeedback(const FeedbackCommand& command, std::function<void()> /*tellUnsent*/) override
    {
        commands.push_back(command);
    }
    void NoteActivity() override { ++portActivity; }
};
