#include "platform/time/clock.h"
#include "station/database/station_state.h"
#include "station/events/decoder/message_texts.h"
#include "station/events/reports/report_bodies.h"
#include "station/events/reports/report_reader.h"
#include "station/events/reports/report_writer.h"
#include "station/events/reports/row_selection.h"
#include "station/events/texts/event_texts.h"
#include "station/objects/reference_data.h"

namespace {

constexpr quint32 kRed = 0x0000FF;
constexpr quint32 kBlue = 0xFF0000;
constexpr quint32 kCrimson = 0x8000FF;

std::optional<quint32> ColorIf(bool condition, quint32 color)
{
    return condition ? std::optional(color) : std::nullopt;
}

TableCell AcknowledgementCell(const CJournalElement& element)
{
    if (element.QuitReasonIs4())
        return {"не квит!", kRed};
    if (!element.QuitReasonIs1or3())
        return {};
    // The hour alone would make minutes of the days that a row has waited.
    const bool onSameDay = element.quitTime.date() == element.time.date();
    const QString day = onSameDay ? QString() : element.quitTime.toString("dd.MM.yyyy ");
    return {day + element.QuitTimeText(), ColorIf(element.quitReason == kQuitForced, kRed)};
}

/// In the order of `DefaultJournalColumns`.
TableRow JournalCells(const CJournalElement& element, const ReportSources& sources, const ObjAddrStyle& addressStyle)
{
    const ReferenceData& data = sources.data;
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(element.address);
    const bool fromDevice = element.kind == kMessKindDevice;
    const EventText event = MakeEventTextForObject(data, sources.state.m_settings, element);
    const bool showsOperator = element.QuitReasonIs1or3() && element.operatorNumber != 0;
    const s_ChannelTexts channels =
        fromDevice ? m_a_MessChannelCodes(element.channelPri, element.channelPer) : s_ChannelTexts{};

    return {
        {element.time.date().toString("dd.MM.yyyy")},
        {element.TimeText(), ColorIf(element.QuitReasonIs1or3or4(), kCrimson)},
        {ObjAddrDisplayTextForMess(data.m_Objects, element.address, fromDevice, element.newCoding, addressStyle),
         ColorIf(object && object->DEVICE_TYPE == kDeviceType4p2, kBlue)},
        {object && object->bObjectIsIgnored ? "откл" : ""},
        {event.text + LatenessText(element), GetEventCodeColor(data, element.code, event.color)},
        {showsOperator ? QString::number(element.operatorNumber) : QString()},
        {element.ChannelText(false), kBlue},
        AcknowledgementCell(element),
        {channels.primary},
        {channels.transmit},
        {QString::number(element.id)},
    };
}

/// A full journal moves its old rows to a file, and what is left of a month would pass for all of it.
void TellOfCutPeriod(s_FlexReportWriter& writer, const s_RepPeriod& asked, const JournalRowSource& rows)
{
    const QDateTime now = platform::LocalNow();
    const std::optional<JournalSpan> journal = rows.Span();
    if (asked.m_bUse && journal && (asked.m_dtBegin < journal->begin || std::min(asked.m_dtEnd, now) > journal->end))
        writer.WriteSummary({"ПЕРИОД СОКРАЩЁН, журнал есть только", PeriodText(journal->begin, journal->end)});
}

} // namespace

QString LatenessText(const CJournalElement& element)
{
    return element.EarlierDeviceTime().toString(" (по часам прибора dd.MM.yyyy HH:mm:ss)");
}

void FlexReport_WriteJournal(s_FlexReportWriter& writer, ReportKind kind, const ReportSettings& settings,
                             ReportReader& reader)
{
    const ReportSources& sources = reader.Sources();
    // A spreadsheet would take "12/1" for a date.
    const ObjAddrStyle addressStyle{
        .separator = settings.m_nFileFormat == ReportFormat::Excel ? "\\" : "/", .panelText = true, .noNullText = true};
    ReportRowSelection selection(kind, settings, sources.data.m_Objects);
    TellOfCutPeriod(writer, selection.Period(), sources.rows);
    writer.BeginTable(settings.m_ColsOBJmess);
    // Whoever names an object means all that happened there, also where another workstation shows it.
    const bool shownRows = kind == ReportKind::Simple || !settings.m_ObjNumbers.m_bUse;
    reader.ForEachElement([&](s_ObjAddr address) { return selection.IsObjectWanted(address); }, shownRows,
                          [&](const CJournalElement& element) {
                              if (selection.IsElementWanted(element))
                                  writer.WriteColumns(JournalCells(element, sources, addressStyle));
                          });
}
