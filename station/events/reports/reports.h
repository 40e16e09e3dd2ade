#pragma once

#include "platform/result.h"
#include "station/events/reports/report_settings.h"

#include <stop_token>

class JournalRowSource;
class ReferenceData;
class StationState;

/// What reports are made from. The SMS reports read the station's database.
struct ReportSources {
    StationState& state;
    const ReferenceData& data;
    const JournalRowSource& rows; ///< The live journal or a saved one.
};

/// Writes the report into the reports folder and returns what is to be shown: its file or, with a file for each
/// object, the folder. One object's failure does not stop the others. A report that fails part-way keeps its beginning;
/// one that is stopped leaves no file. The event loop runs meanwhile, and must leave `settings` alone.
Result<QString> FlexReport_Write(ReportKind kind, const ReportSettings& settings, const ReportSources& sources,
                                 const std::stop_token& stop = {});
