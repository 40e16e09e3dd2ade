#include "common/alarm_json.h"

#include "common/text/json_fields.h"

namespace {

/// The writer leaves out whatever is false, zero or absent.
void PutIfSet(QVariantMap& map, const char* key, uint value)
{
    if (value != 0)
        map.insert(key, value);
}

template <typename T>
void PutIfSet(QVariantMap& map, const char* key, const std::optional<T>& value)
{
    if (value)
        map.insert(key, uint(*value));
}

void PutIfSet(QVariantMap& map, const char* key, const std::optional<AlarmRelaySource>& source)
{
    if (source)
        map.insert(key, QVariantList{source->first, source->second});
}

QVariantMap ToMap(const AlarmAttributes& atr)
{
    QVariantMap map{{"uniqnum", atr.uniqnum.ToVariantMap()}, {"kyrMesCod", atr.kyrMesCod}};
    if (atr.dataBits != 0)
        map.insert("DtBt_", QVariantList{atr.dataWord, atr.dataBits});
    PutIfSet(map, "ZoneNum", atr.ZoneNum);
    PutIfSet(map, "ZoneMask", atr.ZoneMask);
    PutIfSet(map, "UserNum", atr.UserNum);
    if (const auto& cid = atr.CID_) {
        map.insert("CID_", QVariantList{cid->qualifier, cid->code, cid->group});
        map.insert("CID_user_or_zone", cid->userOrZone);
    }
    if (const auto& info = atr.devinfo_)
        map.insert("devinfo_", QVariantList{info->type, info->versionMajor, info->versionMinor});
    return map;
}

QVariantMap ToMap(const AlarmContent& content)
{
    QVariantMap map{{"atr", ToMap(content.atr)}};
    PutIfSet(map, "pk_rnd", content.pk_rnd);
    PutIfSet(map, "pk_counter", content.pk_counter);
    PutIfSet(map, "time_dev_was_null", content.time_dev_was_null);
    PutIfSet(map, "time_dev_was_old", content.time_dev_was_old);
    if (!content.time_dev_utc.IsEmpty())
        map.insert("time_dev_utc", DevTimeToText(content.time_dev_utc));
    return map;
}

QVariantMap ToMap(const AlarmChannel& channel)
{
    QVariantMap map;
    PutIfSet(map, "CanPRI", channel.CanPRI);
    PutIfSet(map, "CanPER", channel.CanPER);
    PutIfSet(map, "SigLvlRsv", channel.SigLvlRsv);
    PutIfSet(map, "SigLvlGSM", channel.SigLvlGSM);
    PutIfSet(map, "Low4BitsForPID", channel.Low4BitsForPID);
    PutIfSet(map, "PackID", channel.PackID);
    PutIfSet(map, "UDP_IP__", channel.UDP_IP__);
    PutIfSet(map, "UDP_PORT", channel.UDP_PORT);
    PutIfSet(map, "srcRetr_", channel.srcRetr_);
    PutIfSet(map, "srcOrpu_", channel.srcOrpu_);
    PutIfSet(map, "levelForRD", channel.levelForRD);
    return map;
}

template <typename Block>
Block Accept(const Block& block, const JsonFields& fields, OnMistyped onMistyped)
{
    return fields.IsMistyped() && onMistyped == OnMistyped::ResetBlock ? Block{} : block;
}

/// A bad address costs only the address. Nothing when the identity as a whole is unusable.
std::optional<s_MessSourceId> ReadIdentity(const QVariant& value, OnMistyped onMistyped)
{
    JsonFields idFields(value);
    JsonFields addressFields(value);
    s_MessSourceId identity;
    idFields.Read("IMEIorMAC", identity.IMEIorMAC);
    identity.address = Accept(s_object_address::FromFields(addressFields), addressFields, onMistyped);

    const bool isObjectOrMissing = value.isNull() || value.typeId() == QMetaType::QVariantMap;
    if (onMistyped == OnMistyped::ResetBlock && (!isObjectOrMissing || idFields.IsMistyped()))
        return std::nullopt;
    return identity;
}

AlarmAttributes ReadAttributes(const QVariant& value, OnMistyped onMistyped)
{
    JsonFields fields(value);
    const auto identity = ReadIdentity(fields.Member("uniqnum"), onMistyped);
    if (!identity)
        return {};

    AlarmAttributes atr;
    atr.uniqnum = *identity;
    fields.Read("kyrMesCod", atr.kyrMesCod);
    fields.ReadArray("DtBt_", atr.dataWord, atr.dataBits);
    fields.Read("ZoneNum", atr.ZoneNum);
    fields.Read("ZoneMask", atr.ZoneMask);
    fields.Read("UserNum", atr.UserNum);
    if (fields.Has("CID_")) {
        AlarmContactId& cid = atr.CID_.emplace();
        fields.ReadArray("CID_", cid.qualifier, cid.code, cid.group);
        fields.Read("CID_user_or_zone", cid.userOrZone);
    }
    if (fields.Has("devinfo_")) {
        AlarmDeviceInfo& info = atr.devinfo_.emplace();
        fields.ReadArray("devinfo_", info.type, info.versionMajor, info.versionMinor);
    }
    return Accept(atr, fields, onMistyped);
}

AlarmContent ReadContent(const QVariant& value, OnMistyped onMistyped)
{
    JsonFields fields(value);
    AlarmContent content;
    content.atr = ReadAttributes(fields.Member("atr"), onMistyped);
    fields.Read("pk_rnd", content.pk_rnd);
    fields.Read("pk_counter", content.pk_counter);
    fields.Read("time_dev_was_null", content.time_dev_was_null);
    fields.Read("time_dev_was_old", content.time_dev_was_old);
    content.time_dev_utc = DevTimeFromText(fields.Text("time_dev_utc"));
    return Accept(content, fields, onMistyped);
}

std::optional<AlarmRelaySource> ReadRelaySource(JsonFields& fields, const char* key)
{
    AlarmRelaySource source;
    fields.ReadArray(key, source.first, source.second);
    return fields.Has(key) ? std::optional(source) : std::nullopt;
}

AlarmChannel ReadChannel(const QVariant& value, OnMistyped onMistyped)
{
    JsonFields fields(value);
    AlarmChannel channel;
    fields.Read("CanPRI", channel.CanPRI);
    fields.Read("CanPER", channel.CanPER);
    fields.Read("SigLvlRsv", channel.SigLvlRsv);
    fields.Read("SigLvlGSM", channel.SigLvlGSM);
    fields.Read("Low4BitsForPID", channel.Low4BitsForPID);
    fields.Read("PackID", channel.PackID);
    fields.Read("UDP_IP__", channel.UDP_IP__);
    fields.Read("UDP_PORT", channel.UDP_PORT);
    channel.srcRetr_ = ReadRelaySource(fields, "srcRetr_");
    channel.srcOrpu_ = ReadRelaySource(fields, "srcOrpu_");
    fields.Read("levelForRD", channel.levelForRD);
    return Accept(channel, fields, onMistyped);
}

bool ReadLowestBit(JsonFields& fields, const char* key)
{
    return (fields.Optional<std::uint8_t>(key).value_or(0) & 1) != 0;
}

} // namespace

