#pragma once

#include "common/alarm_record.h"
#include "common/headers_table.h"

#include <map>

/// The objects that have reported, by number and partition. For one thread.
class s_objects_hash {
public:
    /// Enters the object of a message. False for a modem registration, and for a new object when it is full.
    bool UpdateEntry(const s_decoded_six_bytes& record);

    quint32 Count() const { return static_cast<quint32>(m_objects.size()); }
    quint32 Capacity() const { return m_capacity; }
    s_headers_table Snapshot() const;

    /// Replaces the content with the station's objects table.
    void ReadObjectsTable(const QVariant& table);
    /// Empties the registry and takes its capacity away when the headers count fewer objects than that capacity.
    void CheckAgainstHeaders(const s_headers_table& headers);

private:
    struct s_entry {
        bool seriesFormat = false;
        bool behindRepeater = false;
        std::optional<quint8> protocol;
    };

    bool Store(const s_object_address& address, const s_entry& entry);

    std::map<s_object_address, s_entry> m_objects;
    quint32 m_capacity = kDefaultObjectCapacity;
};
