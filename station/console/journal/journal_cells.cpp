#include "station/console/journal/journal_cells.h"

#include "station/core/records/net_mess.h"
#include "station/events/decoder/message_texts.h"
#include "station/events/texts/event_texts.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"
#include "station/widgets/colors.h"

namespace {

constexpr QRgb kFilteredTimeColor = 0xFADC7B;
constexpr QRgb kAlarmTimeColor = 0xFF0080;
constexpr QRgb kLateMessageColor = 0xFFDC88;
constexpr QRgb kMarkedChannelColor = 0x80FF80;
constexpr QRgb kPaleGrey = 0xC8C8C8;

QColor ColorIf(bool condition, const QColor& color)
{
    return condition ? color : QColor();
}

bool IsKnownKind(const CJournalElement& row)
{
    return row.kind == kMessKindDevice || row.kind == kMessKindSystem || row.kind == kMessKindOperator;
}

/// A device's message, or an event that such a message has caused: it has a channel and a signal level.
bool CameOverChannel(const CJournalElement& row)
{
    const bool causedByMessage =
        row.code == kSysLinkRestored || row.code == kSysControlByProtection || row.code == kSysControlByTest;
    return row.kind == kMessKindDevice || (row.kind == kMessKindSystem && causedByMessage);
}

JournalCell DateCell(const CJournalElement& row)
{
    const auto stripe = row.DayStripeColour();
    return {row.DateTimeTexts().first, stripe ? ColorFromValue(*stripe) : QColor()};
}

JournalCell TimeCell(const CJournalElement& row, bool objectFilterOn)
{
    const QString text = row.DateTimeTexts().second;
    if (objectFilterOn)
        return {text, kFilteredTimeColor, Qt::black};
    return {.text = text, .foreground = ColorIf(row.QuitReasonIs1or3or4(), kAlarmTimeColor)};
}

JournalCell ObjectCell(const ReferenceData& data, const CJournalElement& row)
{
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(row.address);
    return {ObjAddrDisplayTextForMess(data.m_Objects, row.address, row.kind == kMessKindDevice, row.newCoding,
                                      ObjAddrStyle::Cell()),
            ColorIf(!object && CameOverChannel(row), kPaleGrey),
            ColorIf(object && object->DEVICE_TYPE == kDeviceType4p2, Qt::blue)};
}

JournalCell MessageCell(const ReferenceData& data, const s_ProgramSettings& settings, const CJournalElement& row)
{
    const EventText event = MakeEventTextForObject(data, settings, row);
    return {event.text, ColorIf(row.kind == kMessKindDevice && row.deviceTimeWasOld, kLateMessageColor),
            ColorFromValue(GetEventCodeColor(data, row.code, event.color))};
}

JournalCell LevelCell(const CJournalElement& row)
{
    const bool hasLevel = CameOverChannel(row);
    return {hasLevel ? row.ChannelText(true) : QString(), ColorIf(row.QuitReasonIs4(), Qt::red),
            ColorIf(hasLevel, Qt::blue)};
}

JournalCell QuitTimeCell(const ReferenceData& data, const CJournalElement& row)
{
    if (!row.QuitReasonIs1or3())
        return {};
    const QString time = row.QuitTimeText();
    if (row.quitReason == kQuitForced)
        return {.text = time, .foreground = Qt::red};

    // The loss of an important object stays in sight after it has been acknowledged.
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(row.address);
    const bool isLoss = row.code == kSysProtectionLost || row.code == kSysTestLost;
    if (isLoss && object && object->CHANCTRL_ON != kOrdinaryObject)
        return {time, Qt::red, Qt::white};
    return {time};
}

JournalCell ChannelCell(const CJournalElement& row, JournalColumn column)
{
    if (!CameOverChannel(row))
        return {};
    const s_ChannelTexts channels = m_a_MessChannelCodes(row.channelPri, row.channelPer);
    if (column == kJournalPrimaryChannel)
        return {channels.primary, ColorIf(channels.marked, kMarkedChannelColor)};
    return {channels.transmit, ColorIf(channels.transmit == "G2", kMarkedChannelColor)};
}

} // namespace

JournalCell MakeJournalCell(const ReferenceData& data, const s_ProgramSettings& settings, const CJournalElement& row,
                            JournalColumn column, bool objectFilterOn)
{
    if (!IsKnownKind(row) && column == kJournalMessage)
        return {"Ошибка. Обратитесь к разработчику", Qt::black, Qt::green};
    if (!IsKnownKind(row) && column != kJournalId)
        return {};

    const bool hasRegion = row.kind == kMessKindDevice && row.regionGroup != 0;
    const bool hasOperator = row.kind == kMessKindOperator || row.QuitReasonIs1or3();
    switch (column) {
    case kJournalDate:
        return DateCell(row);
    case kJournalTime:
        return TimeCell(row, objectFilterOn);
    case kJournalObject:
        return ObjectCell(data, row);
    case kJournalRegion:
        return {hasRegion ? row.RegionText() : QString()};
    case kJournalMessage:
        return MessageCell(data, settings, row);
    case kJournalOperator:
        return {hasOperator ? QString::number(row.operatorNumber) : QString()};
    case kJournalLevel:
        return LevelCell(row);
    case kJournalQuitTime:
        return QuitTimeCell(data, row);
    case kJournalPrimaryChannel:
    case kJournalTransmitChannel:
        return ChannelCell(row, column);
    case kJournalRealNumber:
        return {hasRegion ? QString::number(row.realNumber) : QString()};
    case kJournalRegionGroup:
        return {hasRegion ? QString::number(row.regionGroup) : QString()};
    case kJournalId:
        return {QString::number(row.id), ColorIf(row.wasArmed, Qt::green), kPaleGrey};
    }
    return {};
}

JournalCell MakeBottomCell(const ReferenceData& data, const s_ProgramSettings& settings, const CJournalElement& row,
                           JournalColumn column)
{
    const JournalCell cell = MakeJournalCell(data, settings, row, column, false);
    switch (column) {
    case kJournalDate:
    case kJournalTime:
        return {cell.text};
    case kJournalObject:
        return {cell.text, cell.background};
    case kJournalMessage:
        return cell;
    default:
        return {};
    }
}
