#include "receiver/transport/repeat_filter.h"

#include <QHash>

void CTimeMessageFilter::CheckRepeat(s_received_message_item& message, std::chrono::seconds interval)
{
    const s_tmf_key key = KeyOf(message.m_record);
    const s_tmf_entry fresh{s_TickTimer(interval), BcdDateTimeToUtc(message.m_record.CONT.time_dev_utc)};

    const auto known = m_entries.find(key);
    if (known == m_entries.end()) {
        if (m_entries.size() < kMaxEntries)
            m_entries.emplace(key, fresh);
        else
            message.m_flags |= e_flag_tmf_full;
        return;
    }

    // An invalid time on either side gives 0, and so a repeat.
    const std::chrono::milliseconds distance(known->second.deviceTime.msecsTo(fresh.deviceTime));
    if (distance >= interval)
        known->second = fresh;
    else if (distance.count() >= 0)
        message.m_flags |= e_flag_repeat;
    else
        message.m_flags |= e_flag_repeat | e_flag_time_back;
}

void CTimeMessageFilter::RemoveExpired()
{
    std::erase_if(m_entries, [](const auto& entry) { return entry.second.lifetime.IsExpired(); });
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
