#pragma once

#include "platform/result.h"

class OperatorInterface;
class StationState;

// The reason of a failure is the whole message for the operator, and the caller shows it.

/// Opens the server workstation's own database under a banner, and creates it first when its file is absent.
Status ConnectServerDatabase(StationState& state, OperatorInterface& ui);

/// Opens the server's database from a client workstation, at the path that the server reported.
Status ConnectClientDatabase(StationState& state, const QString& serverHost, const QString& serverPath);
