#include "receiver/transport/objects_registry.h"

#include "common/text/json_fields.h"
#include "receiver/settings/section_reader.h"

bool s_objects_hash::UpdateEntry(const s_decoded_six_bytes& record)
{
    const bool behindRepeater = record.CHAN.srcRetr_ || record.CHAN.srcOrpu_;
    return record.CONT.atr.kyrMesCod != 0 &&
           Store(record.CONT.atr.uniqnum.address, {record.CF_Shser, behindRepeater, record.HDR});
}

bool s_objects_hash::Store(const s_object_address& address, const s_entry& entry)
{
    // The station knows an object by a 16-bit number and a partition from 1.
    const s_object_address key{.n = static_cast<quint16>(address.n), .p = std::max<quint16>(address.p, 1)};
    if (Count() >= m_capacity && !m_objects.contains(key))
        return false;
    m_objects.insert_or_assign(key, entry);
    return true;
}

s_headers_table s_objects_hash::Snapshot() const
{
    s_headers_table headers{{}, m_capacity};
    for (const auto& [address, entry] : m_objects)
        headers.Count(entry.protocol, entry.behindRepeater, entry.seriesFormat);
    return headers;
}

void s_objects_hash::ReadObjectsTable(const QVariant& table)
{
    *this = {};
    const CSectionReader reader(table);
    reader.Read("m_ObjectsCountMax", m_capacity);
    for (const QVariant& element : JsonElements(reader.Value("objects_list"))) {
        const QVariantMap object = element.toMap();
        const QVariantMap item = object["i"].toMap();
        s_entry entry{item["TS"].toBool(), item["RA"].toBool(), std::nullopt};
        if (item.contains("HD"))
            entry.protocol = static_cast<quint8>(item["HD"].toUInt());
        Store(s_object_address::FromVariantMap(object["n"].toMap()), entry);
    }
}

void s_objects_hash::CheckAgainstHeaders(const s_headers_table& headers)
{
    if (headers.m_table_count_curr < m_capacity) {
        m_objects.clear();
        m_capacity = 0;
    }
}
