#include "station/events/reports/reports.h"

#include "station/database/console_rights.h"
#include "station/database/station_state.h"
#include "station/events/reports/report_bodies.h"
#include "station/events/reports/report_reader.h"
#include "station/events/reports/report_writer.h"
#include "station/objects/reference_data.h"

#include <QDebug>

namespace {

constexpr auto kStopped = "отчёт прерван";

bool ReadsDatabase(ReportKind kind)
{
    return kind == ReportKind::SentSms || kind == ReportKind::SmsCount;
}

Status WriteBody(s_FlexReportWriter& writer, ReportKind kind, const ReportSettings& settings, ReportReader& reader)
{
    switch (kind) {
    case ReportKind::ArmedTime:
        return FlexReport_WriteArmedTime(writer, settings, reader);
    case ReportKind::SentSms:
        return FlexReport_WriteSmsRows(writer, settings, reader);
    case ReportKind::SmsCount:
        return FlexReport_WriteSmsCountRows(writer, settings, reader);
    default:
        FlexReport_WriteJournal(writer, kind, settings, reader);
        return {};
    }
}

Result<QString> WriteOneFile(ReportKind kind, const ReportSettings& settings, ReportReader& reader)
{
    s_FlexReportWriter writer(kind, settings, reader.Sources().data.m_Objects);
    if (const Status opened = writer.Open(); !opened)
        return Failure{opened.Reason()};
    const Status written = WriteBody(writer, kind, settings, reader);
    if (reader.IsStopped())
        return Failure{kStopped};
    // It may be one of many files, of which nobody is told apart from the others.
    if (!written)
        writer.WriteSummary({written.Reason()});
    const Status closed = writer.Close();
    if (!written || !closed)
        return Failure{written ? closed.Reason() : written.Reason()};
    return writer.Path();
}

} // namespace

Result<QString> FlexReport_Write(ReportKind kind, const ReportSettings& settings, const ReportSources& sources,
                                 const std::stop_token& stop)
{
    if (const Permission rights = CheckRights(sources.state, Action::MakeReports); !rights)
        return Failure{rights.Reason()};
    if (ReadsDatabase(kind) && !sources.state.m_db.IsOpen())
        return Failure{"нет соединения с базой"};
    ReportReader reader(sources, stop);
    if (!settings.CanSplitPerObject(kind))
        return WriteOneFile(kind, settings, reader);

    ReportSettings ofOneObject = settings;
    for (const quint16 number : settings.m_ObjNumbers.ParseToSet()) {
        ofOneObject.m_ObjNumbers.SetOneAddr({number, settings.m_ObjNumbers.m_byRazdel});
        const Result<QString> file = WriteOneFile(kind, ofOneObject, reader);
        // Objects without rows give the event loop no turn, and there may be thousands of them.
        reader.LetStationWork();
        if (reader.IsStopped())
            return Failure{kStopped};
        if (!file)
            qWarning().noquote() << "A report failed:" << file.Reason();
    }
    return ReportsFolder();
}
