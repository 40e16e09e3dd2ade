#include "station/core/text/dev_event_text.h"

#include "common/device_codes.h"
#include "common/text/format_text.h"

#include <set>

namespace {

constexpr std::uint32_t kLastSource = 255;

/// Devices at consecutive addresses, numbered from 1.
struct SourceRange {
    std::uint32_t first;
    std::uint32_t last;
    const char* pattern;
    std::set<CodeData> kinds;
};

QString SourceText(CodeData kind, std::uint32_t data)
{
    using enum CodeData;
    static const SourceRange ranges[] = {
        {0, 0, "Объектовый прибор", {TamperSource, KeypadLineSource}},
        {1, 15, "Устройство на RS-485 №%-2u", {KeypadLineSource}},
        {1, 16, "Устройство на RS-485 №%-2u", {TamperSource}},
        {48, 63, "КЛВ-8 №%-2u", {TamperSource, RadioSource}},
        {64, 95, "Радио-расширитель выходов №%-2u", {TamperSource, RadioSource}},
        {114, 114, "КЛВ-2", {TamperSource}},
    };
    for (const SourceRange& range : ranges) {
        if (data >= range.first && data <= range.last && range.kinds.contains(kind))
            return FormatText(range.pattern, data - range.first + 1);
    }
    return "<резерв>";
}

} // namespace

QString m_a_DevEventText_ByCode(std::uint32_t code, std::uint32_t data, DevEventTextMode mode)
{
    const DeviceCode& entry = DeviceCodeOf(code);
    if (!entry.name)
        return mode == DevEventTextMode::Name ? "Неизвестное сообщение ???"
                                              : FormatText("Неизвестное сообщение 0x%02X", code);

    if (mode != DevEventTextMode::Name && data <= kLastSource && NamesSource(entry.data))
        return entry.name + SourceText(entry.data, data);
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
