#pragma once

#include "receiver/devices/device_sessions.h"

class s_shared_state;

/// The connection on which the device can be reached now, if any.
std::optional<s_session_info> FindWorkingSocket(const s_device_sessions& sessions, const s_MessSourceId& device);

/// Leaves `packet` with the TCP device server that holds `socket`. An empty packet goes nowhere.
void QueueForDevice(s_shared_state& shared, const s_MessSourceId& device, const s_session_info& socket,
                    const QByteArray& packet);
