#include "station/events/decoder/scrambling.h"

#include "common/text/format_text.h"

#include <span>

namespace {

constexpr int kBytesPerSwap = 4;
constexpr int kTailOffset = std::tuple_size_v<decltype(BitSwapRow::data)> * kBytesPerSwap;

constexpr PayloadBit BitNumber(int bit)
{
    return {static_cast<quint8>(bit / 8), static_cast<quint8>(1 << bit % 8)};
}

constexpr BitSwapTable MakeSwapTable()
{
    constexpr int kPayloadBits = kScrambledPayloadSize * 8;
    constexpr int kStride = 29; // Shares no factor with the number of bits, so no bit is met twice.

    BitSwapTable table{};
    for (int variant = 0; variant < std::ssize(table); ++variant) {
        int step = 11 * variant;
        const auto nextBit = [&step, variant] { return BitNumber((kStride * step++ + variant) % kPayloadBits); };
        for (BitSwap& swap : table[variant].data)
            swap = {nextBit(), nextBit()};
        for (int i = 0; i < std::ssize(table[variant].tail); ++i)
            table[variant].tail[i] = {BitNumber(17 * i + 5), BitNumber(kPayloadBits + 5 * i)};
    }
    return table;
}

void UndoSwaps(QByteArray& packet, int start, std::span<const BitSwap> swaps)
{
    for (auto swap = swaps.rbegin(); swap != swaps.rend(); ++swap)
        SwapBits(packet, start, *swap);
}

Failure TableFault(const char* label, int row, int offset, quint8 value)
{
    return {FormatText("В .\\common\\ZV4_ISM_0x26_0x56\\decodeArr провалена проверка массивов раскодировки\r\n%s\r\n"
                       "wN=%d, w=%d, a_codeL[wN][w]=%d",
                       label, row, offset, value)};
}

Status CheckPositions(std::span<const BitSwap> swaps, int limit, const char* label, int row, int offset)
{
    for (const BitSwap& swap : swaps) {
        for (const PayloadBit& bit : {swap.first, swap.second}) {
            if (bit.position >= limit)
                return TableFault(label, row, offset, bit.position);
            offset += kBytesPerSwap / 2;
        }
    }
    return {};
}

Status CheckTailsAreAlike(const BitSwapTable& table)
{
    for (int item = 0; item < std::ssize(table[0].tail); ++item) {
        const BitSwap& model = table[0].tail[item];
        const auto isOfModel = [&model](PayloadBit bit) { return bit == model.first || bit == model.second; };
        for (int row = 0; row < std::ssize(table); ++row) {
            const BitSwap& swap = table[row].tail[item];
            if (!isOfModel(swap.first) || !isOfModel(swap.second))
                return TableFault("хвосты не идентичны", row, kTailOffset + item * kBytesPerSwap, swap.first.position);
        }
    }
    return {};
}

} // namespace

const BitSwapTable& a_codeL()
{
    static constexpr BitSwapTable table = MakeSwapTable();
    return table;
}

quint8 ScrambleMask(quint8 key, int index)
{
    return static_cast<quint8>(key * (2 * index + 73) + 41 * index + 19);
}

void SwapBits(QByteArray& packet, int start, const BitSwap& swap)
{
    char* block = packet.data() + start;
    const auto isSet = [block](PayloadBit bit) { return (block[bit.position] & bit.mask) != 0; };
    if (isSet(swap.first) == isSet(swap.second))
        return;
    for (const PayloadBit& bit : {swap.first, swap.second})
        block[bit.position] = static_cast<char>(block[bit.position] ^ bit.mask);
}

void UnscramblePayload(QByteArray& packet, int start)
{
    UndoSwaps(packet, start, a_codeL()[0].tail);
    const std::array keys = {static_cast<quint8>(packet.at(start + kScrambledPayloadSize)),
                             static_cast<quint8>(packet.at(start + kScrambledPayloadSize + 1))};
    UndoSwaps(packet, start, a_codeL()[keys[1] % a_codeL().size()].data);
    for (int i = 0; i < kScrambledPayloadSize; ++i)
        packet[start + i] = static_cast<char>((ScrambleMask(keys[0], i) ^ packet.at(start + i)) - keys[i % 2]);
}

Status CheckDecodingArrays(const BitSwapTable& table)
{
    for (int row = 0; row < std::ssize(table); ++row) {
        Status status =
            CheckPositions(table[row].data, kScrambledPayloadSize, "в данных адресА- не длиннее хвоста", row, 0);
        if (status)
            status = CheckPositions(table[row].tail, kScrambledBlockSize, "в хвосте биты- не длиннее лимита", row,
                                    kTailOffset);
        if (!status)
            return status;
    }
    return CheckTailsAreAlike(table);
}
