#pragma once

#include "station/events/actions/message_outcome.h"

struct EventContext;
struct s_MessForProcessing;

/// Applies a device message (`record.m_pDevState`) to its object: arming, zones, fire, power, the entry delay and the
/// events that the next tick is to raise. Decides whether it sounds, waits for acknowledgement and is journaled.
void CZorvanNView_ActionByNCommandCode_h(EventContext& context, const s_MessForProcessing& record,
                                         s_MessOutcome& outcome);
