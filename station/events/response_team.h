#pragma once

#include "common/obj_addr.h"

class MessageProcessor;

/// On the server: journals the call of a response team and texts it the object's coordinates.
/// Does nothing when the team, the object or the operator is unknown.
void GBR_SendObjectCoords(MessageProcessor& processor, quint16 team, s_ObjAddr address, quint16 operatorNumber);

/// The same for the operator at this console. A client asks the server to do it.
void CallResponseTeam(MessageProcessor& processor, quint16 team, s_ObjAddr address);
