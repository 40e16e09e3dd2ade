#include "receiver/settings/security_rule.h"

#include "common/alarm_record.h"
#include "receiver/settings/section_reader.h"

#include <algorithm>

namespace {

QString PartitionKey(size_t index)
{
    return QString("post_t_zone_%1").arg(index + 1);
}

void PutUnlessZero(QVariantMap& map, const QString& key, qint64 number)
{
    if (number != 0)
        map[key] = number;
}

} // namespace

s_cid_user_converter s_cid_user_converter::FromJsonMap(const QVariant& value)
{
    const CSectionReader reader(value);
    s_cid_user_converter converter;
    const QVariantMap pairs = reader.Value("m_code_from_to").toMap();
    for (auto pair = pairs.begin(); pair != pairs.end(); ++pair)
        converter.m_code_from_to[pair.key().toUInt()] = pair.value().toUInt();
    converter.m_ison = reader.Value("m_ison").toBool();
    return converter;
}

QVariantMap s_cid_user_converter::ToJsonMap() const
{
    QVariantMap pairs;
    for (auto pair = m_code_from_to.begin(); pair != m_code_from_to.end(); ++pair)
        pairs[QString::number(pair.key())] = pair.value();

    QVariantMap map;
    if (!pairs.isEmpty())
        map["m_code_from_to"] = pairs;
    if (m_ison)
        map["m_ison"] = true;
    return map;
}

quint16 s_cid_user_converter::Convert(quint16 code) const
{
    return m_ison && code != 0 ? static_cast<quint16>(m_code_from_to.value(code, code)) : code;
}

s_kyrel_security_rule::s_kyrel_security_rule()
{
    groups.ParseNumberRanges("0");
}

std::optional<s_kyrel_security_rule> s_kyrel_security_rule::FromJsonMap(const QVariant& value, quint32 defaultAdminpass)
{
    const CSectionReader reader(value);
    s_kyrel_security_rule rule;
    rule.m_guid = QUuid(reader.Value("m_guid").toString());
    if (rule.m_guid.isNull())
        return std::nullopt;

    rule.adminpass = defaultAdminpass;
    reader.Read("m_name", rule.m_name);
    reader.Read("adminpass", rule.adminpass);
    reader.Read("post_replacegroup_ison", rule.post_replacegroup_ison);
    reader.ReadWithin("post_replacegroup_val", rule.post_replacegroup_val, 0, kMaxReplacementGroup);
    reader.Read("post_replacerazd_ison", rule.post_replacerazd_ison);
    for (size_t i = 0; i < rule.post_t_zone.size(); ++i)
        rule.post_t_zone[i] = std::clamp(reader.Value(PartitionKey(i)).toInt(), 0, kMaxReplacementPartition);
    if (const QVariant groups = reader.Value("groups"); groups.isValid())
        rule.groups.ParseNumberRanges(groups.toString());
    reader.Read("m_num_modif", rule.m_num_modif);
    rule.m_CID_userConverter = s_cid_user_converter::FromJsonMap(reader.Value("m_CID_userConverter"));
    return rule;
}

QVariantMap s_kyrel_security_rule::ToJsonMap() const
{
    QVariantMap map{{"m_guid", m_guid.toString()},
                    {"m_name", m_name},
                    {"adminpass", adminpass},
                    {"groups", groups.NumberRangesToText()}};
    PutUnlessZero(map, "post_replacegroup_ison", post_replacegroup_ison);
    PutUnlessZero(map, "post_replacegroup_val", post_replacegroup_val);
    PutUnlessZero(map, "post_replacerazd_ison", post_replacerazd_ison);
    for (size_t i = 0; i < post_t_zone.size(); ++i)
        PutUnlessZero(map, PartitionKey(i), post_t_zone[i]);
    PutUnlessZero(map, "m_num_modif", m_num_modif);
    if (const QVariantMap converter = m_CID_userConverter.ToJsonMap(); !converter.isEmpty())
        map["m_CID_userConverter"] = converter;
    return map;
}

bool s_kyrel_security_rule::AdmitsGroup(quint32 group) const
{
    return groups.RangesContain(group);
}

void s_kyrel_security_rule::ApplyPostReplace(s_decoded_six_bytes& message) const
{
    s_object_address& address = message.CONT.atr.uniqnum.address;
    if (post_replacegroup_ison)
        address.gr = post_replacegroup_val;

    // Devices of the newer series already number their partitions the way the conversion aims at.
    if (post_replacerazd_ison && !message.CF_Shser && address.p >= 1 && address.p <= kConvertiblePartitions) {
        if (const int replacement = post_t_zone[address.p - 1u]; replacement != 0)
            address.p = static_cast<quint16>(std::clamp(replacement, 0, kMaxReplacementPartition));
    }

    address.n += m_num_modif;
}
