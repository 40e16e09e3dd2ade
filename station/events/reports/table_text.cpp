#include "station/events/reports/table_text.h"

#include "common/text/format_text.h"
#include "station/core/xml/xml_text.h"

#include <QRegularExpression>

namespace {

QString HtmlCellContent(const TableCell& cell)
{
    if (cell.text.isEmpty())
        return "&nbsp";
    if (!cell.color)
        return XmlEscapeText(cell.text);
    const quint32 color = *cell.color;
    return FormatText(R"(<span style="color: #%02X%02X%02X">%s</span>)", color & 0xFF, color >> 8 & 0xFF,
                      color >> 16 & 0xFF, XmlEscapeText(cell.text));
}

} // namespace

QString TabSeparatedRow(const TableRow& cells)
{
    QString row;
    for (const TableCell& cell : cells)
        row += '"' + QString(cell.text).replace('"', "\"\"") + "\"\t";
    return row + "\r\n";
}

QString HtmlPageStart(const QString& title, const QStringList& headings)
{
    QString page = "<html>\r\n<head>\r\n"
                   "<meta http-equiv=\"Content-Type\" content=\"text/html; charset=windows-1251\">\r\n"
                   "<title>" +
                   XmlEscapeText(title) + "</title>\r\n</head>\r\n<body>\r\n<left>";
    for (const QString& heading : headings)
        page += "<h3>" + XmlEscapeText(heading) + "</h3>";
    return page + "</left>\r\n<left>\r\n<table cellpadding=\"3\" cellspacing=\"0\" border=\"1\">\r\n";
}

QString HtmlCaption(const QStringList& lines)
{
    return "<caption style=\"text-align: left\">" + XmlEscapeText(lines.join('\n')).replace("\n", "<br>") +
           "</caption>";
}

QString HtmlRow(const TableRow& cells)
{
    QString row = "<tr>";
    for (const TableCell& cell : cells)
        row += "<td>" + HtmlCellContent(cell) + "</td>";
    return row + "</tr>";
}

QString NumberTextForExport(const QString& typed)
{
    static const QRegularExpression leadingNumber(R"(^[+-]?[0-9]*\.?[0-9]*([eE][+-]?[0-9]+)?)");

    const QString text = QString(typed).replace(',', '.').remove(' ').trimmed();
    return text.isEmpty() ? text : FormatText("%3.6f", leadingNumber.match(text).captured().toDouble());
}
