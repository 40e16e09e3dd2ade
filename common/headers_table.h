#pragma once

#include <QMap>
#include <QString>

#include <optional>

class QVariant;

constexpr quint32 kDefaultObjectCapacity = 65535;

/// How many objects there are, by the kind of device that reports for them. The station sends the receiver its own.
struct s_headers_table {
    QMap<QString, quint32> headers_list;
    quint32 m_table_count_max = kDefaultObjectCapacity;
    quint32 m_table_count_curr = 0;

    /// Counts an object under its protocol byte, such as "0x28". For a device behind a repeater a "T" (series format)
    /// or an "M" follows.
    void Count(std::optional<quint8> protocol, bool behindRepeater, bool seriesFormat);

    /// As the station sends it: without a maximum.
    QByteArray ToJsonString() const;
    /// Where the table names no maximum, the default capacity stands.
    static s_headers_table FromVariant(const QVariant& table);
};
