#pragma once

#include "common/obj_addr.h"
#include "station/core/records/mess_filter.h"

#include <QDateTime>
#include <QUuid>

#include <set>
#include <vector>

enum class ReportKind { Simple = 1, Flexible, OperatorActions, ArmedTime, SentSms, SmsCount };

/// The spreadsheet form is tab-separated text.
enum class ReportFormat { Html, Excel };

/// Local times; both bounds belong to the period.
struct s_RepPeriod {
    bool m_bUse = false;
    QDateTime m_dtBegin;
    QDateTime m_dtEnd;

    /// From the first to the last second of the present day, not in use.
    static s_RepPeriod Today();

    void BeginAtStartOfDay() { m_dtBegin.setTime({0, 0, 0}); }
    void EndAtEndOfDay() { m_dtEnd.setTime({23, 59, 59}); }
    void Swap() { std::swap(m_dtBegin, m_dtEnd); }
    /// Any time passes while the period is not in use.
    bool Admits(const QDateTime& time) const { return !m_bUse || (time >= m_dtBegin && time <= m_dtEnd); }
};

/// The objects that a report is about: a list such as "1,7-10,15" and one partition for all of them.
struct s_RepObjNumbers {
    bool m_bUse = true;
    QString m_csList = "1";
    quint8 m_byRazdel = 1;

    /// Stores the normal form of the list. What is no object number or range of them is dropped.
    void SetText(const QString& text);
    /// 0 stands for 1.
    void SetPartition(quint8 partition) { m_byRazdel = std::max<quint8>(partition, 1); }
    /// Switches the filter on for this object alone.
    void SetOneAddr(s_ObjAddr address);

    /// Empty while the filter is off.
    std::set<quint16> ParseToSet() const;
    /// The null address unless the filter names exactly one valid object.
    s_ObjAddr OnlyObject() const;
};

struct s_RepCol {
    QString m_csCaption;
    bool m_bOn = true;
};
using s_RepColsList = std::vector<s_RepCol>;

s_RepColsList DefaultJournalColumns();
s_RepColsList DefaultSmsColumns();
s_RepColsList SmsCountColumns();

/// Everything that the report window sets. The station keeps one for as long as it runs.
struct CFlexReportNewDialog__s_content {
    ReportFormat m_nFileFormat = ReportFormat::Html;
    bool m_bUseColor = false;

    quint8 m_bySimpleDays = 3; ///< The only setting that selects the rows of the simple report.

    s_RepPeriod m_Period = s_RepPeriod::Today();
    s_RepObjNumbers m_ObjNumbers;
    bool m_bFilePerObject = false;

    bool m_bAddPeriodics = false;
    bool m_bAllowOffedObjects = true;
    bool m_bOnlyNeedQuit = false;
    bool m_dwOnlyWithUser = false; ///< Only access, arming and disarming by `m_byUserNumber`.
    quint8 m_byUserNumber = 1;
    bool m_bUseMessFilter = false; ///< Stands for the filter's own switch.
    s_MessFilter m_MessFilter;
    bool m_bUseDescrFragment = false;
    QString m_csDescrFragment; ///< Looked for in the name, the address and the description, in any letter case.

    bool m_bOnlyOperator = false;
    quint8 m_byOperatorNumber = 1;

    QUuid m_guidSendWay; ///< Null for the SMS of all ways.

    // Only `m_bOn` may be changed: a column's place in its list decides its cells.
    s_RepColsList m_ColsOBJmess = DefaultJournalColumns();
    s_RepColsList m_ColsForSMS = DefaultSmsColumns();

    bool CanSplitPerObject(ReportKind kind) const
    {
        return m_bFilePerObject && m_ObjNumbers.m_bUse && kind != ReportKind::Simple;
    }
};

using ReportSettings = CFlexReportNewDialog__s_content;
