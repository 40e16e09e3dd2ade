#include "station/events/processing/message_repeats.h"

#include "station/core/records/event_code_dict.h"
#include "station/core/settings/program_settings.h"
#include "station/events/processing/link_losses.h"
#include "station/objects/event_codes.h"

#include <QHash>

namespace {

/// All invalid times count as one moment, so a device with a broken clock repeats until its entry expires.
std::chrono::milliseconds TimeOf(const s_DevTimeStamp& stamp)
{
    return std::chrono::milliseconds(stamp.utc.isValid() ? stamp.utc.toMSecsSinceEpoch() : 0);
}

ReportOrigin OriginOf(const s_MessForProcessing& message)
{
    if (message.Has(kMessFlagHasAlarm))
        return ::OriginOf(message.m_Alarm);
    // The control panel's packets have neither a time nor a number.
    const LinkBlock& link = message.m_pDevState->link;
    return {.device = message.m_pDevState->imei,
            .channel = quint32{link.channelPri} << 24 | link.channelPer << 16 | (link.repeaterLevel != 0) << 8 |
                       link.routePosition};
}

std::optional<ReportedState> StateOf(const DecodedMessage& message)
{
    AlarmAttributes event{.uniqnum = {{.n = message.address.NOMER, .p = message.address.RAZDEL}},
                          .kyrMesCod = message.code,
                          .dataWord = message.data};
    if (message.code == kMessContactId) {
        const s_CidCode signal = s_CidCode::FromValue(message.contactId);
        event.CID_ = {signal.restoral, signal.code, quint8(message.data >> 8), quint8(message.data)};
    }
    return ReportedStateOf(event);
}

} // namespace

bool MessageRepeats::IsRepeat(const s_MessForProcessing& message, const s_ProgramSettings& settings)
{
    const DecodedMessage& decoded = *message.m_pDevState;
    if (decoded.IsPosition() || decoded.stamp.noTime)
        return false;

    const std::chrono::seconds window(decoded.code == kMessCode4p2 ? settings.Get4p2Timeout()
                                                                   : settings.GetKyrTimeout());
    const decltype(m_filter)::Report report{decoded.KeyForRepeats(), TimeOf(decoded.stamp), OriginOf(message),
                                            StateOf(decoded)};
    const RepeatVerdict verdict = m_filter.Check(report, window, message);
    if (verdict == RepeatVerdict::TimeWentBack)
        m_filter.BeginSeries(report, window);
    // The wait for a lost link's return takes in the copies of the loss.
    return verdict == RepeatVerdict::Repeated && !IsLinkLoss(decoded);
}

void MessageRepeats::Renumber(s_ObjAddr from, s_ObjAddr to)
{
    m_filter.ForEachWaiting([from, to](s_MessForProcessing& message) {
        if (message.m_Addr == from)
            message.m_Addr = to;
    });
}

std::size_t MessageRepeats::KeyHash::operator()(const RepeatKey& key) const
{
    const quint32 fields[] = {key.number, key.partition, key.code, key.dataWord, key.contactId, key.user};
    return qHashBits(fields, sizeof fields);
}
