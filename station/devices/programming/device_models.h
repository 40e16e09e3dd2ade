#pragma once

#include "station/devices/programming/parameters.h"

#include <vector>

struct ParameterGroup {
    QString title;
    std::vector<s_SDT_ParamInfo> parameters;
};

/// A kind of control panel that the station can program.
struct s_fx2_device_model {
    quint16 deviceType;
    QString name;
    QByteArray defaultMap;
    std::vector<ParameterGroup> groups;

    /// What is shown until the device's own map has been read: the default map with every parameter at its minimum.
    QByteArray InitialMap(int mapSize) const;
};

/// Null for an unknown device type.
const s_fx2_device_model* FindDeviceModel(quint16 deviceType);
