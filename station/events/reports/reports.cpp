#include "station/events/reports/reports.h"

#include "platform/process.h"
#include "station/database/station_state.h"
#include "station/events/reports/report_bodies.h"
#include "station/events/reports/report_writer.h"
#include "station/objects/reference_data.h"

#include <QCoreApplication>
#include <QDebug>

namespace {

bool ReadsDatabase(ReportKind kind)
{
    return kind == ReportKind::SentSms || kind == ReportKind::SmsCount;
}

void LogFailure(const QString& reason)
{
    qWarning().noquote() << "A report failed:" << reason;
}

Status WriteBody(s_FlexReportWriter& writer, ReportKind kind, const ReportSettings& settings,
                 const ReportSources& sources)
{
    switch (kind) {
    case ReportKind::ArmedTime:
        return FlexReport_WriteArmedTime(writer, settings, sources.rows);
    case ReportKind::SentSms:
        return TryDatabase([&] { FlexReport_WriteSmsRows(writer, settings, sources); });
    case ReportKind::SmsCount:
        return TryDatabase([&] { FlexReport_WriteSmsCountRows(writer, settings, sources); });
    default:
        FlexReport_WriteJournal(writer, kind, settings, sources);
        return {};
    }
}

Result<QString> WriteOneFile(ReportKind kind, const ReportSettings& settings, const ReportSources& sources)
{
    s_FlexReportWriter writer(kind, settings, sources.data.m_Objects);
    if (const Status opened = writer.Open(); !opened)
        return Failure{opened.Reason()};
    const Status written = WriteBody(writer, kind, settings, sources);
    const Status closed = writer.Close();
    if (!written || !closed)
        return Failure{written ? closed.Reason() : written.Reason()};
    return writer.Path();
}

} // namespace

Result<QString> FlexReport_Write(ReportKind kind, const ReportSettings& settings, const ReportSources& sources)
{
    if (ReadsDatabase(kind) && !sources.state.m_db.IsOpen())
        return Failure{"нет соединения с базой"};
    if (!settings.CanSplitPerObject(kind))
        return WriteOneFile(kind, settings, sources);

    ReportSettings ofOneObject = settings;
    for (const quint16 number : settings.m_ObjNumbers.ParseToSet()) {
        ofOneObject.m_ObjNumbers.SetOneAddr({number, settings.m_ObjNumbers.m_byRazdel});
        if (const Result<QString> file = WriteOneFile(kind, ofOneObject, sources); !file)
            LogFailure(file.Reason());
        // Thousands of files take minutes, and alarms must come in meanwhile.
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }
    return ReportsFolder();
}

bool FlexReport_Run(ReportKind kind, const ReportSettings& settings, const ReportSources& sources)
{
    const Result<QString> path = FlexReport_Write(kind, settings, sources);
    const Status shown = path ? platform::OpenWithDefaultProgram(*path) : Failure{path.Reason()};
    if (!shown)
        LogFailure(shown.Reason());
    return bool(shown);
}
