#include "common/text/format_text.h"
#include "station/events/actions/arming_actions.h"
#include "station/events/actions/table_actions.h"
#include "station/events/reports/report_bodies.h"
#include "station/events/reports/report_reader.h"
#include "station/events/reports/report_writer.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"

namespace {

using Elements = std::vector<CJournalElement>;

constexpr auto kFromBeginText = "под охраной от начала периода";
constexpr auto kToEndText = "под охраной до конца периода";

/// One stretch of time under protection.
struct s_ArmedTimeRow {
    qint64 seconds = 0;
    QString begin = {};
    QString end = {};

    /// The hours by themselves would be a date for a Russian spreadsheet: 11.05 is the 11th of May.
    TableRow Cells() const
    {
        return {{begin},
                {end},
                {FormatText("%dч %02dм %02dс (%.2f часов)", seconds / 3600, seconds / 60 % 60, seconds % 60,
                            static_cast<double>(seconds) / 3600)}};
    }
};

struct ObjectHistory {
    Elements inPeriod;                     ///< Oldest first.
    std::optional<CJournalElement> before; ///< The last row before the period.
};

/// What is older than `covered` says nothing of the time after it: a save has taken the rows between.
ObjectHistory Collect(ReportReader& reader, s_ObjAddr address, const s_RepPeriod& period, const QDateTime& covered)
{
    ObjectHistory history;
    const auto take = [&](CJournalElement element) {
        // The last row of a number that is given up may show an armed object, and no disarming will ever follow.
        if (element.code == kOperObjectDeleted || element.code == kOperObjectRenumbered)
            element.wasArmed = false;
        if (period.Admits(element.time))
            history.inPeriod.push_back(element);
        else if (element.time >= covered && element.time < period.m_dtBegin &&
                 (!history.before || element.time > history.before->time))
            history.before = element;
    };
    reader.ForEachElement([address](s_ObjAddr other) { return other == address; }, false, take);
    // Joined archives are not in the order of their ids.
    std::ranges::sort(history.inPeriod, {}, [](const auto& row) { return std::pair(row.time, row.id); });
    return history;
}

/// The journal shows whole seconds, and the spans must add up by hand.
qint64 SecondsBetween(const QDateTime& from, const QDateTime& to)
{
    return to.toSecsSinceEpoch() - from.toSecsSinceEpoch();
}

QString TimeText(const QDateTime& time)
{
    return time.toString("dd.MM.yyyy H:mm:ss");
}

QString BoundaryText(const CJournalElement& element)
{
    return FormatText("%s ID=%u, %s", element.wasArmed ? "охрн" : "снят", element.id, TimeText(element.time)) +
           LatenessText(element);
}

/// A row shows the state after its message. Before an arming or a disarming it was the opposite.
bool WasArmedBefore(const CJournalElement& row, const ReferenceData& data)
{
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(row.address);
    switch (row.code) {
    case kMessArmed:
        return object && IsResetUser(object->DEVICE_TYPE, row.user) && row.wasArmed;
    case kOperArmed:
        return false;
    case kMessDisarmed:
    case kOperDisarmed:
        return true;
    default:
        // What the table says now may not be what the message did then.
        return object && TableArms(data, *object, row) == row.wasArmed ? !row.wasArmed : row.wasArmed;
    }
}

std::vector<s_ArmedTimeRow> ArmedSpans(const ObjectHistory& history, const s_RepPeriod& period,
                                       const ReferenceData& data)
{
    std::vector<s_ArmedTimeRow> spans;
    bool armed = history.before ? history.before->wasArmed : WasArmedBefore(history.inPeriod.front(), data);
    QDateTime start = period.m_dtBegin;
    QString startText = kFromBeginText;
    const auto endSpan = [&](const QDateTime& end, const QString& endText) {
        if (armed && end > period.m_dtBegin && start < period.m_dtEnd)
            spans.push_back({SecondsBetween(start, end), startText, endText});
    };
    for (const CJournalElement& row : history.inPeriod) {
        // The report names the first and the last row of the period, whatever they change.
        const bool isOutermost = &row == &history.inPeriod.front() || &row == &history.inPeriod.back();
        if (row.wasArmed == armed && !isOutermost)
            continue;
        endSpan(row.time, BoundaryText(row));
        armed = row.wasArmed;
        start = row.time;
        startText = BoundaryText(row);
    }
    endSpan(period.m_dtEnd, kToEndText);
    return spans;
}

} // namespace

QString PeriodText(const QDateTime& begin, const QDateTime& end)
{
    return QString("от %1 по %2").arg(TimeText(begin), TimeText(end));
}

Status FlexReport_WriteArmedTime(s_FlexReportWriter& writer, const ReportSettings& settings, ReportReader& reader)
{
    const s_ObjAddr address = settings.m_ObjNumbers.OnlyObject();
    if (address.IsNull())
        return Failure{"время охраны считается для одного объекта"};
    const Failure noRows{"в журнале нет сообщений объекта " + ObjAddrFormat(address, false)};
    const std::optional<JournalSpan> journal = reader.Sources().rows.Span();
    if (!journal)
        return noRows;

    // The rows of the time outside are gone, or yet to come.
    s_RepPeriod asked = settings.m_Period;
    if (asked.m_dtBegin > asked.m_dtEnd)
        asked.Swap();
    const s_RepPeriod period{true, std::max(asked.m_dtBegin, journal->begin), std::min(asked.m_dtEnd, journal->end)};
    if (period.m_dtBegin > period.m_dtEnd)
        return Failure{"журнал есть только " + PeriodText(journal->begin, journal->end)};
    const ObjectHistory history = Collect(reader, address, period, journal->begin);
    if (history.inPeriod.empty() && !history.before)
        return noRows;

    // Short lines, since the first column of a spreadsheet becomes as wide as the longest.
    QStringList summary{"за промежуток времени", PeriodText(asked.m_dtBegin, asked.m_dtEnd)};
    if (period.m_dtBegin != asked.m_dtBegin || period.m_dtEnd != asked.m_dtEnd)
        summary += {"ПЕРИОД СОКРАЩЁН, журнал есть только", PeriodText(period.m_dtBegin, period.m_dtEnd)};
    writer.WriteSummary(summary);

    writer.WriteRow({{"начало"}, {"конец"}, {"время охраны"}});
    s_ArmedTimeRow total{.begin = "ОБЩЕЕ время охраны"};
    for (const s_ArmedTimeRow& span : ArmedSpans(history, period, reader.Sources().data)) {
        total.seconds += span.seconds;
        writer.WriteRow(span.Cells());
    }
    writer.WriteRow(total.Cells());
    return {};
}
