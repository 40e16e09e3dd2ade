#include "station/events/journal/journal_element.h"

#include "common/text/format_text.h"
#include "station/core/records/net_mess.h"
#include "station/database/row.h"
#include "station/events/decoder/message_texts.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference/reference_items.h"
#include "station/objects/storage/object_rows.h"

#include <span>

namespace {

constexpr int kMinutesPerHour = 60;

/// Those of an acknowledgement come first.
constexpr std::string_view kColumns[] = {"MESSAGE_ID",
                                         "MESS_LOG_EDITING_UTC",
                                         "QUIT_DATE",
                                         "NOMER",
                                         "RAZDEL",
                                         "QUIT_REASON",
                                         "OPERID",
                                         "DMESSAGE",
                                         "DMESSAGE_UTC",
                                         "M_TIME_DEV_UTC",
                                         "M_TIME_DEV_WAS_NULL",
                                         "M_TIME_DEV_WAS_OLD",
                                         "CREATED_BY_IP_RECEIVER",
                                         "MESS_TYPE",
                                         "COLOR",
                                         "NUA_TYPE",
                                         "NEW_COD_X77_MESS",
                                         "DATAWORD",
                                         "CANAL_NUMBER",
                                         "CANALNUMBER_PER",
                                         "GSM_SIG_LVL",
                                         "POWER_LEVEL",
                                         "MESS_COMMENT",
                                         "USERID",
                                         "F_18_ZORVANEDNOW",
                                         "TAGPOINTID32",
                                         "BISLEVEL_FORRD",
                                         "BYLEVEL__FORRD",
                                         "GBR_NUM_ZN",
                                         "GR_ID__REAL_NOMER",
                                         "GR_ID__REGION____",
                                         "GR_ID__REGGROUPID"};

/// The position of a column, found by the compiler: a full journal has half a million rows to read.
consteval int operator""_column(const char* name, std::size_t length)
{
    int position = 0;
    while (kColumns[position] != std::string_view(name, length))
        ++position;
    return position;
}

QString ListOf(std::span<const std::string_view> columns)
{
    QStringList names;
    for (const std::string_view name : columns)
        names << QString::fromLatin1(name.data(), static_cast<int>(name.size()));
    return names.join(',');
}

QString DateTextOf(QDate date, bool fourDigitYear)
{
    const char* pattern = fourDigitYear ? "%2d.%02d.%04d" : "%2d.%02d.%02d";
    if (!date.isValid())
        return FormatText(pattern, -1, -1, -1);
    return FormatText(pattern, date.day(), date.month(), fourDigitYear ? date.year() : date.year() % 100);
}

QString TimeTextOf(QTime time)
{
    return FormatText("%02d:%02d:%02d", time.hour(), time.minute(), time.second());
}

/// The older maintenance events tell their length by their code.
int MinutesOfCode(quint16 code)
{
    switch (code) {
    case kOperMaintenance1Hour:
        return kMinutesPerHour;
    case kOperMaintenance3Hours:
        return 3 * kMinutesPerHour;
    case kOperMaintenance5Hours:
        return 5 * kMinutesPerHour;
    default:
        return 0;
    }
}

void SetLevel(CJournalElement& element, const QString& level)
{
    if (level.size() == 2) {
        element.levelLetter = level[0];
        element.levelDigit = level[1];
    }
}

} // namespace

void CJournalElement::Apply(const Acknowledgement& acknowledgement)
{
    quitTime = acknowledgement.time;
    quitReason = acknowledgement.reason;
    operatorNumber = acknowledgement.operatorNumber;
}

void CJournalElement::ConvertOldQuitFlags()
{
    if (oldIsQuited == kNoOldFlag && oldAutoQuited == kNoOldFlag)
        return;
    if (oldAutoQuited == 1)
        quitReason = kQuitAutomatic;
    else if (oldIsQuited == 1)
        quitReason = IsQuitTimeEmpty() ? kQuitNotSet : kQuitByOperator;
    else
        quitReason = IsQuitTimeEmpty() ? kQuitAwaited : kQuitNotSet;
    oldIsQuited = oldAutoQuited = kNoOldFlag;
}

QDateTime CJournalElement::LocalMessageDateTimeToUtc() const
{
    return LocalOleDateTimeToUtc(time);
}

std::optional<quint32> CJournalElement::DayStripeColour() const
{
    constexpr quint32 kPaleGreen = 0xF0FFE1;
    if (QDate(1970, 1, 1).daysTo(time.date()) % 2 == 0)
        return std::nullopt;
    return kPaleGreen;
}

QString CJournalElement::DateText(bool fourDigitYear) const
{
    return DateTextOf(time.date(), fourDigitYear);
}

QString CJournalElement::TimeText() const
{
    return TimeTextOf(time.time());
}

QString CJournalElement::DateTextFromUtcKey(bool fourDigitYear) const
{
    return DateTextOf(TimeKeyToLocalVariantTime(deviceTimeUtc).date(), fourDigitYear);
}

QString CJournalElement::TimeTextFromUtcKey() const
{
    return TimeTextOf(TimeKeyToLocalVariantTime(deviceTimeUtc).time());
}

std::pair<QString, QString> CJournalElement::DateTimeTexts() const
{
    if (kind == kMessKindDevice && deviceTimeWasOld)
        return {DateTextFromUtcKey(false), TimeTextFromUtcKey()};
    return {DateText(false), TimeText()};
}

QString CJournalElement::FileStampText() const
{
    return time.toString("yyyy_MM_dd_hh_mm_ss");
}

