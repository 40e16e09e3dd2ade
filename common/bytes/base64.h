#pragma once

#include <QByteArray>

struct Base64Flags {
    bool urlSafe = false;  ///< "-" and "_" stand for "+" and "/".
    bool unpadded = false; ///< No "=" is written. Decoding never needs it.
};

/// Never writes line breaks.
QByteArray Base64EncodeStd(const QByteArray& bytes, Base64Flags flags = {});

/// Decodes, skipping every character outside the chosen alphabet.
QByteArray Base64VectorConvert(const QByteArray& text, Base64Flags flags = {});

/// Decodes up to the first character outside the standard alphabet, such as the line end of a mail server's reply.
QByteArray Base64DecodeText(const QByteArray& text);
