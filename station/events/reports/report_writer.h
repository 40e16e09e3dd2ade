#pragma once

#include "platform/result.h"
#include "station/events/reports/report_settings.h"
#include "station/events/reports/table_text.h"

#include <QSaveFile>

class CZV3ObjectsList;

/// Where all reports go.
QString ReportsFolder();

/// One report file, named after its kind and its objects, in the format that the settings choose.
class s_FlexReportWriter {
public:
    s_FlexReportWriter(ReportKind kind, const ReportSettings& settings, const CZV3ObjectsList& objects);

    /// Begins the file with its headings. It takes the place of an older one of that name on `Close`.
    Status Open();
    Status Close();
    QString Path() const { return m_file.fileName(); }

    /// Writes the captions of the columns that are on; `WriteColumns` then drops the cells of the others.
    void BeginTable(const s_RepColsList& columns);
    /// Takes a cell for every column.
    void WriteColumns(const TableRow& cells);
    void WriteRow(const TableRow& cells);
    /// HTML shows it above the table. The text must hold no markup.
    void WriteSummary(const QString& text);

private:
    QString Title(const ObjAddrStyle& objectStyle) const;
    QStringList ObjectDescription() const;
    void WriteSpreadsheetHead(const QString& heading);
    void WriteText(const QString& text);
    bool IsHtml() const { return m_settings.m_nFileFormat == ReportFormat::Html; }

    const ReportKind m_kind;
    const ReportSettings& m_settings;
    const CZV3ObjectsList& m_objects;
    s_RepColsList m_columns;
    QSaveFile m_file;
};
