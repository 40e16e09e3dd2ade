#pragma once

#include "common/threads/mutexed.h"
#include "station/core/records/event_code_dict.h"

#include <QString>

#include <map>
#include <optional>
#include <vector>

constexpr quint16 kDeviceType4p2 = 6;
constexpr quint16 kLastDeviceType = 499;

/// Its messages carry a user number, so its objects have persons and additional events.
bool IsDevTypeWithUsers(quint16 type);
/// Its messages name devices on the OBX bus by their system numbers.
bool DevType_HasSysNumBus(quint16 type);
/// The mode that a thermostat reports; empty for an unknown code.
QString ThermostatModeText(int mode);

enum DeviceSubType : quint8 {
    kSubTypePanel = 1,
    kSubType4p2 = 2,
    kSubTypeContactId = 3,
    kSubTypePatrol = 4,
    kSubTypeMovingObject = 5,
    kSubTypeOtherPanel = 6,
};

/// A row of DEVICES or DEVICESOFUSER.
struct s_DeviceTypeItem {
    static constexpr int kNameLength = 20;

    QString DEVICE_DESC = {};
    quint16 DEVICE_TYPE = 0;
    quint8 ZONES_NUM = 0;
    quint8 DEVICE_SUB_TYPE = 0;
    quint32 DEV_BZ_MASK = 0; ///< The zones that exist.

    // Zones that the device fixes as entry, switched-off, fire, panic-button and further zones.
    quint32 DEV_ALW_EZ_MASK = 0;
    quint32 DEV_ALW_SZ_MASK = 0;
    quint32 DEV_ALW_FZ_MASK = 0;
    quint32 DEV_ALW_ABZ_MASK = 0;
    quint32 DEV_ALW_UZ_MASK = 0;

    qint32 DEVICE_ORDER_ZB = 0;
    bool M_DECR_ZONE_NUM = false; ///< Its Contact ID zone numbers are one too high.

    bool operator==(const s_DeviceTypeItem&) const = default;
};

/// Makes a user type what all of them are: a Contact ID device with 16 zones.
void DevType_ApplyRangeDefaults(s_DeviceTypeItem& item);

/// Every device type that the station knows. Thread-safe; records go in and out as copies.
class s_DevTypesRegistry {
public:
    void DevTypes_Put(const s_DeviceTypeItem& item);
    void DevTypes_Erase(quint16 type);
    void DevTypes_Clear();

    std::optional<s_DeviceTypeItem> DevTypes_GetByType(quint16 type) const;
    std::optional<s_DeviceTypeItem> DevTypes_GetFirstOfSubType(quint8 subType) const;
    /// Ignores case and the blanks around the name.
    bool DevTypes_IsNameUsed(const QString& name) const;
    /// A free number from `low` up to, but without, `high`.
    std::optional<quint16> DevTypes_FindFreeType(quint16 low = kFirstUserDeviceType,
                                                 quint16 high = kLastUserDeviceType + 1) const;
    /// In the order of the lists: the user's types, then the others by DEVICE_ORDER_ZB.
    std::vector<s_DeviceTypeItem> DevTypes_CopyAll() const;

private:
    using Types = std::map<quint16, s_DeviceTypeItem>;
    s_MutexedValue<Types> m_types;
};
