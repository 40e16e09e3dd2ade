#include "station/core/codec/md5.h"

#include <QtEndian>

#include <bit>
#include <cmath>

namespace {

constexpr int kBlockSize = 64;
constexpr int kLengthSize = 8;
constexpr int kSteps = 64;
constexpr int kRotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

/// The RFC defines its table as the integer part of 2^32 * |sin(step + 1)|.
quint32 StepConstant(int step)
{
    static const auto kTable = [] {
        std::array<quint32, kSteps> table{};
        for (size_t index = 0; index < table.size(); ++index)
            table[index] = static_cast<quint32>(std::ldexp(std::abs(std::sin(static_cast<double>(index + 1))), 32));
        return table;
    }();
    return kTable[static_cast<size_t>(step)];
}

template <typename T>
QByteArray LittleEndian(T value)
{
    QByteArray bytes(sizeof value, 0);
    qToLittleEndian(value, bytes.data());
    return bytes;
}

} // namespace

MD5 MD5::Of(const QByteArray& data)
{
    MD5 md5;
    md5.update(data);
    md5.finalize();
    return md5;
}

void MD5::update(const QByteArray& data)
{
    if (!m_digest.isEmpty())
        return qWarning("MD5::update:  Can't update a finalized digest!");
    m_length += static_cast<quint64>(data.size());
    m_pending += data;
    int done = 0;
    for (; done + kBlockSize <= m_pending.size(); done += kBlockSize)
        Transform(m_pending.constData() + done);
    m_pending.remove(0, done);
}

void MD5::finalize()
{
    if (!m_digest.isEmpty())
        return qWarning("MD5::finalize:  Already finalized this digest!");
    const int zeros = (2 * kBlockSize - kLengthSize - 1 - m_pending.size()) % kBlockSize;
    update('\x80' + QByteArray(zeros, 0) + LittleEndian(m_length * 8));
    for (const quint32 word : m_state)
        m_digest += LittleEndian(word);
}

QByteArray MD5::raw_digest() const
{
    if (m_digest.isEmpty())
        qWarning("MD5::raw_digest:  Can't get digest if you haven't finalized the digest!");
    return m_digest;
}

QByteArray MD5::hex_digest() const
{
    if (m_digest.isEmpty())
        qWarning("MD5::hex_digest:  Can't get digest if you haven't finalized the digest!");
    return m_digest.toHex();
}

void MD5::Transform(const char* block)
{
    auto [a, b, c, d] = m_state;
    for (int step = 0; step < kSteps; ++step) {
        const int round = step / 16;
        const quint32 mixes[] = {(b & c) | (~b & d), (d & b) | (~d & c), b ^ c ^ d, c ^ (b | ~d)};
        const int words[] = {step, 5 * step + 1, 3 * step + 5, 7 * step};
        const quint32 sum =
            a + mixes[round] + StepConstant(step) + qFromLittleEndian<quint32>(block + words[round] % 16 * 4);
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, kRotations[round][step % 4]);
    }
    m_state = {m_state[0] + a, m_state[1] + b, m_state[2] + c, m_state[3] + d};
}
