#include "receiver/devices/device_intake.h"

#include "platform/time/clock.h"
#include "receiver/devices/device_sessions.h"
#include "receiver/devices/packets/packet24.h"
#include "receiver/devices/packets/packet28.h"

namespace {

constexpr auto kRefreshPeriod = 1s;

/// Whether a command written to the connection would reach the device that the message is about.
bool CameFromDeviceItself(const s_received_message_item& item)
{
    const auto& record = item.m_record;
    return !record.CHAN.srcRetr_ && !record.CHAN.srcOrpu_ && !record.noFeedBack && item.m_instList.isEmpty();
}

QString PortSubject(e_transport transport, int serverNumber, const char* whatItDid)
{
    return QString("%1 server [%2] %3")
        .arg(transport == e_transport::Tcp ? "tcp" : "udp")
        .arg(serverNumber)
        .arg(whatItDid);
}

/// A relayed record brings its own protocol byte, which may be anything.
bool IsFromDevice(const s_parsed_message& message)
{
    const quint8 protocol = message.m_record.HDR;
    return !message.m_skip_mark && (protocol == kProtocol24 || protocol == kProtocol26 || protocol == kProtocol28);
}

/// A command frame does not count: a stranger can send back the one that prompted him.
bool IsValid(const ParsedPacket& packet)
{
    return packet.answer28 || !packet.rawData.isEmpty() || packet.hasBeenHere ||
           !std::ranges::all_of(packet.messages, &s_parsed_message::m_skip_mark);
}

} // namespace

DeviceIntake::DeviceIntake(s_shared_state& shared, s_device_sessions& sessions, e_transport transport, int serverNumber)
    : m_shared(shared), m_sessions(sessions), m_transport(transport), m_serverNumber(serverNumber),
      m_refreshTimer(s_TickTimer::Expired(kRefreshPeriod)),
      m_junkBytes(PortSubject(transport, serverNumber, "gave up bytes that are no valid packet")),
      m_refusedGroups(
          PortSubject(transport, serverNumber, "refused messages of a group that its security rule does not admit")),
      m_refusedPackets(PortSubject(transport, serverNumber, "refused packets with an entry that it cannot read"))
{
}

bool DeviceIntake::RefreshSettings()
{
    if (!m_refreshTimer.RestartIfExpired())
        return false;
    ++m_refreshCount;
    m_junkBytes.LogIfDue();
    m_refusedGroups.LogIfDue();
    m_refusedPackets.LogIfDue();

    const auto published = FindServerPortSetting(m_shared.commonSettings.Get(), m_serverNumber, m_transport);
    const auto previous = std::exchange(m_setting, published.value_or(s_server_port_setting{}));
    m_rule = m_shared.securityRules.Get().RuleInForce(m_setting.security_guid);
    const s_cipher_keys keys = m_shared.keys.Get();
    m_context = {m_rule.adminpass, keys.device, keys.relay, m_shared.instanceId};
    return m_setting.ison != previous.ison || m_setting.port != previous.port;
}

s_decode_result DeviceIntake::DecodeDeviceBuffer(std::string_view buffer, bool ended, PacketFinder& finder,
                                                 const PacketOrigin& origin)
{
    // Another receiver never sends again, and after an outage it sends thousands at once: they wait in its connection.
    if (m_transport == e_transport::Tcp && buffer.starts_with(kProtocol29) && m_shared.IsIncomingHalfFull())
        return {};

    const PacketFinder::Finding finding = finder.Next(buffer, m_context.adminpass, ended);
    s_decode_result result;
    if (!finding.packet.empty())
        result = TakePacket(QByteArray(finding.packet.data(), int(finding.packet.size())), finding.waited, origin);
    result.end = finding.End();
    result.junk = finding.junk + (result.hadValidPacket ? 0 : finding.packet.size());
    // In the log junk is the sign of a wrong password.
    if (const std::size_t unknown = result.hadCommand ? finding.junk : result.junk; unknown > 0)
        m_junkBytes.Add(unknown, origin.host);
    return result;
}

