#include "receiver/links/station_link.h"

#include "common/alarm_json.h"
#include "common/text/json_fields.h"
#include "receiver/devices/packets/device_packet.h"
#include "receiver/links/device_delivery.h"
#include "receiver/transport/shared_state.h"

#include <algorithm>

namespace {

constexpr auto kConnectTimeout = 10s;
constexpr auto kSilenceTimeout = 65535s;
// The station calls the receiver lost after 10 s and closes a link that has been silent for 30 s, so an idle receiver
// must speak.
constexpr auto kStatusPeriod = 3s;

/// As the station's tables are. Under a wrong key one frame in 65,536 passes its checksum too, but as noise, and would
/// let all held alarms go.
bool IsPlainText(const QByteArray& payload)
{
    return std::ranges::all_of(payload, [](uchar byte) { return byte < 0x80; });
}

/// The station names one of the object's devices, which may have reported any partition since. When that one has been
/// replaced or is on its other channel, the last to report for the commanded partition takes its place. So it does when
/// the named one reports another partition: it may be the neighbour's by now.
std::optional<s_device_session> FindDevice(const s_device_sessions& sessions, const s_MessSourceId& wanted)
{
    constexpr auto kAll = std::numeric_limits<std::size_t>::max();
    // Commands have no room for a partition: they are for the first, which new devices do not number.
    const auto isInPartition = [](const s_device_session& device) { return device.m_key.address.p <= 1; };
    const auto isNamed = [&](const s_device_session& device) { return device.m_key.IMEIorMAC == wanted.IMEIorMAC; };

    auto devices = sessions.ListToolSessions(kAll, {.address = wanted.address});
    std::erase_if(devices, [&](const s_device_session& device) {
        s_object_address object = device.m_key.address;
        object.p = 0;
        return object != wanted.address || !(isInPartition(device) || isNamed(device));
    });
    const auto best = std::ranges::max_element(devices, {}, [&](const s_device_session& device) {
        return std::tuple(isInPartition(device), isNamed(device), device.m_SI.m_datetime_utc);
    });
    return best != devices.end() ? std::optional(*best) : std::nullopt;
}

} // namespace

CZorvan3plusClientThread::CZorvan3plusClientThread(s_shared_state& shared, const s_device_sessions& sessions)
    : CLinkClientThread(kConnectTimeout, kSilenceTimeout), m_shared(shared), m_sessions(sessions)
{
    SetSwitch(true);
    WakeOnPush(m_shared.stationQueue);
}

CZorvan3plusClientThread::~CZorvan3plusClientThread()
{
    Stop();
}

void CZorvan3plusClientThread::OnConnected()
{
    m_reader.Clear();
    m_headersTable = {};
    m_statusTimer = s_TickTimer::Expired(kStatusPeriod);
    m_hasSpoken = false;
}

void CZorvan3plusClientThread::OnLoopStep()
{
    ReportTarget("CZorvan3plusClientThread close() - settings have changed",
                 "CZorvan3plusClientThread - invalid host or port");
    // Whether the station can read a new key shows with its next word.
    if (const QByteArray key = m_shared.keys.Get().link; std::exchange(m_linkKey, key) != key)
        m_hasSpoken = false;
    ReadFrames();
    PopOldestIfTaken();
    if (!Connection().IsConnected())
        return;

    if (m_statusTimer.RestartIfExpired())
        SendStatus();
    NextPassWithin(m_statusTimer.TimeToExpiry());
    Connection().WriteIfSilent(Connection().Uid());
    SendQueued();
}

void CZorvan3plusClientThread::OnSocketsClosed(const SockUids&)
{
    // The station discards half a frame, so the next connection carries that record again.
    m_oldestEndsAt.reset();
    qInfo("station link: closed; alarms sent since the receiver's start: %llu", m_alarmsSent);
}

void CZorvan3plusClientThread::OnRunDone()
{
    qDebug("CZorvan3plusClientThread::run()  done");
}

