#pragma once

#include "station/devices/programming/parameters.h"

#include <QStringList>

#include <vector>

/// A parameter and its texts on the page.
struct PageParameter {
    s_SDT_ParamInfo info;
    QString caption;
    QStringList choices = {};
};

struct ParameterGroup {
    QString title;
    std::vector<PageParameter> parameters;
};

/// A kind of control panel that the station can program.
struct s_fx2_device_model {
    quint16 deviceType;
    QString name;
    QByteArray defaultMap;
    std::vector<ParameterGroup> groups;
};

/// Null for an unknown device type.
const s_fx2_device_model* FindDeviceModel(quint16 deviceType);
