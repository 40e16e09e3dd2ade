#include "common/text/format_text.h"
#include "station/core/guid.h"
#include "station/core/records/send_status.h"
#include "station/core/text/text_helpers.h"
#include "station/core/time_key.h"
#include "station/events/reports/report_bodies.h"
#include "station/events/reports/report_reader.h"
#include "station/events/reports/report_writer.h"
#include "station/objects/reference_data.h"

#include <QRegularExpression>

namespace {

constexpr TimeKey kLastMillisecond = 999;

/// The rows of SMSHTTPSERV that the settings ask for. A list of objects can be longer than any SQL condition may be,
/// so the query takes the whole span of its numbers and the gaps are skipped here.
class SmsSelection {
public:
    explicit SmsSelection(const ReportSettings& settings) : m_numbers(settings.m_ObjNumbers.ParseToSet())
    {
        if (!settings.m_guidSendWay.isNull())
            Require("SENDWAYGUID=?", {GuidToText(settings.m_guidSendWay)});
        if (!m_numbers.empty()) {
            Require("NOMER between ? and ? and RAZDEL=?",
                    {*m_numbers.begin(), *m_numbers.rbegin(), settings.m_ObjNumbers.m_byRazdel});
        }
        if (settings.m_Period.m_bUse)
            RequirePeriod(settings.m_Period);
    }

    Status ForEach(ReportReader& reader, const QString& columns, const QString& ending,
                   const std::function<void(const Row&)>& visit) const
    {
        return reader.ForEachRow("select " + columns + " from SMSHTTPSERV where " + m_condition + ' ' + ending,
                                 m_values, [&](const Row& row) {
                                     if (m_numbers.empty() ||
                                         m_numbers.contains(static_cast<quint16>(row.Int("NOMER"))))
                                         visit(row);
                                 });
    }

private:
    void Require(const QString& condition, const SqlParams& values)
    {
        m_condition += " and " + condition;
        m_values.insert(m_values.end(), values.begin(), values.end());
    }

    void RequirePeriod(const s_RepPeriod& period)
    {
        const TimeKey begin = VariantTimeToTimeKey(LocalOleDateTimeToUtc(period.m_dtBegin));
        const TimeKey end = VariantTimeToTimeKey(LocalOleDateTimeToUtc(period.m_dtEnd));
        if (begin != 0 && end != 0) {
            Require("CREATED_DATETIME_UTC between ? and ?",
                    {std::min(begin, end), std::max(begin, end) + kLastMillisecond});
        }
    }

    std::set<quint16> m_numbers;
    QString m_condition = "1=1";
    SqlParams m_values;
};

QString ObjectText(const Row& row, const CZV3ObjectsList& objects)
{
    const s_ObjAddr address{static_cast<quint16>(row.Int("NOMER")), static_cast<quint8>(row.Int("RAZDEL"))};
    return GetDisplayText(address, objects, ObjAddrStyle::Cell());
}

/// The column was made for telephone numbers, and holds but the beginning of a mail address.
QString RecipientText(const QString& stored)
{
    constexpr int kColumnWidth = 12;
    static const QRegularExpression noPhone("[^+0-9]");
    return stored.size() == kColumnWidth && stored.contains(noPhone) ? stored + "..." : stored;
}

QString MinuteText(TimeKey utc)
{
    const QDateTime time = TimeKeyToLocalVariantTime(utc);
    if (!time.isValid())
        return "?";
    return FormatText("%02u %s %02u:%02u", time.date().day(), MonthShortName(time.date().month()), time.time().hour(),
                      time.time().minute());
}

} // namespace

Status FlexReport_WriteSmsRows(s_FlexReportWriter& writer, const ReportSettings& settings, ReportReader& reader)
{
    const ReferenceData& data = reader.Sources().data;
    const auto writeRow = [&](const Row& row) {
        // One event goes to several people, with the same text.
        const QString way = m_a_SendWays_GetDisplayNameByGuid(data.m_a_SendWays, GuidFromText(row.Text("SENDWAYGUID")));
        const QDateTime created = TimeKeyToLocalVariantTime(row.Int64("CREATED_DATETIME_UTC"));
        writer.WriteColumns({
            {row.Text("UID")},
            {created.isValid() ? created.toString("yyyy.MM.dd") : "?"},
            {created.isValid() ? created.toString("HH:mm:ss") : "?"},
            {ObjectText(row, data.m_Objects)},
            {row.Text("MESSTEXT")},
            {m_a_SmsHttp_StatusText(row.Int("STATUS"))},
            {way + ": " + RecipientText(row.Text("PHONENUM"))},
            {row.Text("DEVICEANSWER")},
        });
    };
    writer.BeginTable(settings.m_ColsForSMS);
    return SmsSelection(settings).ForEach(
        reader, "UID, NOMER, RAZDEL, CREATED_DATETIME_UTC, MESSTEXT, STATUS, SENDWAYGUID, PHONENUM, DEVICEANSWER",
        "order by CREATED_DATETIME_UTC", writeRow);
}

Status FlexReport_WriteSmsCountRows(s_FlexReportWriter& writer, const ReportSettings& settings, ReportReader& reader)
{
    const ReferenceData& data = reader.Sources().data;
    const auto writeRow = [&](const Row& row) {
        const QString first = MinuteText(row.Int64("TIME_UTC_MIN"));
        const QString last = MinuteText(row.Int64("TIME_UTC_MAX"));
        writer.WriteColumns({
            {ObjectText(row, data.m_Objects)},
            {first == last ? first : QString(first + " - " + last)},
            {row.Text("SMSCOUNT")},
        });
    };
    writer.BeginTable(SmsCountColumns());
    return SmsSelection(settings).ForEach(
        reader,
        "NOMER, RAZDEL, count(*) SMSCOUNT, min(CREATED_DATETIME_UTC) TIME_UTC_MIN, max(CREATED_DATETIME_UTC) TIME_UTC_MAX",
        "and NOMER is not null and RAZDEL is not null group by NOMER, RAZDEL order by NOMER, RAZDEL", writeRow);
}
