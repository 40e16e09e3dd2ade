#include "receiver/transport/repeat_filter.h"

#include <QHash>

namespace {

std::optional<std::chrono::milliseconds> DeviceTimeOf(const s_decoded_six_bytes& record)
{
    const QDateTime time = BcdDateTimeToUtc(record.CONT.time_dev_utc);
    return time.isValid() ? std::optional<std::chrono::milliseconds>(time.toMSecsSinceEpoch()) : std::nullopt;
}

} // namespace

void CTimeMessageFilter::CheckRepeat(s_received_message_item& message, std::chrono::seconds interval)
{
    const s_decoded_six_bytes& record = message.m_record;
    const s_tmf_key key = KeyOf(record);
    switch (m_filter.Check({key, DeviceTimeOf(record), OriginOf(record), ReportedStateOf(key)}, interval, message)) {
    case RepeatVerdict::New:
        break;
    case RepeatVerdict::Repeated:
        message.m_flags |= e_flag_repeat;
        break;
    case RepeatVerdict::MapFull:
        message.m_flags |= e_flag_tmf_full;
        break;
    case RepeatVerdict::TimeWentBack:
        message.m_flags |= e_flag_repeat | e_flag_time_back;
        break;
    }
}

CTimeMessageFilter::s_tmf_key CTimeMessageFilter::KeyOf(const s_decoded_six_bytes& record)
{
    s_tmf_key key = record.CONT.atr;
    const s_object_address sent = key.uniqnum.address;
    key.uniqnum = {.address = {.n = sent.n, .p = std::max<quint16>(sent.p, 1)}};
    return key;
}

std::size_t CTimeMessageFilter::s_key_hash::operator()(const s_tmf_key& key) const
{
    const AlarmContactId cid = key.CID_.value_or(AlarmContactId());
    const quint32 fields[] = {
        key.uniqnum.address.n,    key.uniqnum.address.p,   key.kyrMesCod, key.dataWord, key.ZoneNum.value_or(0),
        key.ZoneMask.value_or(0), key.UserNum.value_or(0), cid.code,      cid.group,    cid.userOrZone};
    return qHashBits(fields, sizeof fields);
}
