#pragma once

#include <QVariantMap>

#include <compare>
#include <cstdint>

class JsonFields;

/// Whether "d", "n", "gr" and "p" are written when they are 0. The receiver omits them, the station writes them.
enum class ZeroKeys { Omit, Write };

/// The address that a device gives for its object. All zero means none.
struct s_object_address {
    std::uint16_t d = 0;  ///< District.
    std::uint32_t n = 0;  ///< Object number.
    std::uint32_t gr = 0; ///< Group.
    std::uint16_t p = 0;  ///< Partition.

    QVariantMap ToVariantMap(ZeroKeys zeroKeys = ZeroKeys::Omit) const;
    /// What is missing or no number reads as 0.
    static s_object_address FromVariantMap(const QVariantMap& map);
    static s_object_address FromFields(JsonFields& fields);

    auto operator<=>(const s_object_address&) const = default;
};

/// The identity of a sending device.
struct s_MessSourceId {
    s_object_address address;
    std::uint64_t IMEIorMAC = 0; ///< 0 when unknown.

    bool IsEmpty() const { return *this == s_MessSourceId{}; }
    /// One flat map: the address keys and, unless it is 0, "IMEIorMAC".
    QVariantMap ToVariantMap(ZeroKeys zeroKeys = ZeroKeys::Omit) const;
    /// What is missing or no number reads as 0.
    static s_MessSourceId FromVariantMap(const QVariantMap& map);
    static s_MessSourceId FromFields(JsonFields& fields);

    auto operator<=>(const s_MessSourceId&) const = default;
};

uint qHash(const s_object_address& address, uint seed = 0);
uint qHash(const s_MessSourceId& identity, uint seed = 0);
