#include "station/devices/panelport/tcp_blocks.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"

#include <optional>

namespace {

constexpr char kLead = 0x24;
constexpr quint8 kMark = 0xFF;
constexpr int kHeaderSize = 6;
constexpr int kCrcSize = 2;

struct Candidate {
    bool incomplete = false;
    std::optional<QByteArray> payload = {};
};

Candidate ReadBlock(const QByteArray& buffer, int start, Crc16Spans& crcs)
{
    ByteReader reader(buffer, start + 1);
    const quint8 mark = reader.U8();
    if (reader.Ok() && mark != kMark)
        return {};
    const int length = reader.U16();
    if (length > kMaxTcpPayload)
        return {};
    reader.Skip(2 + length);
    const quint16 crc = reader.U16();
    if (!reader.Ok())
        return {.incomplete = true};
    if (crc != crcs.Of({buffer.constData(), std::size_t(buffer.size())}, start, kHeaderSize + length))
        return {};
    return {.payload = buffer.mid(start + kHeaderSize, length)};
}

} // namespace

QByteArray MakeTcpBlock(const QByteArray& payload)
{
    ByteWriter block;
    block.U8(kLead).U8(kMark).U16(quint16(payload.size())).U16(0).Bytes(payload);
    return block.U16(Crc16Ccitt(block.Data())).Data();
}

QByteArray TcpBlockReader::Feed(const QByteArray& bytes)
{
    m_buffer += bytes;
    QByteArray payloads;
    int keepFrom = m_buffer.size();
    // The search goes on past an incomplete block: a damaged length must not hold up the alarms behind it.
    for (int start = 0; (start = m_buffer.indexOf(kLead, start)) >= 0;) {
        const Candidate block = ReadBlock(m_buffer, start, m_crcs);
        if (block.payload) {
            payloads += *block.payload;
            start += kHeaderSize + block.payload->size() + kCrcSize;
            keepFrom = m_buffer.size();
            continue;
        }
        if (block.incomplete)
            keepFrom = std::min(keepFrom, start);
        ++start;
    }
    m_buffer.remove(0, keepFrom);
    m_crcs.Drop(keepFrom);
    return payloads;
}
