#pragma once

#include "station/events/reports/reports.h"

class ReportReader;
struct CJournalElement;
class s_FlexReportWriter;

// What each kind of report holds below its headings.

/// The simple, the flexible and the operator report, newest row first.
void FlexReport_WriteJournal(s_FlexReportWriter& writer, ReportKind kind, const ReportSettings& settings,
                             ReportReader& reader);

/// Fails unless the settings name one object and the journal has rows of it in the period or before.
Status FlexReport_WriteArmedTime(s_FlexReportWriter& writer, const ReportSettings& settings, ReportReader& reader);

Status FlexReport_WriteSmsRows(s_FlexReportWriter& writer, const ReportSettings& settings, ReportReader& reader);
Status FlexReport_WriteSmsCountRows(s_FlexReportWriter& writer, const ReportSettings& settings, ReportReader& reader);

QString PeriodText(const QDateTime& begin, const QDateTime& end);

/// The time columns hold a message's arrival. A late one happened earlier.
QString LatenessText(const CJournalElement& element);
