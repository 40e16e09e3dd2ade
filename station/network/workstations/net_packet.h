#pragma once

#include <QByteArray>

#include <optional>

/// What a packet of the workstation network is for.
enum e_netcmd : quint16 {
    e_netcmd_ws_account = 1,
    e_netcmd_base_path_answer = 2,
    e_netcmd_file_ask = 3,
    e_netcmd_file_finish = 4,
    e_netcmd_file_piece = 5,
    e_netcmd_echo = 6,
    e_netcmd_ping = 7,
    e_netcmd_mess = 8,
    e_netcmd_time_request = 9,
    e_netcmd_server_time = 10,
    e_netcmd_obx_command = 11,
    /// The journal has been saved or the workstations' rights have changed. With a payload: a notice for whoever sits
    /// at the client, in UTF-8.
    e_netcmd_notify = 12,
    e_netcmd_np_command = 13,
    e_netcmd_answer = 14,
};

/// No packet, and no payload once it is unpacked, is longer.
constexpr int kMaxNetPacketSize = 2 * 1024 * 1024;
constexpr int kMaxNetPacketSizeBeforeLogin = 64 * 1024;

/// In the order in which a packet is examined.
enum class NetPacketStatus {
    Complete = 0,

    // More bytes are needed.
    ShortHeader = 2,
    ShortPayload = 3,
    ShortTrailer = 4,

    // The header is not one.
    NoSync = 6,
    NoCommand = 8,
    BadHeaderLength = 9,
    BadSender = 10,
    BadTotalLength = 11, ///< Too short for a packet, or more is announced than the reader takes.

    // All the bytes were there, and are damaged.
    BadCrc = 12,
    CannotUnpack = 13,
    UnknownKind = 14,
    BadPadding = 15,
    BadPayloadLength = 16,
    BadPayloadCrc = 17,
};

struct ParsedNetPacket;

/// A little-endian header of 21 bytes, the payload, and a CRC-16 with its high byte first.
struct s_netpacket {
    static constexpr char kSync = 0x14;
    static constexpr int kHeaderSize = 21;
    static constexpr int kOverhead = kHeaderSize + 2;

    enum class Kind : quint16 { Plain = 0, Copied = 1, Packed = 2 };

    e_netcmd command{};
    quint8 sender_ws = 0;
    QByteArray payload = {};

    QByteArray Build(Kind kind = Kind::Plain) const;
    /// The packet that begins at `offset`. One that announces more than `maxSize` bytes fails at its header.
    static ParsedNetPacket Parse(const QByteArray& bytes, int offset, int maxSize);

    bool operator==(const s_netpacket&) const = default;
};

struct ParsedNetPacket {
    NetPacketStatus status = NetPacketStatus::ShortHeader;
    s_netpacket packet = {};
    int total_len = 0;
    /// How many bytes had to be checked and unpacked to tell.
    qint64 cost = 0;

    bool Failed() const { return status >= NetPacketStatus::NoSync; }
};

/// Cuts the bytes of one connection into packets, and skips whatever is not one.
class NetPacketReader {
public:
    /// A few bytes can claim a long packet, or unpack to one. So a peer may be allowed only so much `cost` in all;
    /// what he sends after that is thrown away.
    struct Limits {
        int packetSize = kMaxNetPacketSize;
        std::optional<qint64> cost = {};
    };

    void Append(const QByteArray& bytes) { m_bytes += bytes; }
    /// Nothing when no whole packet is left.
    std::optional<s_netpacket> Next(const Limits& limits);
    /// The beginning of a packet waits for its end.
    bool HasTail() const { return m_position < m_bytes.size(); }

private:
    QByteArray m_bytes;
    int m_position = 0;
    qint64 m_cost = 0;
};
