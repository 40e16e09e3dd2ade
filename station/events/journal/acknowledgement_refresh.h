#pragma once

#include "platform/result.h"

#include <QString>

class ReferenceData;
class StationState;

/// Gives the red lamp to exactly those objects of this workstation that have rows waiting for acknowledgement.
/// `mark` is the id from which the journal is searched, kept by the caller from one refresh to the next.
/// After a failure no lamp has changed, and the reason is the text for the operator. There is none when the connection
/// was lost: whoever owns it deals with that.
Status safe_RefreshObjectQuiting_ID(StationState& state, ReferenceData& data, QString& mark);
