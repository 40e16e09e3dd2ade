#pragma once

#include "common/bytes/byte_io.h"

#include <QByteArrayList>

/// The head of a packet of each format that claims about `length` bytes, as far as the format goes. Sixteen lengths in
/// a row include every kind that a format allows and refuses.
inline QByteArrayList FalseHeads(quint16 length)
{
    QByteArrayList heads;
    for (const quint8 type : {1, 4, 7, 11})
        heads << ByteWriter().U8('$').U8(type).U8(quint8(length)).Data();
    for (const char* start : {"&\x0F", "&\x10", "&\x11", "(\x14", "(\x98", "(\x16"})
        heads << ByteWriter().Bytes(start).U16(length).Data();
    return heads << ByteWriter().U8(')').U16(length).U8(0).Data();
}
