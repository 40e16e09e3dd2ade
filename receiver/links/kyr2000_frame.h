#pragma once

#include <QByteArray>

struct s_decoded_six_bytes;

/// The 14-byte frame in which a KYR2000 control panel would report this message. Its bytes add up to 0.
QByteArray MessageToKyr2000Bytes(const s_decoded_six_bytes& record);
