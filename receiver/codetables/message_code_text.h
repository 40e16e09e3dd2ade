#pragma once

#include <QString>

/// The display text of a native message code. For tamper, radio-device, information and error codes the
/// data value (0 when the message has none) selects the device or event that is named.
QString MessageCodeText(quint32 code, quint32 dataValue);
