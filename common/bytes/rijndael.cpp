#include "common/bytes/rijndael.h"

#include <algorithm>
#include <array>
#include <bit>
#include <functional>

namespace {

/// A block is a row of columns, each of four bytes.
using Bytes = std::vector<std::uint8_t>;
using Word = std::array<std::uint8_t, 4>;
using Box = std::array<std::uint8_t, 256>;

constexpr std::size_t kWordSize = 4;
constexpr std::size_t kWidest = 32;
constexpr std::size_t kExtraRounds = 6;

constexpr Word kMix = {2, 3, 1, 1};
constexpr Word kUnmix = {14, 11, 13, 9};

enum class Direction { Forward, Back };

/// The product in GF(2^8) modulo 0x11B.
constexpr std::uint8_t Times(std::uint8_t a, std::uint8_t b)
{
    std::uint8_t product = 0;
    for (; b != 0; b >>= 1) {
        if (b & 1)
            product ^= a;
        a = std::uint8_t((a << 1) ^ (a & 0x80 ? 0x1B : 0));
    }
    return product;
}

/// Each byte's inverse, put through the affine map. The powers of 3 visit every byte but 0, and 0xF6 is 1/3.
constexpr Box kSBox = [] {
    constexpr std::uint8_t kOffset = 0x63;
    Box box{kOffset};
    std::uint8_t byte = 1;
    std::uint8_t inverse = 1;
    for (std::size_t power = 1; power < box.size(); ++power) {
        box[byte] = kOffset;
        for (int turn = 0; turn <= 4; ++turn)
            box[byte] ^= std::rotl(inverse, turn);
        byte = Times(byte, 3);
        inverse = Times(inverse, 0xF6);
    }
    return box;
}();

constexpr Box kInverseSBox = [] {
    Box box{};
    for (std::size_t byte = 0; byte < box.size(); ++byte)
        box[kSBox[byte]] = std::uint8_t(byte);
    return box;
}();

bool IsLegalSize(int size)
{
    return size == 16 || size == 24 || size == 32;
}

void Substitute(auto& bytes, const Box& box)
{
    for (std::uint8_t& byte : bytes)
        byte = box[byte];
}

void ShiftRows(Bytes& state, Direction direction)
{
    const Word shifts = state.size() == kWidest ? Word{0, 1, 3, 4} : Word{0, 1, 2, 3};
    const Bytes before = state;
    for (std::size_t at = 0; at < state.size(); ++at) {
        const std::size_t shift = shifts[at % kWordSize] * kWordSize;
        state[at] = before[(direction == Direction::Forward ? at + shift : at + state.size() - shift) % state.size()];
    }
}

void MixColumns(Bytes& state, const Word& factors)
{
    const Bytes before = state;
    for (std::size_t at = 0; at < state.size(); ++at) {
        const std::size_t column = at - at % kWordSize;
        state[at] = 0;
        for (std::size_t row = 0; row < kWordSize; ++row)
            state[at] ^= Times(before[column + (at + row) % kWordSize], factors[row]);
    }
}

void AddRoundKey(Bytes& state, const Bytes& key)
{
    std::ranges::transform(state, key, state.begin(), std::bit_xor<>());
}

/// The key, continued word by word to `size` bytes.
Bytes Expanded(const QByteArray& key, std::size_t size)
{
    Bytes bytes(key.begin(), key.end());
    const std::size_t keySize = bytes.size();
    std::uint8_t roundConstant = 1;
    while (bytes.size() < size) {
        Word word{};
        std::copy(bytes.end() - kWordSize, bytes.end(), word.begin());
        const std::size_t place = bytes.size() % keySize;
        if (place == 0 || (keySize == kWidest && place == kWidest / 2))
            Substitute(word, kSBox);
        if (place == 0) {
            std::ranges::rotate(word, word.begin() + 1);
            word[0] ^= roundConstant;
            roundConstant = Times(roundConstant, 2);
        }
        for (const std::uint8_t byte : word)
            bytes.push_back(byte ^ bytes[bytes.size() - keySize]);
    }
    return bytes;
}

QByteArray ToByteArray(const Bytes& bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())};
}

} // namespace

bool CRijndael::InitKeySchedule(const QByteArray& key, int blockSize)
{
    if (!IsLegalSize(key.size()) || !IsLegalSize(blockSize))
        return false;
    const std::size_t rounds = std::size_t(std::max<qsizetype>(key.size(), blockSize)) / kWordSize + kExtraRounds;
    const Bytes expanded = Expanded(key, (rounds + 1) * std::size_t(blockSize));
    m_roundKeys.clear();
    for (auto first = expanded.begin(); first != expanded.end(); first += blockSize)
        m_roundKeys.emplace_back(first, first + blockSize);
    return true;
}

std::optional<QByteArray> CRijndael::EncryptOneBlock(const QByteArray& block) const
{
    if (!Takes(block))
        return std::nullopt;
    Bytes state(block.begin(), block.end());
    const std::size_t last = m_roundKeys.size() - 1;
    AddRoundKey(state, m_roundKeys.front());
    for (std::size_t round = 1; round <= last; ++round) {
        Substitute(state, kSBox);
        ShiftRows(state, Direction::Forward);
        if (round != last)
            MixColumns(state, kMix);
        AddRoundKey(state, m_roundKeys[round]);
    }
    return ToByteArray(state);
}

std::optional<QByteArray> CRijndael::DecryptOneBlock(const QByteArray& block) const
{
    if (!Takes(block))
        return std::nullopt;
    Bytes state(block.begin(), block.end());
    const std::size_t last = m_roundKeys.size() - 1;
    for (std::size_t round = last; round >= 1; --round) {
        AddRoundKey(state, m_roundKeys[round]);
        if (round != last)
            MixColumns(state, kUnmix);
        ShiftRows(state, Direction::Back);
        Substitute(state, kInverseSBox);
    }
    AddRoundKey(state, m_roundKeys.front());
    return ToByteArray(state);
}

bool CRijndael::Takes(const QByteArray& block) const
{
    return !m_roundKeys.empty() && std::size_t(block.size()) == m_roundKeys.front().size();
}
