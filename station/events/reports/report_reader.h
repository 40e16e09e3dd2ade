#pragma once

#include "station/database/connection.h"
#include "station/events/journal/journal_row_source.h"
#include "station/events/reports/reports.h"

/// Hands a report its rows, newest journal row first. A report may take minutes and alarms must come in meanwhile, so
/// the event loop runs between the rows: `visit` must keep no pointer into the reference data.
class ReportReader {
public:
    ReportReader(const ReportSources& sources, std::stop_token stop) : m_sources(sources), m_stop(std::move(stop)) {}

    const ReportSources& Sources() const { return m_sources; }
    /// On request, or because the program is leaving. No more rows come then.
    bool IsStopped() const { return m_stop.stop_requested() || m_quitting; }
    void LetStationWork();

    /// The rows of the wanted objects at this moment, all or those that the journal shows.
    void ForEachElement(const JournalRowSource::AddressTest& isWanted, bool shownRows,
                        const std::function<void(const CJournalElement&)>& visit);
    /// The rows of a query, also those that came before a failure.
    Status ForEachRow(const QString& sql, const SqlParams& params, const std::function<void(const Row&)>& visit);

private:
    void ForEachIndex(int count, const std::function<void(int)>& visit);

    const ReportSources& m_sources;
    const std::stop_token m_stop;
    bool m_quitting = false;
    Database m_db; ///< The station's own connection must stay free for the journal.
};
