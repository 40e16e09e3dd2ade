#pragma once

#include "common/bytes/crc16.h"

#include <QByteArray>

/// The fingerprint by which a client compares its list of objects with the server's.
struct s_VectorCrcPrint {
    quint32 count = 0; ///< The number of records; whoever built the bytes fills it in.
    quint16 whole = 0;
    quint16 firstHalf = 0;
    quint16 middleHalf = 0;
    quint16 secondHalf = 0;

    static s_VectorCrcPrint Compute(const QByteArray& bytes)
    {
        const auto quarters = [&bytes](qint64 from, qint64 to) {
            const auto begin = static_cast<int>(bytes.size() * from / 4);
            return Crc16Ccitt(bytes.mid(begin, static_cast<int>(bytes.size() * to / 4) - begin));
        };
        return {0, quarters(0, 4), quarters(0, 2), quarters(1, 3), quarters(2, 4)};
    }

    bool operator==(const s_VectorCrcPrint&) const = default;
};
