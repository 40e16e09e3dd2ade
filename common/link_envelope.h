#pragma once

#include "common/device_identity.h"

#include <QByteArray>

#include <cstdint>
#include <optional>
#include <vector>

// The link between the receiver and the station. A frame is a JSON envelope between two NUL bytes;
// the envelope holds a plain header and the payload, encrypted with the link key.

enum class LinkDirection : std::uint8_t { None = 0, ToStation = 1, ToReceiver = 2 };

/// A frame may carry other values; they are for the reader to ignore.
enum class LinkPayload : std::uint16_t {
    None = 0,
    AlarmMessage = 1,
    DeviceCommand = 0x4000,
    HeadersTable = 0x4001,
    ReceiverStatus = 0x8000,
};

/// The largest frames, both NUL bytes included, that each side takes.
constexpr int kMaxFrameToReceiver = 10240;
constexpr int kMaxFrameToStation = 10 * 1024 * 1024;
/// A piece of this size makes a frame that the receiver takes.
constexpr int kLinkPieceSize = 4096;

/// Where a frame stands in a payload that is sent in pieces.
struct s_part_info {
    std::uint32_t id = 0; ///< The same in all pieces.
    std::uint32_t inx = 0;
    bool is_last = false;

    bool operator==(const s_part_info&) const = default;
};

struct s_encode_info_header {
    LinkDirection dir = LinkDirection::None;
    LinkPayload typ = LinkPayload::None;
    std::optional<std::uint32_t> adminPassword{}; ///< "AdPa=": of the target device.
    std::optional<s_MessSourceId> target{};       ///< "_DK=".
    std::optional<s_part_info> piece{};           ///< "_download=".

    bool operator==(const s_encode_info_header&) const = default;
};

struct s_link_frame {
    s_encode_info_header header;
    QByteArray payload;
};

/// The whole frame. Empty when there is no payload, no direction or no 16-byte key.
QByteArray EncodeLinkJson(const QByteArray& payload, const s_encode_info_header& header, const QByteArray& key);

/// One frame per piece of the payload. The sender numbers its series from 1.
std::vector<QByteArray> EncodeLinkSeries(const QByteArray& payload, s_encode_info_header header, const QByteArray& key,
                                         std::uint32_t seriesId, int pieceSize = kLinkPieceSize);

/// Opens an envelope given without its NUL bytes; nothing when it is malformed or fails its CRC.
/// A text that is no envelope at all comes back as it is, with no direction.
std::optional<s_link_frame> DecodeLinkJson(const QByteArray& envelope, const QByteArray& key);

/// Takes the frames out of one connection's byte stream, skipping whatever lies between them.
class LinkFrameReader {
public:
    /// A frame longer than `maxFrameSize` is dropped, which also bounds the memory that a peer can occupy.
    explicit LinkFrameReader(int maxFrameSize) : m_maxFrameSize(maxFrameSize) {}

    void Append(const QByteArray& received);
    /// The next good frame, or nothing until more bytes arrive. Call it until it gives nothing.
    std::optional<s_link_frame> ExtractLinkFrame(const QByteArray& key);
    /// Forgets the unread input, for a new connection.
    void Clear();

    /// How many frames were too long, broken or under another key since the last call.
    int TakeDroppedCount();

private:
    std::optional<QByteArray> NextEnvelope();

    int m_maxFrameSize;
    QByteArray m_input;
    int m_start = 0;   ///< Bytes before it are dealt with.
    int m_scanned = 0; ///< The frame that begins at `m_start` does not end before it.
    int m_dropped = 0;
};
