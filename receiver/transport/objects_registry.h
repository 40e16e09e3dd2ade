#pragma once

#include "common/alarm_record.h"

#include <QHash>
#include <QMap>

constexpr quint32 kDefaultObjectCapacity = 65535;

/// How many objects there are, by the kind of device that reports for them.
struct s_headers_table {
    /// Protocol byte to count: "0x28", or with "T" (series format) or "M" behind it for a device behind a repeater.
    QMap<QString, quint32> headers_list;
    quint32 m_table_count_max = kDefaultObjectCapacity;
    quint32 m_table_count_curr = 0;

    /// Reads the station's table. The station names no maximum; the default capacity then stands.
    static s_headers_table FromVariant(const QVariant& table);
};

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

        QString HeaderText() const;
    };

    bool Store(const s_object_address& address, const s_entry& entry);

    QHash<s_object_address, s_entry> m_objects;
    quint32 m_capacity = kDefaultObjectCapacity;
};
