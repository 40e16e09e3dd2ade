#pragma once

#include "common/alarm_record.h"
#include "common/obj_addr.h"

/// What the receiver makes of a device's message sent now, over Ethernet.
s_decoded_six_bytes AlarmRecord(s_ObjAddr address, quint16 code, std::optional<quint8> zone = {},
                                std::optional<quint8> user = {});
