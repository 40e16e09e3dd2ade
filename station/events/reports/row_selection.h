#pragma once

#include "station/events/reports/report_settings.h"

#include <QHash>

class CObjectCondition;
class CZV3ObjectsList;
struct CJournalElement;

/// Decides which journal rows belong in one simple, flexible or operator report.
class ReportRowSelection {
public:
    ReportRowSelection(ReportKind kind, const ReportSettings& settings, const CZV3ObjectsList& objects);

    const s_RepPeriod& Period() const { return m_kind == ReportKind::Simple ? m_lastDays : m_settings.m_Period; }
    bool IsObjectWanted(s_ObjAddr address) const;
    /// For a row of a wanted object.
    bool IsElementWanted(const CJournalElement& element);

private:
    bool IsInScope(const CJournalElement& element, const CObjectCondition* object) const;
    bool IsWantedMessage(const CJournalElement& element, const CObjectCondition* object) const;
    bool PassesMessageFilter(const CJournalElement& element, const CObjectCondition* object) const;
    bool IsWantedOperatorAction(const CJournalElement& element) const;
    bool MatchesDescription(s_ObjAddr address, const CObjectCondition* object);

    const ReportKind m_kind;
    const ReportSettings& m_settings;
    const CZV3ObjectsList& m_objects;
    const std::set<quint16> m_numbers;
    s_RepPeriod m_lastDays;
    QHash<s_ObjAddr, bool> m_descriptionMatches;
};
