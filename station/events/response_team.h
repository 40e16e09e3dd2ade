#pragma once

#include "common/obj_addr.h"

#include <optional>

class MessageProcessor;

/// On the server: texts a response team the object's coordinates and journals its call. When no SMS can leave, the row
/// says so and the operators here and at the `client` that has called it are told.
/// Does nothing when the team, the object or the operator is unknown.
void GBR_SendObjectCoords(MessageProcessor& processor, quint16 team, s_ObjAddr address, quint16 operatorNumber,
                          std::optional<quint8> client = {});

/// The same for the operator at this console. A client asks the server to do it.
void CallResponseTeam(MessageProcessor& processor, quint16 team, s_ObjAddr address);
