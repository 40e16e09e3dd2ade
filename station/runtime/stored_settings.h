#pragma once

#include "station/core/settings/settings_documents.h"

class OperatorInterface;
class StationState;

/// Reads the settings documents and the row limit of the journal.
DocumentFaults LoadStoredSettings(s_ProgramSettings& settings);

Status SaveStoredSettings(s_ProgramSettings& settings, const s_SendWaysSetts& ways);

/// Tells the operator what of the settings could not be read. False for a workstation that cannot start without it: a
/// client that cannot log in to its server. A server goes on with what needs no secret.
bool TellOfUnreadSettings(StationState& state, OperatorInterface& ui, const DocumentFaults& faults);

/// A station that moves in does not always bring the row limit of its journal. Where nobody has chosen one and the
/// first automatic save would take most of the journal away, this sets one that leaves it room. For the server's start,
/// before the journal is loaded.
void MakeRoomForJournal(StationState& state, OperatorInterface& ui);
