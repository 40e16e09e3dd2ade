#pragma once

#include "common/alarm_record.h"
#include "common/default_keys.h"
#include "receiver/devices/packets/packet_head.h"

#include <QStringList>

#include <chrono>
#include <optional>
#include <vector>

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

struct ParsedPacket {
    /// Its size, or 0 when there is no whole packet with a right CRC. An intact one may still hold nothing readable.
    qsizetype end = 0;
    std::vector<s_parsed_message> messages;
    std::optional<s_answer28_state> answer28;
    QByteArray rawData;       ///< The decrypted body of a '(' packet meant for the programming tool.
    bool hasBeenHere = false; ///< Another receiver sends back what this one has relayed to it.
};

/// Reads the packet at the head of `buffer`, if there is an intact one.
ParsedPacket ParseDevicePacket(const QByteArray& buffer, const PacketContext& context);

/// Reads a packet that `PacketFinder` has found. The device's clock is judged as of its arrival, `waited` ago.
ParsedPacket ParseIntactPacket(const QByteArray& packet, const PacketContext& context,
                               std::chrono::milliseconds waited = {});