QVariantMap ToJsonMap(const s_decoded_six_bytes& record, AlarmJsonForm form)
{
    QVariantMap map{{"HDR", record.HDR}, {"CONT", ToMap(record.CONT)}, {"CHAN", ToMap(record.CHAN)}};
    PutIfSet(map, "bIsCorrect", record.bIsCorrect);
    PutIfSet(map, "CF_Shser", record.CF_Shser);
    PutIfSet(map, "MODEM_REG", record.MODEM_REG);
    PutIfSet(map, "IsNewMes", record.IsNewMes);
    PutIfSet(map, "noFeedBack", record.noFeedBack);
    if (form == AlarmJsonForm::Full)
        map.insert("m_AdminPassw_fromIPReceiver", record.m_AdminPassw_fromIPReceiver);
    return map;
}

QByteArray ToJsonText(const s_decoded_six_bytes& record, AlarmJsonForm form)
{
    return ToCompactJson(ToJsonMap(record, form));
}

s_decoded_six_bytes FromJsonMap(const QVariant& map, OnMistyped onMistyped)
{
    JsonFields fields(map);
    s_decoded_six_bytes record;
    record.bIsCorrect = ReadLowestBit(fields, "bIsCorrect");
    record.CF_Shser = ReadLowestBit(fields, "CF_Shser");
    record.MODEM_REG = ReadLowestBit(fields, "MODEM_REG");
    record.IsNewMes = ReadLowestBit(fields, "IsNewMes");
    record.noFeedBack = ReadLowestBit(fields, "noFeedBack");
    fields.Read("m_AdminPassw_fromIPReceiver", record.m_AdminPassw_fromIPReceiver);
    fields.Read("HDR", record.HDR);
    record.CONT = ReadContent(fields.Member("CONT"), onMistyped);
    record.CHAN = ReadChannel(fields.Member("CHAN"), onMistyped);
    return Accept(record, fields, onMistyped);
}

s_decoded_six_bytes FromJsonText(const QByteArray& text, OnMistyped onMistyped)
{
    return FromJsonMap(ParseJsonVariant(text), onMistyped);
}
