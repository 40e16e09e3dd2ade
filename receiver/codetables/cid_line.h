#pragma once

#include <QByteArray>

#include <vector>

struct s_CID_converter_new_stream;
struct s_cid_user_converter;
struct s_decoded_six_bytes;

/// A repeated alarm names up to this many zones.
constexpr quint32 kMostCidLinesOfMessage = 16;

/// The Contact ID lines of one message, in Windows-1251 and each with its terminator: one line, or one for every zone
/// of a repeated alarm. None when the message has no Contact ID code or the converter suppresses it.
std::vector<QByteArray> MessageToCidString(const s_decoded_six_bytes& record,
                                           const s_CID_converter_new_stream& assembly,
                                           const s_cid_user_converter& converter);
