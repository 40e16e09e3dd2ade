#pragma once

#include "platform/result.h"

#include <QByteArray>

#include <array>

// A control panel hides the nine payload bytes of a packet under the two key bytes that follow them. The tables are
// this program's own: a panel must be given the same ones.

constexpr int kScrambledPayloadSize = 9;
constexpr int kScrambledBlockSize = kScrambledPayloadSize + 2;

struct PayloadBit {
    quint8 position = 0; ///< From the start of the payload.
    quint8 mask = 0;

    bool operator==(const PayloadBit&) const = default;
};

struct BitSwap {
    PayloadBit first;
    PayloadBit second;
};

/// The swaps of one variant.
struct BitSwapRow {
    std::array<BitSwap, 26> data; ///< Within the payload.
    std::array<BitSwap, 4> tail;  ///< May reach the keys, so they must be the same in every variant.
};
using BitSwapTable = std::array<BitSwapRow, 4>;

const BitSwapTable& a_codeL();
/// What payload byte `index` is mixed with under the first key.
quint8 ScrambleMask(quint8 key, int index);

/// Exchanges two bits of the block that starts at `start`.
void SwapBits(QByteArray& packet, int start, const BitSwap& swap);
/// The packet must hold `kScrambledBlockSize` bytes from `start` on.
void UnscramblePayload(QByteArray& packet, int start);

/// For the start of the station, which must not go on with a damaged table.
Status CheckDecodingArrays(const BitSwapTable& table = a_codeL());
