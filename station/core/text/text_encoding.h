#pragma once

#include <QString>

// Text in any encoding that Qt knows, by one of its names.

/// The encoding's usual name; empty for an unknown one.
QByteArray EncodingName(const QByteArray& encoding);

/// What is ill-formed becomes U+FFFD.
QString DecodeText(const QByteArray& bytes, const QByteArray& encoding);

/// What the encoding lacks becomes '?'. Writes no byte-order mark.
QByteArray EncodeText(const QString& text, const QByteArray& encoding);