void CZorvan3plusClientThread::ReadFrames()
{
    const SOCK_UID uid = Connection().Uid();
    m_reader.Append(Connection().PeekReceived(uid));
    Connection().DropReceived(uid);
    const auto hear = [this](bool hasOtherKey) {
        m_hasSpoken = true;
        if (m_hasOtherKey.exchange(hasOtherKey) != hasOtherKey)
            qWarning("station link: %s", hasOtherKey ? "the station has another link key: alarms are held"
                                                     : "the station has our link key again");
    };
    while (const auto frame = m_reader.ExtractLinkFrame(m_linkKey)) {
        if (frame->header.typ == LinkPayload::HeadersTable)
            hear(!IsPlainText(frame->payload));
        ProcessStationFrame(*frame);
    }
    if (m_reader.TakeDroppedCount() > 0)
        hear(true);
}

void CZorvan3plusClientThread::ProcessStationFrame(const s_link_frame& frame)
{
    if (frame.header.dir != LinkDirection::ToReceiver)
        return;
    if (frame.header.typ == LinkPayload::DeviceCommand) {
        PassCommandToDevice(frame);
    } else if (frame.header.typ == LinkPayload::HeadersTable) {
        if (const auto table = m_headersTable.Add(frame))
            m_shared.headersTableBytes.Set(*table);
    }
}

void CZorvan3plusClientThread::PassCommandToDevice(const s_link_frame& frame)
{
    const s_cipher_keys keys = m_shared.keys.Get();
    const ParsedPacket packet = ParseDevicePacket(
        frame.payload, {frame.header.adminPassword.value_or(0), keys.device, keys.relay, m_shared.instanceId});

    for (const s_parsed_message& message : packet.messages) {
        const s_decoded_six_bytes& command = message.m_record;
        if (command.HDR != kProtocol26 || command.PackVariant != kCommandFrame26)
            continue;
        // The packet names the object, only the envelope names the device.
        s_MessSourceId device = command.CONT.atr.uniqnum;
        if (frame.header.target)
            device.IMEIorMAC = frame.header.target->IMEIorMAC;
        if (const auto found = FindDevice(m_sessions, device))
            QueueForDevice(m_shared, found->m_key, found->m_SI, frame.payload.left(packet.end));
    }
}

void CZorvan3plusClientThread::SendStatus()
{
    const quint64 alarmsAhead = m_alarmsSent + (m_oldestEndsAt ? 1 : 0);
    WriteFrame(LinkPayload::ReceiverStatus,
               ToCompactJson({{"devicesCount", QVariantMap{{"count", m_sessions.Count()}}},
                              {"alarmsSent", QVariantMap{{"run", m_runId}, {"count", alarmsAhead}}}}));
}

/// A record leaves the queue only once the system has its whole frame. The system still delivers that to a station
/// which is closing the link, whereas Qt throws away what it holds.
void CZorvan3plusClientThread::PopOldestIfTaken()
{
    const auto socket = Connection().GetSockInfo(Connection().Uid());
    if (!m_oldestEndsAt || !socket || socket->bytesTaken < *m_oldestEndsAt)
        return;
    m_oldestEndsAt.reset();
    m_shared.stationQueue.Pop();
    ++m_alarmsSent;
}

bool CZorvan3plusClientThread::SendOldest()
{
    PopOldestIfTaken();
    auto record = m_shared.stationQueue.Peek();
    if (!record || m_oldestEndsAt || !m_hasSpoken || m_hasOtherKey)
        return false;

    // The station numbers partitions from 1.
    auto& partition = record->CONT.atr.uniqnum.address.p;
    partition = std::max<quint16>(partition, 1);
    if (!WriteFrame(LinkPayload::AlarmMessage, ToJsonText(*record, AlarmJsonForm::Full)))
        return false;
    m_oldestEndsAt = Connection().GetSockInfo(Connection().Uid())->bytesSent;
    PopOldestIfTaken();
    return true;
}

bool CZorvan3plusClientThread::WriteFrame(LinkPayload kind, const QByteArray& payload)
{
    const QByteArray frame = EncodeLinkJson(payload, {LinkDirection::ToStation, kind}, m_linkKey);
    return !frame.isEmpty() && Connection().Write(frame);
}