QString CJournalElement::DurationText() const
{
    const int minutes = dataWord != 0 ? dataWord : MinutesOfCode(code);
    QString text;
    if (minutes >= kMinutesPerHour)
        text += FormatText("%d час. ", minutes / kMinutesPerHour);
    if (minutes % kMinutesPerHour != 0)
        text += FormatText("%d мин. ", minutes % kMinutesPerHour);
    return text.isEmpty() ? text : '(' + text + ')';
}

QString CJournalElement::QuitTimeText() const
{
    const QString text = TimeTextOf(IsQuitTimeEmpty() ? QTime(0, 0) : quitTime.time());
    switch (quitReason) {
    case kQuitByOperator:
        return text;
    case kQuitAutomatic:
        return text + " (авто)";
    case kQuitForced:
        return text + " (прин)";
    default:
        return text + " (----)";
    }
}

QString CJournalElement::ChannelText(bool questionMarks) const
{
    bool isDigit = false;
    const int level = QString(levelDigit).toInt(&isDigit, 16);
    const QChar letter = levelLetter.toUpper();
    const bool isLetter = QStringLiteral("GWПР").contains(letter);
    if ((isDigit && level == 0) || (!isLetter && !questionMarks))
        return {};
    return (isLetter ? letter : '?') + (isDigit ? QString::number(level) : QString(questionMarks ? "?" : ""));
}

QString CJournalElement::RegionText() const
{
    return NumberShift{.REGIONNAME = region}.RegionText();
}

QString JournalColumnList()
{
    return ListOf(kColumns);
}

QString QuitColumnList()
{
    return ListOf(std::span(kColumns).first("OPERID"_column + 1));
}

CJournalElement ReadJournalElement(const Row& row)
{
    const auto byte = [&row](int column, int ifNull = 0) { return static_cast<quint8>(row.Int64(column, ifNull)); };
    const auto word = [&row](int column) { return static_cast<quint16>(row.Int64(column)); };

    CJournalElement element;
    const Acknowledgement acknowledgement = ReadQuitFieldsFromRecordset(row);
    element.id = acknowledgement.id;
    element.address = acknowledgement.address;
    element.Apply(acknowledgement);

    element.time = row.DateTime("DMESSAGE"_column);
    element.timeUtc = row.IsNull("DMESSAGE_UTC"_column) ? SystemTimeToTimeKey(element.LocalMessageDateTimeToUtc())
                                                        : row.Int64("DMESSAGE_UTC"_column);
    element.deviceTimeUtc = row.Int64("M_TIME_DEV_UTC"_column, element.timeUtc);
    element.deviceTimeWasNull = row.Bool("M_TIME_DEV_WAS_NULL"_column);
    element.deviceTimeWasOld = row.Bool("M_TIME_DEV_WAS_OLD"_column);

    element.code = word("MESS_TYPE"_column);
    element.kind = static_cast<char>(byte("NUA_TYPE"_column));
    element.colorIndex = byte("COLOR"_column);
    element.comment = row.Text("MESS_COMMENT"_column);
    element.user = byte("USERID"_column);
    element.dataWord = word("DATAWORD"_column);
    element.contactId = row.Mask("TAGPOINTID32"_column);
    if (row.Bool("BISLEVEL_FORRD"_column))
        element.busSubAddress = byte("BYLEVEL__FORRD"_column);
    element.teamNumber = word("GBR_NUM_ZN"_column);
    element.wasArmed = row.Bool("F_18_ZORVANEDNOW"_column);

    element.channelPri = byte("CANAL_NUMBER"_column, kNoPrimaryChannel);
    element.channelPer = byte("CANALNUMBER_PER"_column, kNoTransmitChannel);
    element.gsmLevel = byte("GSM_SIG_LVL"_column);
    SetLevel(element, row.Text("POWER_LEVEL"_column));
    element.realNumber = word("GR_ID__REAL_NOMER"_column);
    element.region = row.Mask("GR_ID__REGION____"_column);
    element.regionGroup = row.Mask("GR_ID__REGGROUPID"_column);
    element.newCoding = row.Bool("NEW_COD_X77_MESS"_column);
    element.fromReceiver = row.Bool("CREATED_BY_IP_RECEIVER"_column);
    return element;
}

Acknowledgement ReadQuitFieldsFromRecordset(const Row& row)
{
    return {.id = row.Int64("MESSAGE_ID"_column),
            .address = ValidAddressOfRow(row),
            .time = row.DateTime("QUIT_DATE"_column),
            .reason = static_cast<quint8>(row.Int64("QUIT_REASON"_column)),
            .operatorNumber = static_cast<quint8>(row.Int64("OPERID"_column))};
}

TimeKey AcknowledgementStampOf(const Row& row)
{
    return row.Int64("MESS_LOG_EDITING_UTC"_column);
}

CJournalElement MakeJournalElementFromMessage(const DecodedMessage& message)
{
    CJournalElement element;
    element.code = message.code;
    element.kind = message.code == kSysScheduleViolated ? kMessKindSystem : kMessKindDevice;
    element.address = message.address;
    element.user = message.hasUser ? message.user : 0;
    element.dataWord = message.DataValue();
    element.contactId = message.contactId;
    element.busSubAddress = message.busSubAddress;
    element.newCoding = message.routed;
    element.channelPri = message.link.channelPri;
    element.channelPer = message.link.channelPer;
    element.gsmLevel = message.link.gsmLevel;
    SetLevel(element, RouteCodeText(message.link));
    element.realNumber = static_cast<quint16>(message.realNumber);
    element.region = message.region;
    element.regionGroup = message.regionGroup;
    element.deviceTimeUtc = VariantTimeToTimeKey(message.stamp.utc);
    element.deviceTimeWasNull = message.stamp.noTime;
    element.deviceTimeWasOld = message.stamp.tooOld;
    return element;
}
