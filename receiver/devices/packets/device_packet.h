#pragma once

#include "common/alarm_record.h"
#include "common/default_keys.h"

#include <QStringList>

#include <optional>
#include <vector>

// The first byte of a packet names its protocol.
constexpr quint8 kProtocol24 = 0x24; ///< '$': scrambled messages.
constexpr quint8 kProtocol26 = 0x26; ///< '&': encrypted messages and command frames.
constexpr quint8 kProtocol28 = 0x28; ///< '(': encrypted messages with a clock, and raw data.
constexpr quint8 kProtocol29 = 0x29; ///< ')': messages passed on by another receiver.

/// The `PackVariant` of a '&' command frame.
constexpr quint8 kCommandFrame26 = 0x10;

/// A four-byte head, the largest 16-bit length and the CRC.
constexpr int kLongestDevicePacket = 4 + 0xFFFF + 2;

/// What the reader of a packet must know beforehand.
struct PacketContext {
    quint32 adminpass = 0;
    QByteArray deviceKey = kDefaultDeviceKey;
    QByteArray relayKey = kDefaultRelayKey;
    QString instanceId; ///< This receiver, so that its own relayed messages are not taken again.
};

struct s_parsed_message {
    s_decoded_six_bytes m_record;
    bool m_skip_mark = false;        ///< A command frame: an address, but no message.
    bool m_not_message_mark = false; ///< A '(' entry that is flagged or does not decode.
    QByteArray m_raw28;              ///< The decrypted entry, if it came in a '(' packet.
    QByteArray m_raw26;              ///< The decrypted entry, if it came in a '&' packet.
    QStringList m_inst_list;         ///< The receivers that relayed it.
};

enum class Answer28Status : quint8 {
    Accepted = 0,
    ClockOff = 1, ///< The device sets its clock from the answer and sends the packet again.
    Refused = 2,
};

/// The verdict on a '(' message packet.
struct s_answer28_state {
    Answer28Status m_status = Answer28Status::Accepted;
    quint16 m_pack_id = 0;
};

/// What stood at the head of a buffer.
struct ParsedPacket {
    /// How many bytes to drop. 0 means that the packet is not complete yet.
    int end = 0;
    /// The first `end` bytes were a packet rather than garbage.
    bool found = false;
    std::vector<s_parsed_message> messages;
    std::optional<s_answer28_state> answer28;
    QByteArray rawData; ///< The decrypted body of a '(' packet meant for the programming tool.

    static ParsedPacket Incomplete() { return {}; }
    static ParsedPacket Garbage(int length) { return {length, false}; }
    static ParsedPacket Whole(int length) { return {length, true}; }
};

/// Reads one packet from the head of `buffer`, or reports the garbage before the next one; the keep-alive marker
/// 0xAB 0xCD counts as such. The result shares no memory with the buffer, which may be a raw view.
ParsedPacket ParseDevicePacket(const QByteArray& buffer, const PacketContext& context);
