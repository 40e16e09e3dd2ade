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

constexpr auto kFromBeginText = "   под охраной от начала периода,\r\n   ";
constexpr auto kToEndText = "под охраной до конца периода\r\n   ";

/// One stretch of time under protection.
struct s_ArmedTimeRow {
    qint64 seconds = 0;
    QString text;

    QString LineText() const
    {
        return FormatText("%sвремя охраны= %4dч %02dм %02dс  (%.2f часов)\r\n", text, seconds / 3600, seconds / 60 % 60,
                          seconds % 60, static_cast<double>(seconds) / 3600);
    }
};

struct ObjectHistory {
    Elements inPeriod;                     ///< Oldest first.
    std::optional<CJournalElement> before; ///< The last row before the period.
};

ObjectHistory Collect(ReportReader& reader, s_ObjAddr address, const s_RepPeriod& period)
{
    ObjectHistory history;
    bool leftPeriod = false;
    const auto take = [&](CJournalElement element) {
        // The last row of a number that is given up may show an armed object, and no disarming will ever follow.
        if (element.code == kOperObjectDeleted || element.code == kOperObjectRenumbered)
            element.wasArmed = false;
        if (element.time < period.m_dtBegin && (!history.before || element.time > history.before->time))
            history.before = element;
        if (!period.Admits(element.time))
            leftPeriod = !history.inPeriod.empty();
        else if (!leftPeriod)
            history.inPeriod.push_back(element);
    };
    reader.ForEachElement([address](s_ObjAddr other) { return other == address; }, take);
    std::ranges::sort(history.inPeriod, {}, &CJournalElement::id);
    return history;
}

/// The journal shows whole seconds, and the spans must add up by hand.
qint64 SecondsBetween(const QDateTime& from, const QDateTime& to)
{
    return to.toSecsSinceEpoch() - from.toSecsSinceEpoch();
}

QString BoundaryLine(const CJournalElement& element)
{
    return FormatText("   %s ID=%u, %s\r\n", element.wasArmed ? "охрн" : "снят", element.id,
                      element.time.toString("dd.MM.yyyy H:mm:ss"));
}

void AddIntervals(std::vector<s_ArmedTimeRow>& spans, const Elements& elements)
{
    const auto isArmed = [](const CJournalElement& element) { return element.wasArmed; };
    const auto last = std::prev(elements.end());
    for (auto start = std::find_if(elements.begin(), last, isArmed); start != last;) {
        const auto end = std::find_if_not(start, last, isArmed);
        spans.push_back({SecondsBetween(start->time, end->time),
                         "   ------\r\n" + BoundaryLine(*start) + BoundaryLine(*end) + "   "});
        start = std::find_if(end, last, isArmed);
    }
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
        return object && TableArmsOrDisarms(data, *object, row) ? !row.wasArmed : row.wasArmed;
    }
}

std::vector<s_ArmedTimeRow> ArmedSpans(const ObjectHistory& history, const s_RepPeriod& period,
                                       const ReferenceData& data)
{
    const bool armedAtBegin =
        history.before ? history.before->wasArmed : WasArmedBefore(history.inPeriod.front(), data);
    std::vector<s_ArmedTimeRow> spans;
    if (history.inPeriod.empty()) {
        if (armedAtBegin && period.m_dtEnd > period.m_dtBegin)
            spans.push_back({SecondsBetween(period.m_dtBegin, period.m_dtEnd), QString(kFromBeginText) + kToEndText});
        return spans;
    }

    const CJournalElement& first = history.inPeriod.front();
    const CJournalElement& last = history.inPeriod.back();
    if (armedAtBegin && first.time > period.m_dtBegin)
        spans.push_back({SecondsBetween(period.m_dtBegin, first.time), kFromBeginText});
    AddIntervals(spans, history.inPeriod);
    if (last.wasArmed && period.m_dtEnd > last.time)
        spans.push_back({SecondsBetween(last.time, period.m_dtEnd), QString("   ------\r\n   ") + kToEndText});
    return spans;
}

QString BoundText(const QDateTime& bound)
{
    return bound.isValid() ? bound.toString("yyyy.MM.dd HH:mm:ss") : "-1.-1.-1 -1:-1:-1";
}

} // namespace

Status FlexReport_WriteArmedTime(s_FlexReportWriter& writer, const ReportSettings& settings, ReportReader& reader)
{
    const s_ObjAddr address = settings.m_ObjNumbers.OnlyObject();
    if (address.IsNull())
        return Failure{"время охраны считается для одного объекта"};
    const s_RepPeriod& period = settings.m_Period;
    const ObjectHistory history = Collect(reader, address, period);
    if (history.inPeriod.empty() && !history.before)
        return Failure{"в журнале нет сообщений объекта " + ObjAddrFormat(address, false)};

    const std::vector<s_ArmedTimeRow> spans = ArmedSpans(history, period, reader.Sources().data);
    s_ArmedTimeRow total{0, "ОБЩЕЕ "};
    for (const s_ArmedTimeRow& span : spans)
        total.seconds += span.seconds;

    writer.WriteSummary(FormatText("за промежуток времени\r\n    от  %s\r\n    по %s\r\n\r\n%s\r\n",
                                   BoundText(period.m_dtBegin), BoundText(period.m_dtEnd), total.LineText()));
    for (const s_ArmedTimeRow& span : spans)
        writer.WriteRow({{span.LineText()}});
    return {};
}
