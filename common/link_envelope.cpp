#include "common/link_envelope.h"

#include "common/bytes/aes.h"
#include "common/bytes/base64.h"
#include "common/bytes/crc16.h"
#include "common/text/json_fields.h"

#include <algorithm>
#include <utility>

namespace {

constexpr char kHeaderKey[] = "s_encode_info";
constexpr char kDelimiter = '\0';

bool HasDirection(const s_encode_info_header& header)
{
    return header.dir == LinkDirection::ToStation || header.dir == LinkDirection::ToReceiver;
}

QVariantMap EncodeInfoToMap(const s_encode_info_header& header)
{
    QVariantMap map{{"dir=", uint(header.dir)}, {"typ=", uint(header.typ)}};
    if (header.adminPassword)
        map.insert("AdPa=", *header.adminPassword);
    if (header.target)
        map.insert("_DK=", header.target->ToVariantMap(header.dir == LinkDirection::ToReceiver ? ZeroKeys::Write
                                                                                               : ZeroKeys::Omit));
    if (const auto& piece = header.piece)
        map.insert("_download=",
                   QVariantMap{{"id", piece->id}, {"inx", piece->inx}, {"is_last", uint(piece->is_last)}});
    return map;
}

s_part_info ReadPartInfo(JsonFields& fields)
{
    s_part_info piece;
    fields.Read("id", piece.id);
    fields.Read("inx", piece.inx);
    piece.is_last = fields.Optional<std::uint8_t>("is_last").value_or(0) != 0;
    return piece;
}

std::optional<s_encode_info_header> EncodeInfoFromMap(const QVariant& map)
{
    JsonFields fields(map);
    JsonFields target(fields.Member("_DK="));
    JsonFields piece(fields.Member("_download="));

    s_encode_info_header header;
    header.dir = LinkDirection(fields.Optional<std::uint8_t>("dir=").value_or(0));
    header.typ = LinkPayload(fields.Optional<std::uint16_t>("typ=").value_or(0));
    fields.Read("AdPa=", header.adminPassword);
    if (fields.Has("_DK="))
        header.target = s_MessSourceId::FromFields(target);
    if (fields.Has("_download="))
        header.piece = ReadPartInfo(piece);

    if (fields.IsMistyped() || target.IsMistyped() || piece.IsMistyped() || !HasDirection(header))
        return std::nullopt;
    return header;
}

} // namespace

QByteArray EncodeLinkJson(const QByteArray& payload, const s_encode_info_header& header, const QByteArray& key)
{
    if (payload.isEmpty() || !HasDirection(header) || key.size() != kAesKeySize)
        return {};

    const int blocks = (payload.size() + kAesBlockSize - 1) / kAesBlockSize;
    QByteArray body = payload.leftJustified(blocks * kAesBlockSize, ' ');
    const uint crc = Crc16Swapped(body);
    AesEncryptVector(body, key, AesKeyStep::None);

    const QVariantMap envelope{{"crc=", crc},
                               {"len=", payload.size()},
                               {"raw=", QString::fromLatin1(Base64EncodeStd(body))},
                               {kHeaderKey, EncodeInfoToMap(header)}};
    return ToCompactJson(envelope).prepend(kDelimiter).append(kDelimiter);
}

std::vector<QByteArray> EncodeLinkSeries(const QByteArray& payload, s_encode_info_header header, const QByteArray& key,
                                         std::uint32_t seriesId, int pieceSize)
{
    std::vector<QByteArray> frames;
    for (int offset = 0; pieceSize > 0 && offset < payload.size(); offset += pieceSize) {
        header.piece = {
            .id = seriesId, .inx = std::uint32_t(frames.size()), .is_last = payload.size() - offset <= pieceSize};
        frames.push_back(EncodeLinkJson(payload.mid(offset, pieceSize), header, key));
        if (frames.back().isEmpty())
            return {};
    }
    return frames;
}

std::optional<s_link_frame> DecodeLinkJson(const QByteArray& envelope, const QByteArray& key)
{
    if (envelope.isEmpty())
        return std::nullopt;
    if (!envelope.contains(kHeaderKey))
        return s_link_frame{{}, envelope};

    JsonFields fields(ParseJsonVariant(envelope));
    const auto header = EncodeInfoFromMap(fields.Member(kHeaderKey));
    const s_crc16_be crc{fields.Optional<std::uint16_t>("crc=").value_or(0)};
    const std::uint32_t length = fields.Optional<std::uint32_t>("len=").value_or(0);
    QByteArray body = Base64VectorConvert(fields.Text("raw=").toLatin1());
    if (!header || fields.IsMistyped() || length == 0)
        return std::nullopt;
    if (!AesDecryptVector(body, key, AesKeyStep::None) || !crc.Check(body))
        return std::nullopt;

    body.truncate(int(std::min(length, std::uint32_t(body.size()))));
    return s_link_frame{*header, body};
}

void LinkFrameReader::Append(const QByteArray& received)
{
    m_input.remove(0, m_start).append(received);
    m_scanned = std::max(0, m_scanned - std::exchange(m_start, 0));
}

std::optional<s_link_frame> LinkFrameReader::ExtractLinkFrame(const QByteArray& key)
{
    while (const auto envelope = NextEnvelope()) {
        if (auto frame = DecodeLinkJson(*envelope, key))
            return frame;
        ++m_dropped;
    }
    return std::nullopt;
}

void LinkFrameReader::Clear()
{
    m_input.clear();
    m_start = m_scanned = 0;
}

int LinkFrameReader::TakeDroppedCount()
{
    return std::exchange(m_dropped, 0);
}

std::optional<QByteArray> LinkFrameReader::NextEnvelope()
{
    for (;;) {
        m_start = m_input.indexOf(kDelimiter, m_start);
        if (m_start < 0) {
            Clear();
            return std::nullopt;
        }
        const int first = m_start + 1;
        if (first == m_input.size())
            return std::nullopt;
        if (m_input.at(first) != '{') {
            m_start = first;
            continue;
        }

        const int end = m_input.indexOf(kDelimiter, std::max(first, m_scanned));
        m_scanned = end < 0 ? m_input.size() : end;
        const bool fits = m_scanned + 1 - m_start <= m_maxFrameSize;
        if (end < 0 && fits)
            return std::nullopt;

        // The closing NUL stays: if this frame was cut short, it opens the next one.
        m_start = m_scanned;
        if (fits && m_input.at(end - 1) == '}')
            return m_input.mid(first, end - first);
        ++m_dropped;
    }
}
