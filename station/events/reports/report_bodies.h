#pragma once

#include "station/events/reports/reports.h"

class s_FlexReportWriter;

// What each kind of report holds below its headings.

/// The simple, the flexible and the operator report, newest row first.
void FlexReport_WriteJournal(s_FlexReportWriter& writer, ReportKind kind, const ReportSettings& settings,
                             const ReportSources& sources);

/// Fails unless the settings name one object and the journal has rows of it in the period.
Status FlexReport_WriteArmedTime(s_FlexReportWriter& writer, const ReportSettings& settings,
                                 const JournalRowArray& rows);

// These throw DatabaseError.
void FlexReport_WriteSmsRows(s_FlexReportWriter& writer, const ReportSettings& settings, const ReportSources& sources);
void FlexReport_WriteSmsCountRows(s_FlexReportWriter& writer, const ReportSettings& settings,
                                  const ReportSources& sources);
