#pragma once

#include "station/core/codec/device_command_packet.h"
#include "station/objects/feedback_packet.h"

class CZV3ObjectsList;

/// The ways on which a command leaves this workstation. Each is false when it does not take the command.
class FeedbackTransport {
public:
    virtual ~FeedbackTransport() = default;

    /// On a client.
    virtual bool ForwardToServer(const FeedbackCommand& command) = 0;
    virtual bool SendToPanelPort(const QByteArray& packet) = 0;
    /// A whole frame of the receiver link.
    virtual bool QueueForReceiver(const QByteArray& frame) = 0;
};

/// Sends commands to objects' panels by every route that their cards name. One for the station: it numbers the frames.
class FeedbackDispatcher {
public:
    FeedbackDispatcher(const CZV3ObjectsList& objects, const s_ProgramSettings& settings, FeedbackTransport& transport);

    /// False when the object is missing or ignored, the command is refused, or no route takes it.
    bool CZorvanNView_SendPKPfeedback(const FeedbackCommand& command);

private:
    bool SendThroughReceiver(const CObjectCondition& object, const FeedbackCommand& command);

    const CZV3ObjectsList& m_objects;
    const s_ProgramSettings& m_settings;
    FeedbackTransport& m_transport;
    s_device_cmd_packet m_packets;
};
