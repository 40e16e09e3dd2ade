#include "common/device_identity.h"

#include "common/text/json_fields.h"

QVariantMap s_object_address::ToVariantMap(ZeroKeys zeroKeys) const
{
    QVariantMap map;
    for (const auto& [key, value] : {std::pair<const char*, uint>{"d", d}, {"n", n}, {"gr", gr}, {"p", p}}) {
        if (value != 0 || zeroKeys == ZeroKeys::Write)
            map.insert(key, value);
    }
    return map;
}

s_object_address s_object_address::FromVariantMap(const QVariantMap& map)
{
    JsonFields fields(map);
    return FromFields(fields);
}

s_object_address s_object_address::FromFields(JsonFields& fields)
{
    s_object_address address;
    fields.Read("d", address.d);
    fields.Read("n", address.n);
    fields.Read("gr", address.gr);
    fields.Read("p", address.p);
    return address;
}

QVariantMap s_MessSourceId::ToVariantMap(ZeroKeys zeroKeys) const
{
    QVariantMap map = address.ToVariantMap(zeroKeys);
    if (IMEIorMAC != 0)
        map.insert("IMEIorMAC", qulonglong(IMEIorMAC));
    return map;
}

s_MessSourceId s_MessSourceId::FromVariantMap(const QVariantMap& map)
{
    JsonFields fields(map);
    return FromFields(fields);
}

s_MessSourceId s_MessSourceId::FromFields(JsonFields& fields)
{
    return {s_object_address::FromFields(fields), fields.Optional<std::uint64_t>("IMEIorMAC").value_or(0)};
}

uint qHash(const s_object_address& address, uint seed)
{
    return address.d ^ address.n ^ address.gr ^ address.p ^ seed;
}

uint qHash(const s_MessSourceId& identity, uint seed)
{
    return qHash(identity.address, seed) ^ uint(identity.IMEIorMAC) ^ uint(identity.IMEIorMAC >> 31);
}
