#include "station/events/processing/message_repeats.h"

#include "station/core/records/event_code_dict.h"
#include "station/core/settings/program_settings.h"
#include "station/events/actions/table_actions.h"
#include "station/events/processing/link_losses.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"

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
                       link.routePosition,
            .isRadio = true};
}

s_object_address ReportedObject(s_ObjAddr address)
{
    return {.n = address.NOMER, .p = address.RAZDEL};
}

ReportedState StateOf(const DecodedMessage& message, const ReferenceData& data)
{
    AlarmAttributes event{
        .uniqnum = {ReportedObject(message.address)}, .kyrMesCod = message.code, .dataWord = message.data};
    if (message.code == kMessContactId) {
        const s_CidCode signal = s_CidCode::FromValue(message.contactId);
        event.CID_ = {signal.restoral, signal.code, quint8(message.data >> 8), quint8(message.data)};
    }
    ReportedState state = ReportedStateOf(event);
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(message.address);
    if (!object)
        return state;
    const CJournalElement row{.code = message.code, .dataWord = message.DataValue(), .contactId = message.contactId};
    if (const auto arms = TableArms(data, *object, row))
        state.kind = *arms ? ReportedState::Arming : ReportedState::Disarming;
    state.isBurglary = IsBurglary(*object, message, state.isBurglary);
    state.isDisarmed = !object->m_bIsArmed;
    if (message.code == kMessCode4p2)
        state.says = !Ends4p2Alarms(*object, message.data);
    return state;
}

} // namespace

std::vector<s_MessForProcessing> MessageRepeats::Check(s_MessForProcessing& message, const s_ProgramSettings& settings,
                                                       const ReferenceData& data)
{
    const DecodedMessage& decoded = *message.m_pDevState;
    const ReportedState state = StateOf(decoded, data);
    message.Set(kMessFlagRepeat, false);
    if (decoded.IsPosition() || decoded.stamp.noTime)
        return m_filter.TakeLastWordsBefore(state);

    const std::chrono::seconds window(decoded.code == kMessCode4p2 ? settings.Get4p2Timeout()
                                                                   : settings.GetKyrTimeout());
    const decltype(m_filter)::Report report{decoded.KeyForRepeats(), TimeOf(decoded.stamp), OriginOf(message), state};
    auto result = m_filter.Check(report, window, message);
    if (result.verdict == RepeatVerdict::TimeWentBack)
        result = m_filter.BeginSeries(report, window);
    // The wait for a lost link's return takes in the copies of the loss.
    message.Set(kMessFlagRepeat, result.verdict == RepeatVerdict::Repeated && !IsLinkLoss(decoded));
    return std::move(result.lastWords);
}

std::vector<s_MessForProcessing> MessageRepeats::TakeLastWordsOf(s_ObjAddr object)
{
    return m_filter.TakeLastWordsOf(ReportedObject(object));
}

void MessageRepeats::Renumber(s_ObjAddr from, s_ObjAddr to)
{
    m_filter.Renumber(ReportedObject(from), ReportedObject(to),
                      [to](s_MessForProcessing& message) { message.m_Addr = to; });
}
