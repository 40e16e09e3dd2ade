#pragma once

#include "station/events/actions/message_outcome.h"

struct EventContext;
struct s_MessForProcessing;

/// The value of the operator events 526 and 527: on which lamps the special symbols are hidden or shown.
enum SpecialSymbolsCommand : quint16 {
    kHideOnAll = 1,
    kHideWhereZonesOff = 2,
    kHideWherePeriodicsOff = 3,
    kShowOnAll = 4,
    kShowWhereZonesOff = 5,
    kShowWherePeriodicsOff = 6,
};

// The server also stores what these change. When it cannot, memory stays as it was, the operator is told and the
// result is false: the command has not been carried out.

/// Applies an operator event to its object. The minutes of 536 become 0.
bool CZorvanNView_ProMes_SendMesToBaseLog_NAU__WithObject(EventContext& context, s_MessForProcessing& message,
                                                          s_MessOutcome& outcome);
/// Event 526.
bool CZorvanNView_ProMes_SendMesToBaseLog_NAU__cUT_HIDE_SPEC_SYMB(EventContext& context, quint16 command);
/// Event 527.
bool CZorvanNView_ActionByULamp_SHOW_SymbolCommandCode_h(EventContext& context, quint16 command);

/// For a client that gave commands after it had lost its right, and has applied them to its own memory. Undoes what the
/// server's lamp states do not cover: reads again what those commands store, and ends all ignoring of alarms.
void TakeBackRefusedCommands(EventContext& context);
