#pragma once

#include <QByteArray>

/// Standard alphabet, padded, without line breaks.
QByteArray Base64EncodeStd(const QByteArray& bytes);

/// Decodes, skipping every character outside the standard alphabet.
QByteArray Base64VectorConvert(const QByteArray& text);

/// Decodes up to the first character outside the standard alphabet, such as the line end of a mail server's reply.
QByteArray Base64DecodeText(const QByteArray& text);
