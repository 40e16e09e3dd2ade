#include "station/console/lamps/lamp_grid.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/storage/settings_store.h"
#include "station/core/json.h"
#include "station/core/settings/settings_documents.h"

#include <algorithm>

namespace {

constexpr quint32 kMaxWord = std::numeric_limits<quint16>::max();

QString LayoutFile()
{
    return platform::InstallationPath("settings_LampsProperties.json");
}

template <class Layout, class Visitor>
void VisitStoredValues(Layout& layout, Visitor visit)
{
    visit("m_wLDmaxLampsInGroup_nzb", layout.m_wLDmaxLampsInGroup_nzb);
    visit("m_LDlampSlotSize", layout.m_LDlampSlotSize);
    visit("m_LDBigLampWidth", layout.m_LDBigLampWidth);
    visit("m_LDtopSpaceForLamps", layout.m_LDtopSpaceForLamps);
    visit("m_LDlampBlueSeparator", layout.m_LDlampBlueSeparator);
    visit("m_LDlampCornerShift", layout.m_LDlampCornerShift);
    visit("m_wLDmaxLampsInLine_nzb", layout.m_wLDmaxLampsInLine_nzb);
    visit("m_LDZoneSlotSize", layout.m_LDZoneSlotSize);
    visit("m_LDZoneSlotMargin", layout.m_LDZoneSlotMargin);
}

s_LampLayout ReadLayout(const std::function<std::optional<quint32>(const char*)>& read)
{
    s_LampLayout layout;
    VisitStoredValues(layout, [&read](const char* name, auto& value) {
        if (const auto stored = read(name))
            value = static_cast<quint16>(std::min(*stored, kMaxWord));
    });
    layout.Normalize();
    return layout;
}

} // namespace

std::optional<QPoint> CNewLampDialog_SlotOrigin(const s_LampLayout& layout, quint16 position)
{
    return layout.LampCorner(position % layout.m_wLDmaxLampsInLine_nzb, position / layout.m_wLDmaxLampsInLine_nzb);
}

std::optional<quint16> CNewLampDialog_SlotAtPoint(const s_LampLayout& layout, QPoint point)
{
    point -= QPoint(2 * layout.m_leftMargin + 1, layout.m_LDtopSpaceForLamps + 1);
    if (point.x() < 0 || point.y() < 0)
        return std::nullopt;

    const int group = layout.m_wLDmaxLampsInGroup_nzb;
    const int groupPitch = group * layout.m_LDlampSlotSize + layout.m_LDlampBlueSeparator;
    const auto index = [&](int offset) {
        return offset / groupPitch * group + offset % groupPitch / layout.m_LDlampSlotSize;
    };
    const int column = index(point.x());
    const int row = index(point.y());
    const int position = column + row * layout.m_wLDmaxLampsInLine_nzb;
    if (!layout.LampCorner(column, row) || position > int{kMaxWord})
        return std::nullopt;
    return static_cast<quint16>(position);
}

int CNewLampDialog_WindowWidthFor(const s_LampLayout& layout, int lampsInLine)
{
    return lampsInLine * layout.m_LDlampSlotSize +
           lampsInLine / layout.m_wLDmaxLampsInGroup_nzb * layout.m_LDlampBlueSeparator + 2 * layout.m_leftMargin;
}

s_LampLayout LoadLampLayout()
{
    const auto text = platform::ReadFile(LayoutFile());
    if (!text) {
        const platform::s_RegistryKey key(kSettingsStoreKey + QString(R"(Lamps\Properties)"));
        return ReadLayout([&key](const char* name) { return key.ReadDword(name); });
    }
    const Json::Value document = ReadJson(*text).value_or(Json::Value());
    return ReadLayout([&document](const char* name) -> std::optional<quint32> {
        if (!document.isObject() || !document[name].isUInt())
            return std::nullopt;
        return document[name].asUInt();
    });
}

Status SaveLampLayout(const s_LampLayout& layout)
{
    Json::Value document;
    VisitStoredValues(layout, [&document](const char* name, int value) { document[name] = value; });
    return platform::ReplaceFile(LayoutFile(), WriteJson(document));
}
