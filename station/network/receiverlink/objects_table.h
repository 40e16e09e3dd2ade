#pragma once

#include "common/device_identity.h"
#include "common/headers_table.h"
#include "common/obj_addr.h"
#include "common/threads/tick_timer.h"
#include "platform/result.h"

#include <json/forwards.h>

#include <map>
#include <optional>

/// What is remembered of an object's last message. Members bear the names of their JSON keys.
struct s_objects_table_item {
    std::optional<quint8> TS = {}; ///< Not 0: the device speaks the series format.
    std::optional<quint8> RA = {}; ///< Not 0: the device is behind a repeater.
    std::optional<quint8> HD = {}; ///< The header byte of the device's packets.
};

/// The objects that were heard of within the last day. Thread-safe.
class s_objects_table {
public:
    /// The file in which the table survives a restart.
    static QString StatisticsPath();

    /// Enters or refreshes an object. False, storing nothing, for event code 0 and for an unknown object.
    bool UpdateObject(s_ObjAddr address, const s_objects_table_item& item, quint16 eventCode, bool objectIsKnown);
    /// Forgets the objects that have not been updated for 24 hours.
    void PurgeExpired();
    void Clear() { m_entries.Set({}); }

    s_headers_table HeadersStats() const;

    Json::Value ToJson() const;
    /// Every entry starts a fresh day. A malformed document gives false and an empty table.
    bool FromJson(const Json::Value& document);
    /// False, with an empty table, when the file is missing or broken.
    bool LoadFromFile(const QString& path);
    Status SaveToFile(const QString& path) const;

private:
    struct Entry {
        s_objects_table_item item;
        s_TickTimer life{std::chrono::hours(24)};
    };
    using Entries = std::map<s_object_address, Entry>;

    s_MutexedValue<Entries> m_entries;
};
