#pragma once

struct EventContext;
struct s_MessForProcessing;

/// From the server to its clients, or from a client to the server. What came from another workstation goes no further.
void ProMes_CopyToWorkstations(const EventContext& context, const s_MessForProcessing& message);

/// Passes a processed device message, or an acknowledgement, to the companion program if it has asked for it.
void ForwardToMessageService(const EventContext& context, const s_MessForProcessing& message);
