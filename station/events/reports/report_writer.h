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

    /// Begins the file with its headings. It takes the place of an older one of that name on `Close`, unless that is
    /// still open in LibreOffice.
    Status Open();
    Status Close();
    QString Path() const { return m_file.fileName(); }

    /// Writes the captions of the columns that are on; `WriteColumns` then drops the cells of the others.
    void BeginTable(const s_RepColsList& columns);
    /// Takes a cell for every column.
    void WriteColumns(const TableRow& cells);
    void WriteRow(const TableRow& cells);
    /// Lines above the table, before its first row.
    void WriteSummary(const QStringList& lines);

private:
    QString Title(const ObjAddrStyle& objectStyle) const;
    QStringList ObjectDescription() const;
    void WriteSpreadsheetHead(const QString& heading);
    /// Spreadsheets are opened by office programs, which expect UTF-8; an HTML page names its encoding.
    void WriteText(const QString& text);
    bool IsHtml() const { return m_settings.m_nFileFormat == ReportFormat::Html; }

    const ReportKind m_kind;
    const ReportSettings& m_settings;
    const CZV3ObjectsList& m_objects;
    s_RepColsList m_columns;
    QSaveFile m_file;
};
