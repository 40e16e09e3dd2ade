#pragma once

#include "common/port_tally.h"
#include "common/threads/tick_timer.h"
#include "receiver/devices/packets/device_packet.h"
#include "receiver/devices/packets/packet_finder.h"
#include "receiver/transport/shared_state.h"

class s_device_sessions;

/// Where a packet came from.
struct PacketOrigin {
    QHostAddress host;
    quint16 port = 0;
    quint64 socketUid = 0; ///< 0 over UDP.
};

struct s_decode_result {
    std::size_t end = 0;  ///< How many bytes to drop; 0 when a packet is not complete yet, or has to wait.
    std::size_t junk = 0; ///< How many of them were neither a valid packet nor keep-alive markers.
    /// They held a packet that takes a password or a key to make. A right CRC alone proves nothing.
    bool hadValidPacket = false;
    bool hadCommand = false;  ///< They held a command frame: some devices send back what they get.
    bool hadMessages = false; ///< The rule admitted a message, whether or not it could be stored.
    QByteArray answer = {};   ///< For the device, unless empty.
};

/// What the UDP and TCP device servers have in common: the settings of one port, and the road from received bytes to
/// the incoming list. For the server's own thread.
class DeviceIntake {
public:
    DeviceIntake(s_shared_state& shared, s_device_sessions& sessions, e_transport transport, int serverNumber);

    /// Takes over the published settings, at first and then once a second. The port and its rule come together,
    /// so no packet is ever judged by a stand-in rule. True when the port or its switch has changed.
    bool RefreshSettings();
    std::chrono::milliseconds TimeToRefresh() const { return m_refreshTimer.TimeToExpiry(); }
    /// Grows by one every second for as long as the server's loop turns. From any thread.
    int AliveCounter() const { return m_refreshCount; }

    /// 0 while the server is off.
    quint16 Port() const { return m_setting.ison ? m_setting.port : 0; }
    const PacketContext& Context() const { return m_context; }

    /// Deals with the next packet that the peer's `finder` finds in `buffer`, and the garbage before it. Only a packet
    /// whose messages are all on the incoming list is answered as accepted: a device that gets no such answer sends it
    /// again. `ended` says that no more bytes will come.
    s_decode_result DecodeDeviceBuffer(std::string_view buffer, bool ended, PacketFinder& finder,
                                       const PacketOrigin& origin);

private:
    using Items = std::vector<s_received_message_item>;

    s_decode_result TakePacket(const QByteArray& bytes, std::chrono::milliseconds waited, const PacketOrigin& origin);
    bool Admits(const s_parsed_message& message) const;
    QByteArray MakeAnswer(const ParsedPacket& packet) const;
    Items MakeItems(const ParsedPacket& packet, const QByteArray& bytes, const PacketOrigin& origin) const;
    void UpdateSession(const s_received_message_item& item);
    void PassRawData(const QByteArray& data, quint64 socketUid);

    s_shared_state& m_shared;
    s_device_sessions& m_sessions;
    const e_transport m_transport;
    const int m_serverNumber;

    s_TickTimer m_refreshTimer;
    std::atomic<int> m_refreshCount = 0;
    s_server_port_setting m_setting;
    s_kyrel_security_rule m_rule;
    PacketContext m_context;
    PortTally m_junkBytes;
    PortTally m_refusedGroups;
    PortTally m_refusedPackets;
};
