#include "station/events/journal/journal_element.h"

#include "common/text/format_text.h"
#include "station/core/records/net_mess.h"
#include "station/events/decoder/message_texts.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference/reference_items.h"

namespace {

constexpr int kMinutesPerHour = 60;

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

void CJournalElement::SetLevel(const QString& text)
{
    if (text.size() == 2) {
        levelLetter = text[0];
        levelDigit = text[1];
    }
}

QString CJournalElement::LevelText() const
{
    return levelLetter == '?' ? QString() : QString(levelLetter) + levelDigit;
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

QDateTime CJournalElement::EarlierDeviceTime() const
{
    constexpr qint64 kLateSeconds = 600;
    const QDateTime happened = TimeKeyToVariantTime(deviceTimeUtc);
    const bool isLate = kind == kMessKindDevice && (deviceTimeWasOld || happened.secsTo(time) >= kLateSeconds);
    return isLate ? happened.toLocalTime() : QDateTime();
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
    element.SetLevel(RouteCodeText(message.link));
    element.realNumber = message.realNumber;
    element.region = message.region;
    element.regionGroup = message.regionGroup;
    element.deviceTimeUtc = VariantTimeToTimeKey(message.stamp.utc);
    element.deviceTimeWasNull = message.stamp.noTime;
    element.deviceTimeWasOld = message.stamp.tooOld;
    return element;
}