s_decode_result DeviceIntake::TakePacket(const QByteArray& bytes, std::chrono::milliseconds waited,
                                         const PacketOrigin& origin)
{
    ParsedPacket packet = ParseIntactPacket(bytes, m_context, waited);
    if (!IsValid(packet))
        return {.hadCommand = !packet.messages.empty()};
    PassRawData(packet.rawData, origin.socketUid);

    std::erase_if(packet.messages, [](const auto& message) { return !IsFromDevice(message); });
    if (const auto refused = std::erase_if(packet.messages, [this](const auto& message) { return !Admits(message); }))
        m_refusedGroups.Add(refused, origin.host);
    // Only '(' packets have refused entries, and one of them refuses the whole packet.
    if (std::erase_if(packet.messages, [](const auto& message) { return message.m_not_message_mark; }) > 0) {
        packet.answer28->m_status = Answer28Status::Refused;
        m_refusedPackets.Add(1, origin.host);
    }

    Items items = MakeItems(packet, bytes, origin);
    for (const auto& item : items)
        UpdateSession(item);
    const bool accepted = !packet.answer28 || packet.answer28->m_status == Answer28Status::Accepted;
    const bool noRoom = accepted && !items.empty() && !m_shared.StoreReceived(std::move(items));
    return {.hadValidPacket = true,
            .hadMessages = !packet.messages.empty(),
            .answer = noRoom ? QByteArray() : MakeAnswer(packet)};
}

bool DeviceIntake::Admits(const s_parsed_message& message) const
{
    return m_rule.AdmitsGroup(message.m_record.CONT.atr.uniqnum.address.gr);
}

QByteArray DeviceIntake::MakeAnswer(const ParsedPacket& packet) const
{
    if (packet.answer28) {
        const bool refused = packet.answer28->m_status == Answer28Status::Refused;
        const bool due = refused ? m_transport == e_transport::Tcp : !packet.messages.empty();
        return due ? MakeAnswerPacket28(m_rule.adminpass, *packet.answer28, m_context.deviceKey) : QByteArray();
    }
    // The first entry stands for its packet, under the number that the device knows: before the rule rewrites it.
    QByteArray answer;
    for (const auto& message : packet.messages) {
        if (message.m_record.PackMesIndex == 0 && message.m_record.HDR != kProtocol28)
            answer = MakeAnswer2426(m_rule.adminpass, message.m_record);
    }
    return answer;
}

DeviceIntake::Items DeviceIntake::MakeItems(const ParsedPacket& packet, const QByteArray& bytes,
                                            const PacketOrigin& origin) const
{
    const QDateTime now = platform::UtcNow();
    Items items;
    for (const auto& message : packet.messages) {
        auto& item = items.emplace_back(s_received_message_item{
            .m_record = message.m_record,
            .m_raw16 = message.m_raw28,
            .m_raw8 = message.m_raw26,
            .m_instList = message.m_inst_list,
            .m_socketUid = origin.socketUid,
            .m_receivedUtc = now,
            .m_senderHost = origin.host,
            .m_senderPort = origin.port,
            .m_transport = m_transport,
            .m_serverNumber = m_serverNumber,
            .m_packet = message.m_record.PackMesIndex == 0 ? bytes : QByteArray(),
            .m_ruleGuid = m_rule.m_guid,
        });
        item.Correct_m_time_dev_was_old();
        item.m_record.CONT.time_dev_utc.SetIfEmpty(now);
        item.m_record.m_AdminPassw_fromIPReceiver = m_rule.adminpass;
        m_rule.ApplyPostReplace(item.m_record);
    }
    return items;
}

void DeviceIntake::UpdateSession(const s_received_message_item& item)
{
    if (m_transport != e_transport::Tcp || !CameFromDeviceItself(item))
        return;
    m_sessions.UpdateSessionFromMessage(item.m_record.CONT.atr.uniqnum,
                                        {.m_sock_uid = item.m_socketUid,
                                         .m_far_host = item.m_senderHost,
                                         .m_far_port = item.m_senderPort,
                                         .m_thread_ident_number = quint64(m_serverNumber),
                                         .protocol = m_transport,
                                         .m_HDR = item.m_record.HDR,
                                         .m_adminpass = m_rule.adminpass});
}

void DeviceIntake::PassRawData(const QByteArray& data, quint64 socketUid)
{
    if (data.isEmpty())
        return;
    const auto session = m_sessions.FindSessionBySockUid(socketUid);
    if (session && session->m_ident == m_shared.programmingTarget.Get())
        m_shared.deviceRawData.Push(data);
}
