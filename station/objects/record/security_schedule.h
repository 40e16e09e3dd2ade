#pragma once

#include <QDateTime>
#include <QString>

#include <array>
#include <compare>
#include <set>

constexpr int kLastMinuteOfDay = 1439;

/// The row of a schedule that applies to a day.
enum class DayType { Monday = 1, Tuesday, Wednesday, Thursday, Friday, Saturday, Sunday, Holiday };
constexpr int kDayTypeCount = 8;

/// A day that is a holiday every year.
struct Holiday {
    quint8 month = 0;
    quint8 day = 0;

    auto operator<=>(const Holiday&) const = default;
};
using HolidaySet = std::set<Holiday>;
constexpr std::size_t kMaxHolidays = 256;

enum class SchedulePhase { Outside = 0, Grace = 1, Inside = 2 };

/// The hours of one day during which an object must be armed. Times are minutes of the day.
struct s_SecurityScheduleDay {
    static constexpr int kMinGrace = 2;
    static constexpr int kMaxGrace = 180;

    bool on = false;
    quint16 start = 0;
    quint16 end = 0;   ///< Before `start` when the window crosses midnight.
    quint16 grace = 0; ///< How long after `start` the object may still be disarmed.

    /// Brings every value into its range.
    void Set(bool isOn, int startHour, int startMinute, int endHour, int endMinute, int graceMinutes);
    void SetGrace(int minutes);

    /// The column form: on, grace (3 digits), start hhmm and end hhmm as one decimal number.
    static s_SecurityScheduleDay FromPackedText(const QString& text);
    QString ToPackedText() const;

    bool IsWholeDay() const { return start == end || (start == 0 && end == kLastMinuteOfDay); }
    SchedulePhase Classify(int minute, bool noGrace = false) const;

    bool operator==(const s_SecurityScheduleDay&) const = default;
};

/// An object's schedule. Whether it is being violated is live state: `m_bTimeTableAlarm`.
struct s_WeekTimeTable {
    std::array<s_SecurityScheduleDay, kDayTypeCount> days; ///< Monday first, holidays last.

    s_SecurityScheduleDay& Day(DayType type) { return days.at(static_cast<int>(type) - 1); }
    const s_SecurityScheduleDay& Day(DayType type) const { return days.at(static_cast<int>(type) - 1); }
    void Clear() { *this = {}; }

    /// The object must be armed at that minute.
    bool IsInWindow(int minute, DayType type, bool noGrace = false) const;
    bool IsInWindow(const QDateTime& localTime, const HolidaySet& holidays) const;
    /// An armed object may be put under maintenance only outside its window.
    bool CanUseReglament(int minute, DayType type, bool armed) const;

    bool operator==(const s_WeekTimeTable&) const = default;
};

/// By the local clock.
int GetMinuteOfDayNow();
DayType GetDayTypeToday(const HolidaySet& holidays);
/// "пн." to "вс.", and "праздн.".
QString DayTypeName(DayType type);
