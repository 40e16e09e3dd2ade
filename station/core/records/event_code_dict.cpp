#include "station/core/records/event_code_dict.h"

#include <algorithm>

namespace {

constexpr quint32 kRestoralOffset = 1000;
constexpr quint16 kCodeLimit = 2000;
constexpr quint16 kBuiltInDeviceTypes[] = {7, 18, 30};

} // namespace

s_CidCode s_CidCode::FromValue(quint32 value)
{
    return {static_cast<quint16>(value % kRestoralOffset), static_cast<quint8>(value / kRestoralOffset) != 0};
}

quint16 s_CidCode::GetValue() const
{
    return static_cast<quint16>(std::min(code, kLastCode) + (restoral ? kRestoralOffset : 0));
}

QString s_EventCodeEntry::FormatText(quint16 dataWord) const
{
    return QString(text).replace("%1", QString::number(dataWord & 0xFF)).replace("%2", QString::number(dataWord >> 8));
}

bool IsContactIdDeviceType(quint16 deviceType)
{
    return std::ranges::count(kBuiltInDeviceTypes, deviceType) > 0 || IsUserDeviceType(deviceType);
}

QString CidPointText(s_CidCode key, quint16 dataWord)
{
    return QString("P_ID   %1 %2 , данные  %3  %4")
        .arg(key.restoral ? 3 : 1)
        .arg(key.code, 3, 10, QChar('0'))
        .arg(dataWord & 0xFF)
        .arg(dataWord >> 8);
}

CEventCodeDict::CEventCodeDict()
{
    for (const quint16 deviceType : kBuiltInDeviceTypes)
        m_tables[deviceType] = {};
}

std::optional<s_EventCodeEntry> CEventCodeDict::FindEntry(quint16 deviceType, s_CidCode key) const
{
    const std::scoped_lock lock(m_mutex);
    const auto table = m_tables.find(deviceType);
    if (deviceType == 0 || table == m_tables.end())
        return std::nullopt;
    const auto entry = table->second.find(key);
    return entry == table->second.end() ? std::nullopt : std::optional(entry->second);
}

std::optional<s_EventCodeEntry> CEventCodeDict::GetOrCreate(quint16 deviceType, s_CidCode key)
{
    if (deviceType == 0 || key.code > kCodeLimit)
        return std::nullopt;
    const std::scoped_lock lock(m_mutex);
    return m_tables[deviceType].try_emplace(key, s_EventCodeEntry{.key = key}).first->second;
}

bool CEventCodeDict::Put(const s_EventCodeEntry& entry, quint16 deviceType, bool createTable)
{
    const std::scoped_lock lock(m_mutex);
    const bool hasTable = m_tables.contains(deviceType) || (createTable && IsContactIdDeviceType(deviceType));
    if (!hasTable || entry.key.code >= kCodeLimit)
        return false;
    s_EventCodeEntry& stored = m_tables[deviceType][entry.key] = entry;
    stored.text.truncate(s_EventCodeEntry::kTextLength);
    return true;
}

void CEventCodeDict::EraseByKey(quint16 deviceType, s_CidCode key)
{
    const std::scoped_lock lock(m_mutex);
    if (const auto table = m_tables.find(deviceType); table != m_tables.end())
        table->second.erase(key);
}

EventCodeMap CEventCodeDict::GetTable(quint16 deviceType) const
{
    const std::scoped_lock lock(m_mutex);
    const auto table = m_tables.find(deviceType);
    return table == m_tables.end() ? EventCodeMap() : table->second;
}

void CEventCodeDict::SetTable(quint16 deviceType, EventCodeMap table)
{
    const std::scoped_lock lock(m_mutex);
    m_tables[deviceType] = std::move(table);
}

void CEventCodeDict::ClearAll()
{
    const std::scoped_lock lock(m_mutex);
    for (auto& [deviceType, table] : m_tables)
        table.clear();
}

std::optional<s_CidCode> CEventCodeDict::FindFirstFreeKey(quint16 deviceType) const
{
    const std::scoped_lock lock(m_mutex);
    const auto table = m_tables.find(deviceType);
    if (table == m_tables.end())
        return std::nullopt;
    for (quint16 code = 0; code <= s_CidCode::kLastCode; ++code) {
        for (const bool restoral : {false, true}) {
            if (!table->second.contains({code, restoral}))
                return s_CidCode{code, restoral};
        }
    }
    return std::nullopt;
}
