#pragma once

// Device sessions as texts for the operator and as maps for the programming tool.

#include "receiver/devices/device_sessions.h"

/// "none", "TCP", "UDP" or "?".
QString ProtocolName(e_transport protocol);

/// "12,7,3".
QString Session_SocketUidsText(const s_session_entry& entry);
QString Session_WorkingSocketUidText(const s_session_entry& entry);
/// "10.0.0.7:40112, TCP, HDR=0x26, (26.12.2026/13:14:15.250)", in local time.
QString Session_WorkingSocketText(const s_session_entry& entry);

/// Ready for JSON: the time is ISO 8601 text, and so is, in decimal, a number too large for a double.
QVariantMap DeviceSession_ToVariantMap(const s_device_session& session);
/// A key that is missing or mistyped reads as 0, no address or no time.
s_device_session DeviceSession_FromVariant(const QVariant& value);
