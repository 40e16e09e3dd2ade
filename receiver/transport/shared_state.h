#pragma once

#include "common/bytes/byte_queue.h"
#include "common/threads/mutexed.h"
#include "receiver/settings/cipher_keys.h"
#include "receiver/settings/security_list.h"
#include "receiver/transport/packet_queue.h"
#include "receiver/transport/received_message.h"

#include <atomic>

struct s_settings;

/// One packet that a TCP device server is to write to a device.
struct s_raw_data_item {
    s_MessSourceId m_deviceIdent;
    int m_serverNumber = 0; ///< The TCP server, 1..6, that holds the device's working socket.
    QByteArray m_packet;
    e_transport m_transport = e_transport::None; ///< Of that socket. Only TCP items are sent.
};

/// Where the receiver's threads meet; they never call each other. It must outlive them all.
/// Every queue counts what it had to drop or refuse: see TakeDroppedCount.
class s_shared_state {
public:
    static constexpr std::size_t kStationQueueSize = 1 << 20;
    static constexpr std::size_t kRelayBufferBytes = 10 << 20;
    static constexpr std::size_t kDeviceRawDataBytes = 1 << 20;
    static constexpr std::size_t kOutQueueSize = 500;

    /// Hands the threads their copies of the settings, and bounds the incoming list. Call it before they start.
    void Publish(const s_settings& settings);

    /// Numbers the messages of one packet and puts all of them on the incoming list, or none when they do not fit.
    /// Acknowledge the packet only when this returns true.
    [[nodiscard]] bool StoreReceived(std::vector<s_received_message_item> messages);
    bool IsIncomingHalfFull() const { return incoming.Size() > m_incomingLimit / 2; }

    /// A full out-queue drops its oldest item. False when the item names no TCP server.
    bool PushToTcpServerQueue(s_raw_data_item item);
    /// The out-queue of TCP server 1..6.
    s_LockedQueue<s_raw_data_item>& TcpServerQueue(int serverNumber);

    /// Device servers to hand-over, in the order of the message numbers.
    s_LockedQueue<s_received_message_item> incoming{kDefaultMessageCount};
    /// Hand-over to station link. Push with WhenFull::Refuse.
    s_LockedQueue<s_decoded_six_bytes> stationQueue{kStationQueueSize};
    /// Hand-over to the relay to another receiver.
    s_packet_queue relayBuffer{kRelayBufferBytes};

    /// Station link to hand-over: the JSON text of the station's latest tables. Take with Exchange({}).
    /// The station sends only the headers; no frame of the link carries the objects table.
    s_MutexedValue<QByteArray> objectsTableBytes;
    s_MutexedValue<QByteArray> headersTableBytes;

    /// The device that the programming tool has selected. Only its raw data may go into `deviceRawData`.
    s_MutexedValue<std::optional<s_MessSourceId>> programmingTarget;
    s_lockedbytequeue deviceRawData{kDeviceRawDataBytes};

    s_MutexedValue<s_common_settings> commonSettings;
    s_MutexedValue<s_kyrel_security_list> securityRules;
    s_MutexedValue<s_cipher_keys> keys;

    /// Tells this receiver from all others in relay packets, also from another one on this machine.
    const QString instanceId = ReceiverInstanceId();

private:
    struct s_out_queue : s_LockedQueue<s_raw_data_item> {
        s_out_queue() : s_LockedQueue(kOutQueueSize) {}
    };

    static QString ReceiverInstanceId();

    std::array<s_out_queue, kTcpServerCount> m_outQueues;
    std::mutex m_numberingMutex;
    quint64 m_lastMessageNumber = 0;
    std::atomic<quint32> m_incomingLimit = kDefaultMessageCount;
};
