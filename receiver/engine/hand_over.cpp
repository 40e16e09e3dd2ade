#include "receiver/engine/hand_over.h"

#include "common/device_codes.h"
#include "common/text/json_fields.h"
#include "common/threads/tick_timer.h"
#include "platform/time/clock.h"
#include "receiver/codetables/cid_line.h"
#include "receiver/devices/packets/packet29.h"
#include "receiver/links/kyr2000_frame.h"
#include "receiver/settings/settings.h"
#include "receiver/transport/message_list.h"
#include "receiver/transport/shared_state.h"

namespace {

// The window's thread does this work, and must get back to the operator.
constexpr auto kForwardBudget = 2000ms;
constexpr auto kConvertBudget = 1000ms;

/// Parameter reports whose low byte is 0x40..0x7F go to the relays only.
bool IsKeptFromStation(const AlarmAttributes& event)
{
    return event.kyrMesCod == kMessParameter && event.dataBits == 16 && (event.dataWord & 0xC0) == 0x40;
}

bool IsSignOfLife(const s_decoded_six_bytes& record)
{
    return DeviceCodeOf(record.CONT.atr.kyrMesCod).Has(kPeriodic);
}

void LogLoss(const char* what, std::size_t count)
{
    if (count > 0)
        qDebug("overflow: %s: %zu", what, count);
}

} // namespace

HandOver::HandOver(s_shared_state& shared, const s_settings& settings, s_loader_items_store& table,
                   s_LockedQueue<QByteArray>& cidLines, s_LockedQueue<QByteArray>& kyr2000Frames)
    : m_shared(shared), m_settings(settings), m_table(table), m_cidLines(cidLines), m_kyr2000Frames(kyr2000Frames)
{
}

bool HandOver::Run(const s_consumers_up& consumers)
{
    const std::size_t rowsBefore = m_table.Shown().Size();
    m_table.SetMaxCount(m_settings.common.in_tcp_udp_messages_max_count);

    const std::size_t taken = ForwardMessagesToLinks(consumers);
    const std::size_t handedOn = consumers.Any() ? ConvertMessagesForRelays() : 0;
    const std::size_t dropped = consumers.Any() ? 0 : TrimPending();
    LogLosses(dropped);
    return taken + handedOn + dropped > 0 || m_table.Shown().Size() != rowsBefore;
}

bool HandOver::HasWork(const s_consumers_up& consumers) const
{
    return !m_shared.incoming.IsEmpty() || (consumers.Any() && !m_pending.empty());
}

std::size_t HandOver::ForwardMessagesToLinks(const s_consumers_up& consumers)
{
    // While somebody takes messages none may be dropped here. What has no room stays on the incoming list, and when
    // that fills up the devices get no answer and send again.
    std::size_t count = m_shared.incoming.Size();
    if (consumers.Any())
        count = std::min(count, MaxCount() - std::min(MaxCount(), m_pending.size()));

    const s_TickTimer budget(kForwardBudget);
    std::size_t taken = 0;
    for (; taken < count && !budget.IsExpired(); ++taken)
        Admit(m_shared.incoming.TakeOldest().value(), consumers.station);
    return taken;
}

void HandOver::Admit(s_received_message_item message, bool stationIsUp)
{
    PassOn(m_TimeMessageFilter.CheckRepeat(message, std::chrono::seconds(m_settings.common.m_tmf_x_interval_sec)));
    // The other receiver gets repeats too: it has a filter of its own.
    if (m_settings.common.RetrToIpReceiver_ison)
        m_shared.relayBuffer.Push(
            MakePackToSend({message.m_record}, message.m_instList, m_shared.instanceId, m_settings.keys.relay),
            IsSignOfLife(message.m_record));

    m_pending.push_back(
        {message.m_messageNumber, message.m_record, message.m_ruleGuid, message.HasFlag(e_flag_repeat)});
    if (!Register(message.m_record, stationIsUp))
        message.m_flags |= e_flag_not_registered;
    m_table.AddMessage(std::move(message));
}

/// The table and the other receiver have had them already.
void HandOver::PassOn(const std::vector<s_received_message_item>& lastWords)
{
    for (const s_received_message_item& message : lastWords) {
        const auto place = std::ranges::upper_bound(m_pending, message.m_messageNumber, {}, &PendingMessage::number);
        m_pending.insert(place, {message.m_messageNumber, message.m_record, message.m_ruleGuid});
    }
}

