#include "station/objects/reference/device_types.h"

#include <algorithm>
#include <array>

namespace {

constexpr bool IsBetween(quint16 type, quint16 first, quint16 last)
{
    return type >= first && type <= last;
}

template <typename Types, typename Test>
std::optional<s_DeviceTypeItem> FirstWhere(const Types& types, Test test)
{
    for (const auto& [type, item] : types) {
        if (test(item))
            return item;
    }
    return std::nullopt;
}

} // namespace

bool IsDevTypeWithUsers(quint16 type)
{
    return IsBetween(type, 1, 5) || type == 8 || type == 10 || IsBetween(type, 12, 17) || IsBetween(type, 19, 29) ||
           IsBetween(type, 31, 37);
}

bool DevType_HasSysNumBus(quint16 type)
{
    return type == 4 || type == 10 || type == 16 || type == 17 || IsBetween(type, 19, 37);
}

QString ThermostatModeText(int mode)
{
    constexpr std::array kModes = {
        "Включен режим «Комфорт»",
        "Включен режим «Сон»",
        "Включен режим «Эконом»",
        "Выключен",
        "Включено управление по графику понедельника",
        "Включено управление по графику вторника",
        "Включено управление по графику среды",
        "Включено управление по графику четверга",
        "Включено управление по графику пятницы",
        "Включено управление по графику субботы",
        "Включено управление по графику воскресенья",
        "Включен режим «СТОП», регулирование остановлено",
    };
    return mode >= 0 && mode < std::ssize(kModes) ? kModes[mode] : QString();
}

void DevType_ApplyRangeDefaults(s_DeviceTypeItem& item)
{
    if (!IsUserDeviceType(item.DEVICE_TYPE))
        return;
    item.DEVICE_SUB_TYPE = kSubTypeContactId;
    item.ZONES_NUM = 16;
    item.DEV_BZ_MASK = 0xFFFF;
}

void s_DevTypesRegistry::DevTypes_Put(const s_DeviceTypeItem& item)
{
    m_types.Update([&](Types& types) { types[item.DEVICE_TYPE] = item; });
}

void s_DevTypesRegistry::DevTypes_Erase(quint16 type)
{
    m_types.Update([&](Types& types) { types.erase(type); });
}

void s_DevTypesRegistry::DevTypes_Clear()
{
    m_types.Set({});
}

std::optional<s_DeviceTypeItem> s_DevTypesRegistry::DevTypes_GetByType(quint16 type) const
{
    return m_types.Read([&](const Types& types) {
        const auto found = types.find(type);
        return found == types.end() ? std::nullopt : std::optional(found->second);
    });
}

std::optional<s_DeviceTypeItem> s_DevTypesRegistry::DevTypes_GetFirstOfSubType(quint8 subType) const
{
    return FirstWhere(m_types.Get(), [&](const s_DeviceTypeItem& item) { return item.DEVICE_SUB_TYPE == subType; });
}

bool s_DevTypesRegistry::DevTypes_IsNameUsed(const QString& name) const
{
    const auto sameName = [&](const s_DeviceTypeItem& item) {
        return item.DEVICE_DESC.trimmed().compare(name.trimmed(), Qt::CaseInsensitive) == 0;
    };
    return FirstWhere(m_types.Get(), sameName).has_value();
}

std::optional<quint16> s_DevTypesRegistry::DevTypes_FindFreeType(quint16 low, quint16 high) const
{
    const Types types = m_types.Get();
    std::optional<quint16> previous;
    for (auto used = types.lower_bound(low); used != types.end() && used->first <= high; ++used) {
        if (previous && *previous + 1 < used->first)
            return used->first - 1;
        previous = used->first;
    }
    if (previous && *previous + 1 < high)
        return *previous + 1;
    return types.contains(low) ? std::nullopt : std::optional(low);
}

std::vector<s_DeviceTypeItem> s_DevTypesRegistry::DevTypes_CopyAll() const
{
    std::vector<s_DeviceTypeItem> items;
    for (const auto& [type, item] : m_types.Get())
        items.push_back(item);
    std::ranges::stable_sort(items, {}, [](const s_DeviceTypeItem& item) {
        return IsUserDeviceType(item.DEVICE_TYPE) ? -1 : item.DEVICE_ORDER_ZB;
    });
    return items;
}
