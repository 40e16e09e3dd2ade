#include "station/objects/record/security_schedule.h"

#include "platform/time/clock.h"
#include "station/core/text/text_helpers.h"

#include <algorithm>

namespace {

// The place of each digit group in the packed number.
constexpr qint64 kOnPlace = 100'000'000'000;
constexpr qint64 kGracePlace = 100'000'000;
constexpr qint64 kStartPlace = 10'000;

quint16 MinuteOfDay(int hour, int minute)
{
    return quint16(std::clamp(hour, 0, 23) * 60 + std::clamp(minute, 0, 59));
}

int ToHhMm(int minuteOfDay)
{
    return minuteOfDay / 60 * 100 + minuteOfDay % 60;
}

DayType DayTypeOf(QDate date, const HolidaySet& holidays)
{
    return holidays.contains({quint8(date.month()), quint8(date.day())}) ? DayType::Holiday : DayType(date.dayOfWeek());
}

} // namespace

void s_SecurityScheduleDay::Set(bool isOn, int startHour, int startMinute, int endHour, int endMinute, int graceMinutes)
{
    on = isOn;
    start = MinuteOfDay(startHour, startMinute);
    end = MinuteOfDay(endHour, endMinute);
    SetGrace(graceMinutes);
}

void s_SecurityScheduleDay::SetGrace(int minutes)
{
    grace = quint16(std::clamp(minutes, kMinGrace, kMaxGrace));
}

s_SecurityScheduleDay s_SecurityScheduleDay::FromPackedText(const QString& text)
{
    const qint64 packed = std::max<qint64>(TextToInt64(text), 0);
    const int from = int(packed / kStartPlace % 10'000);
    const int to = int(packed % 10'000);
    s_SecurityScheduleDay day;
    day.Set(packed / kOnPlace % 10 != 0, from / 100, from % 100, to / 100, to % 100, int(packed / kGracePlace % 1000));
    return day;
}

QString s_SecurityScheduleDay::ToPackedText() const
{
    return QString::number((on ? kOnPlace : 0) + grace * kGracePlace + ToHhMm(start) * kStartPlace + ToHhMm(end));
}

SchedulePhase s_SecurityScheduleDay::Classify(int minute, bool noGrace) const
{
    if (!on)
        return SchedulePhase::Outside;
    if (IsWholeDay())
        return SchedulePhase::Inside;

    const bool overnight = start > end;
    if (overnight ? minute > end && minute < start : minute < start || minute > end)
        return SchedulePhase::Outside;
    if (noGrace || grace == 0)
        return SchedulePhase::Inside;

    // The grace of an overnight window includes its last minute, and one more when it runs past midnight.
    const int graceEnd = start + grace;
    const bool inGrace = !overnight        ? minute < graceEnd
                         : minute >= start ? minute <= graceEnd
                                           : graceEnd > kLastMinuteOfDay && minute <= graceEnd - kLastMinuteOfDay;
    return inGrace ? SchedulePhase::Grace : SchedulePhase::Inside;
}

bool s_WeekTimeTable::IsInWindow(int minute, DayType type, bool noGrace) const
{
    return Day(type).Classify(minute, noGrace) == SchedulePhase::Inside;
}

bool s_WeekTimeTable::IsInWindow(const QDateTime& localTime, const HolidaySet& holidays) const
{
    const QTime time = localTime.time();
    return IsInWindow(MinuteOfDay(time.hour(), time.minute()), DayTypeOf(localTime.date(), holidays));
}

bool s_WeekTimeTable::CanUseReglament(int minute, DayType type, bool armed) const
{
    return !armed || !IsInWindow(minute, type);
}

int GetMinuteOfDayNow()
{
    const QTime now = platform::LocalNow().time();
    return MinuteOfDay(now.hour(), now.minute());
}

DayType GetDayTypeToday(const HolidaySet& holidays)
{
    return DayTypeOf(platform::LocalNow().date(), holidays);
}

QString DayTypeName(DayType type)
{
    constexpr std::array<const char*, kDayTypeCount> kNames = {"пн.", "вт.", "ср.", "чт.",
                                                               "пт.", "сб.", "вс.", "праздн."};
    return kNames.at(static_cast<int>(type) - 1);
}