bool HandOver::Register(const s_decoded_six_bytes& record, bool stationIsUp)
{
    const bool registered = m_objectsRegistry.UpdateEntry(record);
    return stationIsUp && m_stationObjects ? m_stationObjects->UpdateEntry(record) : registered;
}

std::size_t HandOver::ConvertMessagesForRelays()
{
    const s_TickTimer budget(kConvertBudget);
    std::size_t handedOn = 0;
    for (; !m_pending.empty() && !budget.IsExpired(); ++handedOn) {
        if (!m_pending.front().isRepeat)
            Distribute(m_pending.front());
        m_pending.pop_front();
    }
    return handedOn;
}

/// Feeds every queue, also that of a consumer which is down at the moment.
void HandOver::Distribute(const PendingMessage& message)
{
    const s_decoded_six_bytes& record = message.record;
    if (!IsKeptFromStation(record.CONT.atr))
        m_shared.stationQueue.Push(record, WhenFull::Refuse);

    const s_CID_converter_new_stream& assembly = m_settings.cidAssembly;
    const bool wanted = record.CONT.atr.kyrMesCod != kMessLinkOnly || assembly.m_cid_options_resend_reg_modem;
    if (m_settings.cidLink.IsOn() && wanted)
        m_cidLines.PushAll(MessageToCidString(record, assembly, m_settings.security.ConverterOf(message.ruleGuid)));

    if (m_settings.kyr2000Link.IsOn())
        m_kyr2000Frames.Push(MessageToKyr2000Bytes(record));
}

/// Repeats, which nobody gets, go first, and then signs of life: those of a large station would push out every alarm
/// within minutes.
std::size_t HandOver::TrimPending()
{
    std::size_t excess = m_pending.size() - std::min(m_pending.size(), MaxCount());
    if (excess == 0)
        return 0;
    const auto dropOldest = [&](const auto& isDispensable) {
        std::erase_if(m_pending, [&](const PendingMessage& message) {
            const bool goes = excess > 0 && isDispensable(message);
            excess -= goes;
            return goes;
        });
    };
    dropOldest([](const PendingMessage& message) { return message.isRepeat; });
    dropOldest([](const PendingMessage& message) { return IsSignOfLife(message.record); });
    m_pending.erase(m_pending.begin(), m_pending.begin() + static_cast<std::ptrdiff_t>(excess));
    return excess;
}

void HandOver::LogLosses(std::size_t droppedFromPending)
{
    LogLoss("messages refused by the incoming list", m_shared.incoming.TakeDroppedCount());
    LogLoss("messages dropped while neither the station nor a relay is connected", droppedFromPending);
    LogLoss("messages refused by the station queue", m_shared.stationQueue.TakeDroppedCount());
    LogLoss("Contact ID lines dropped", m_cidLines.TakeDroppedCount());
    LogLoss("KYR2000 frames dropped", m_kyr2000Frames.TakeDroppedCount());
    LogLoss("packets for the other receiver dropped", m_shared.relayBuffer.TakeDroppedCount());
    LogLoss("bytes for the programming tool dropped", m_shared.deviceRawData.TakeDroppedCount());

    std::size_t commands = 0;
    for (int server = 1; server <= kTcpServerCount; ++server)
        commands += m_shared.TcpServerQueue(server).TakeDroppedCount();
    LogLoss("packets for devices dropped", commands);
}

std::size_t HandOver::MaxCount() const
{
    return std::max(m_settings.common.in_tcp_udp_messages_max_count, kMinMessageCount);
}

bool HandOver::IsPending(quint64 messageNumber) const
{
    return std::ranges::binary_search(m_pending, messageNumber, {}, &PendingMessage::number);
}

void HandOver::TakeStationTables()
{
    if (const QVariant headers = ParseJsonVariant(m_shared.headersTableBytes.Exchange({})); headers.isValid()) {
        m_headersTable = s_headers_table::FromVariant(headers);
        if (m_stationObjects)
            m_stationObjects->CheckAgainstHeaders(m_headersTable);
    }
    if (const QVariant objects = ParseJsonVariant(m_shared.objectsTableBytes.Exchange({})); objects.isValid()) {
        m_stationObjects.emplace().ReadObjectsTable(objects);
        m_headersTable = m_stationObjects->Snapshot();
    }
}
