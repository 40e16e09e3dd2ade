#include "station/core/text/dev_event_text.h"

#include "common/event_texts.h"
#include "common/text/format_text.h"

namespace {

constexpr std::uint32_t kLastSource = 255;
constexpr std::uint32_t kBusTamperCode = 59;

/// Devices at consecutive addresses, numbered from 1.
struct SourceRange {
    std::uint32_t first;
    std::uint32_t last;
    const char* pattern;
    std::set<std::uint32_t> codes;
};

QString SourceText(std::uint32_t code, std::uint32_t data)
{
    static const std::set<std::uint32_t> tamper{54, 60};
    static const std::set<std::uint32_t> tamperAndRadio{54, 60, 72, 73, 74, 75};
    static const SourceRange ranges[] = {
        {0, 0, "Объектовый прибор", {54, 60, kBusTamperCode}},
        {1, 15, "Устройство на RS-485 №%-2u", {kBusTamperCode}},
        {1, 16, "Устройство на RS-485 №%-2u", tamper},
        {48, 63, "КЛВ-8 №%-2u", tamperAndRadio},
        {64, 95, "Радио-расширитель выходов №%-2u", tamperAndRadio},
        {114, 114, "КЛВ-2", tamper},
    };
    for (const SourceRange& range : ranges) {
        if (data >= range.first && data <= range.last && range.codes.contains(code))
            return FormatText(range.pattern, data - range.first + 1);
    }
    return "<резерв>";
}

} // namespace

QString m_a_DevEventText_ByCode(std::uint32_t code, std::uint32_t data, DevEventTextMode mode)
{
    const auto& table = m_a_DevEventText_EventsTable();
    const auto found = table.find(code);
    if (found == table.end())
        return mode == DevEventTextMode::Name ? "Неизвестное сообщение ???"
                                              : FormatText("Неизвестное сообщение 0x%02X", code);

    const s_DevEventTextEntry& entry = found->second;
    if (mode != DevEventTextMode::Name && data <= kLastSource && m_a_DevEventText_SourceCodes().contains(code))
        return entry.name + SourceText(code, data);
    switch (mode) {
    case DevEventTextMode::PatternOrSource:
        return entry.pattern;
    case DevEventTextMode::Name:
    case DevEventTextMode::SameAsNameOrSource:
    case DevEventTextMode::NameOrSource:
        return entry.name;
    }
    return FormatText("Неизвестное сообщение 0x%02X data 0x%08X", code, data);
}
