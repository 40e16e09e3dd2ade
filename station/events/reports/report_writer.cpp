#include "station/events/reports/report_writer.h"

#include "common/text/cp1251.h"
#include "common/text/format_text.h"
#include "common/text/utf8_mark.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/objects/objects_list.h"

namespace {

QString KindTitle(ReportKind kind, int days)
{
    switch (kind) {
    case ReportKind::Simple:
        return FormatText("Отчёт за количество дней %u", days);
    case ReportKind::Flexible:
        return "Гибкий отчёт";
    case ReportKind::OperatorActions:
        return "Отчёт по действиям оператора";
    case ReportKind::ArmedTime:
        return "Отчёт о времени охраны";
    case ReportKind::SentSms:
        return "Отчёт об отправленных СМС";
    case ReportKind::SmsCount:
        return "Отчёт о количестве отправленных СМС";
    }
    return {};
}

bool IsOfJournalRows(ReportKind kind)
{
    return kind != ReportKind::SentSms && kind != ReportKind::SmsCount;
}

} // namespace

QString ReportsFolder()
{
    return platform::InstallationPath("REPORTS");
}

s_FlexReportWriter::s_FlexReportWriter(ReportKind kind, const ReportSettings& settings, const CZV3ObjectsList& objects)
    : m_kind(kind), m_settings(settings), m_objects(objects)
{
}

Status s_FlexReportWriter::Open()
{
    if (Status made = platform::MakeFolders(ReportsFolder()); !made)
        return made;

    const QString fileTitle =
        Title({.separator = "_", .zeroPadding = true, .panelText = true, .numberWidth = 5, .partitionWidth = 2});
    m_file.setFileName(platform::PathBesideOpenFile(ReportsFolder() + '/' + fileTitle + (IsHtml() ? ".htm" : ".xls")));
    if (!m_file.open(QIODevice::WriteOnly))
        return Failure{Path() + ": " + m_file.errorString()};

    const QString heading = Title({.panelText = true});
    if (IsHtml()) {
        WriteText(HtmlPageStart(fileTitle, QStringList(heading) + ObjectDescription()));
        return {};
    }
    m_file.write(kUtf8Mark);
    if (IsOfJournalRows(m_kind))
        WriteSpreadsheetHead(heading);
    return {};
}

Status s_FlexReportWriter::Close()
{
    // commit() alone would overlook a full disk.
    if (!m_file.flush() || !m_file.commit())
        return Failure{Path() + ": " + m_file.errorString()};
    return {};
}

void s_FlexReportWriter::BeginTable(const s_RepColsList& columns)
{
    m_columns = columns;
    TableRow captions;
    for (const s_RepCol& column : columns)
        captions.push_back({column.m_csCaption});
    WriteColumns(captions);
}

void s_FlexReportWriter::WriteColumns(const TableRow& cells)
{
    TableRow shown;
    for (std::size_t index = 0; index < m_columns.size(); ++index) {
        const TableCell& cell = cells.at(index);
        if (m_columns[index].m_bOn)
            shown.push_back({cell.text, m_settings.m_bUseColor ? cell.color : std::nullopt});
    }
    WriteRow(shown);
}

void s_FlexReportWriter::WriteRow(const TableRow& cells)
{
    WriteText(IsHtml() ? HtmlRow(cells) : TabSeparatedRow(cells));
}

void s_FlexReportWriter::WriteSummary(const QStringList& lines)
{
    if (IsHtml()) {
        WriteText(HtmlCaption(lines));
        return;
    }
    for (const QString& line : lines)
        WriteRow({{line}});
    WriteRow({});
}

QString s_FlexReportWriter::Title(const ObjAddrStyle& objectStyle) const
{
    const QString title = KindTitle(m_kind, m_settings.m_bySimpleDays);
    const s_RepObjNumbers& filter = m_settings.m_ObjNumbers;
    const std::set<quint16> numbers = filter.ParseToSet();
    if (m_kind == ReportKind::Simple || (filter.m_bUse && numbers.empty()))
        return title;
    if (!filter.m_bUse)
        return title + ", все объекты";
    if (numbers.size() > 1)
        return title + ", разные объекты";
    return title + ", объект " + GetDisplayText({*numbers.begin(), filter.m_byRazdel}, m_objects, objectStyle);
}

/// Pairs of a caption and a text, for a report from the journal that is about one object.
QStringList s_FlexReportWriter::ObjectDescription() const
{
    const s_ObjAddr address = m_settings.m_ObjNumbers.OnlyObject();
    if (!IsOfJournalRows(m_kind) || m_kind == ReportKind::Simple || address.IsNull())
        return {};
    const CObjectCondition* object = m_objects.m_a_ConditionsNP_GetRawPtr(address);
    return {"Адрес:", object ? object->ADDRESS : QString(), "Описание:", object ? object->NAME : QString()};
}

void s_FlexReportWriter::WriteSpreadsheetHead(const QString& heading)
{
    WriteRow({{heading}});
    WriteRow({});
    const QStringList description = ObjectDescription();
    for (int pair = 0; pair < description.size(); pair += 2) {
        WriteRow({{description[pair]}});
        WriteRow({{description[pair + 1]}});
        WriteRow({});
    }
}

void s_FlexReportWriter::WriteText(const QString& text)
{
    // The file remembers a failed write, and Close reports it.
    m_file.write(IsHtml() ? ToCp1251(text) : text.toUtf8());
}
