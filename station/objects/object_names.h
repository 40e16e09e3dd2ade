#pragma once

#include "station/objects/record/object_config.h"

/// By these a card, a question or a menu that has stood open knows whether its number is still the same object's. A
/// colleague may have renumbered that one and given the number to another.
struct ObjectNames {
    ObjectNames() = default;
    ObjectNames(const ObjectConfig& object) : name(object.NAME), address(object.ADDRESS) {}

    /// An edit may have changed one of the two. Many objects have no address; then the name alone tells.
    bool AreOf(const QString& presentName, const QString& presentAddress) const
    {
        return name == presentName || (address == presentAddress && (!address.isEmpty() || name.isEmpty()));
    }
    bool AreOf(const ObjectConfig& present) const { return AreOf(present.NAME, present.ADDRESS); }

    QString name;
    QString address;
};
