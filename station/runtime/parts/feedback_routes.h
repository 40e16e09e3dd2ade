#pragma once

#include "station/events/event_outputs.h"
#include "station/objects/exchange/feedback_dispatcher.h"
#include "station/objects/exchange/waiting_command.h"
#include "station/runtime/station_context.h"

#include <functional>

class PanelPort;
class ReceiverLink;

/// Takes commands to the objects' panels: through the control panel, through the receiver, or by way of the server.
class FeedbackRoutes : public PanelFeedback, private FeedbackTransport {
public:
    using ServerRoute = std::function<bool(const FeedbackCommand&)>;

    /// `receiver` is null in the basic edition.
    FeedbackRoutes(const StationContext& station, PanelPort& panel, ReceiverLink* receiver);

    /// How a client's commands reach the server.
    void SetServerRoute(ServerRoute route) { m_serverRoute = std::move(route); }

    void CZorvanNView_SendPKPfeedback(const FeedbackCommand& command, std::function<void()> tellUnsent) override;

private:
    bool ForwardToServer(const FeedbackCommand& command) override;
    bool SendToPanelPort(const QByteArray& packet) override;
    bool QueueForReceiver(const QByteArray& frame) override;

    PanelPort& m_panel;
    ReceiverLink* const m_receiver;
    ServerRoute m_serverRoute;
    std::shared_ptr<CommandReceipt> m_receipt; ///< Of the command that is being sent.
    FeedbackDispatcher m_dispatcher;
};
