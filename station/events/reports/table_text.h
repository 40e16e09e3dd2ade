#pragma once

#include <QStringList>

#include <optional>
#include <vector>

// The two forms in which reports and exports write a table. Texts go in as they are; these functions escape them.

struct TableCell {
    QString text = {};
    std::optional<quint32> color = {}; ///< Red in the low byte. Only HTML shows it.
};
using TableRow = std::vector<TableCell>;

/// Quoted cells, each followed by a tab, and the line's end.
QString TabSeparatedRow(const TableRow& cells);

/// Everything up to the first row. The page needs no end.
QString HtmlPageStart(const QString& title, const QStringList& headings);
/// Stands above the table and must come before its first row.
QString HtmlCaption(const QStringList& lines);
QString HtmlRow(const TableRow& cells);

/// A typed number, with a comma or a point, as "271.500000"; a blank text gives an empty one.
QString NumberTextForExport(const QString& typed);
