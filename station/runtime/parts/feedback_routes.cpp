#include "station/runtime/parts/feedback_routes.h"

#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "station/runtime/parts/links/panel_port.h"
#include "station/runtime/parts/links/receiver_link.h"

FeedbackRoutes::FeedbackRoutes(const StationContext& station, PanelPort& panel, ReceiverLink* receiver)
    : m_panel(panel), m_receiver(receiver), m_dispatcher(station.data.m_Objects, station.state.m_settings, *this)
{
    station.processor.Outputs().feedback = this;
}

void FeedbackRoutes::CZorvanNView_SendPKPfeedback(const FeedbackCommand& command, std::function<void()> tellUnsent)
{
    m_receipt = std::make_shared<CommandReceipt>(std::move(tellUnsent));
    m_dispatcher.CZorvanNView_SendPKPfeedback(command);
    m_receipt.reset();
}

/// The server answers when it cannot send the command either.
bool FeedbackRoutes::ForwardToServer(const FeedbackCommand& command)
{
    const bool forwarded = m_serverRoute && m_serverRoute(command);
    if (forwarded)
        m_receipt->NoteSent();
    return forwarded;
}

bool FeedbackRoutes::SendToPanelPort(const QByteArray& packet)
{
    return m_panel.PortRingPush({packet, m_receipt});
}

bool FeedbackRoutes::QueueForReceiver(const QByteArray& frame)
{
    return m_receiver && m_receiver->Queues().deviceCommands.Push({frame, m_receipt});
}
