#include "station/events/actions/notices/notifications.h"

#include "common/text/format_text.h"
#include "station/core/text/text_helpers.h"
#include "station/database/station_state.h"
#include "station/events/decoder/message_texts.h"
#include "station/events/event_context.h"
#include "station/events/texts/event_texts.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"

namespace {

constexpr DeviceCode::Emergency kFireSetByOperator{"Внимание пожар", true};

bool Passes(const s_MessFilter& filter, quint8 filterKind, const DecodedMessage& message, bool needsQuit)
{
    if (!MessFilter_TestCidPart(filter, message.code, message.data >> 8))
        return false;
    const FilteredMessage tested{.messageClass = message.code,
                                 .kind = filterKind,
                                 .hasZones = message.IsZoneEventCode() && message.DataValue() != 0,
                                 .zoneBits = message.GetZoneMask(),
                                 .contactId = message.contactId,
                                 .needsQuit = needsQuit};
    return MessFilter_TestMessage(filter, tested) || MessFilter_Flag5AndCode275(filter, message.code);
}

QString TimeText(const QDateTime& time)
{
    return FormatText("%02u %s %02u:%02u", time.date().day(), MonthShortName(time.date().month()), time.time().hour(),
                      time.time().minute());
}

/// A late alarm must not pass for a fresh one; nor a fresh one for a late one, when the device's clock is wrong. A
/// modem sends only the beginning of a text, so the day stands there once.
QString DeviceTimeText(const CJournalElement& row)
{
    const QDateTime time = row.EarlierDeviceTime();
    if (!time.isValid())
        return {};
    return ", по прибору " + (time.date() == row.time.date() ? time.toString("HH:mm") : TimeText(time));
}

QString NotificationText(const EventContext& context, const QDateTime& time, const CObjectCondition& object,
                         const DecodedMessage& message)
{
    CJournalElement row = MakeJournalElementFromMessage(message);
    row.time = time;
    const QString event =
        MakeEventTextForObject(context.data, context.state.m_settings, row, EventTextForm::Compact).text;
    return FormatText("%s %s (%s%s)", GetDisplayTextForRec(message.address, object), event, TimeText(time),
                      DeviceTimeText(row));
}

/// The technician also learns how the message travelled.
QString LinkSuffix(const LinkBlock& link)
{
    const auto orPoint = [](const QString& text) { return text.isEmpty() ? QString(".") : text; };
    const s_ChannelTexts channels = m_a_MessChannelCodes(link.channelPri, link.channelPer);
    return FormatText(" у%s|пр%s|пе%s", orPoint(RouteCodeText(link)), orPoint(channels.primary),
                      orPoint(channels.transmit));
}

bool WantsNotifications(const CObjectCondition& object)
{
    return object.m_FeedBackProps.Has(kFbckNotificationsOn) &&
           (object.m_bTimeTableAlarm || !object.Has(ObjectOption::SmsOnlyIfScheduleBroken));
}

} // namespace

void CZorvanNView_SendObjectMessagesByATorSMTPServiceIfNeed(EventContext& context, quint8 filterKind,
                                                            const QDateTime& time, const CObjectCondition& object,
                                                            const DecodedMessage& message, bool needsQuit)
{
    NotificationSender* sender = context.outputs.notifications;
    if (!sender || !context.state.IsServer() || !WantsNotifications(object))
        return;

    const s_ProgramSettings& settings = context.state.m_settings;
    const s_ObjFeedbackProps& props = object.m_FeedBackProps;
    const QString text = NotificationText(context, time, object, message);

    if (props.Has(kFbckNotifyTechnician) && Passes(settings.m_technicsFilter, filterKind, message, needsQuit)) {
        sender->m_a_SendWays_SendNotification(
            {m_a_SendWays_GetGuidOfDefaultWay(context.data.m_a_SendWays, e_defaultness_ForTechnic),
             text + LinkSuffix(message.link), settings.m_technicsAddress, message.address});
    }
    for (int index = 0; index < kRecipientCount; ++index) {
        const AutoSendRecipient& recipient = props.recipients[index];
        if (props.Has(s_ObjFeedbackProps::RecipientFlag(index)) && recipient.UserMatches(message.user) &&
            Passes(recipient.filter, filterKind, message, needsQuit))
            sender->m_a_SendWays_SendNotification({recipient.wayGuid, text, recipient.address, message.address});
    }
}

std::optional<s_SendQueueItem> m_a_AlarmKindText_ForObject(const s_ProgramSettings& settings, quint16 code,
                                                           const CObjectCondition& object, s_ObjAddr address)
{
    const auto& service = settings.m_SMSforR5T;
    // One that was never set up has no number: the sender tells the operator so.
    const bool isSwitchedOff = !service.m_ON && !service.m_CELL.isEmpty();
    if (isSwitchedOff || !object.SMSR5T_ON)
        return std::nullopt;
    const auto [heading, isFire] = code == kOperFireSet ? kFireSetByOperator : DeviceCodeOf(code).emergency;
    if (!heading || !(isFire ? object.SMSR5T_F_ON : object.SMSR5T_A_ON))
        return std::nullopt;

    // By its lines the record of what was sent tells it from other texts.
    const QStringList lines = {object.NAME, object.ADDRESS, heading,
                               isFire ? object.SMSR5T_F_TEXT : object.SMSR5T_A_TEXT};
    return s_SendQueueItem{object.SMSR5T_SENDWAY, lines.join("\r\n"), service.m_CELL, address, true};
}
