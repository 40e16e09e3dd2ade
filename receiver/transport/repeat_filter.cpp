#include "receiver/transport/repeat_filter.h"

#include "common/link_reports.h"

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
    } else {
        // An invalid time on either side gives 0, and so a repeat.
        s_tmf_entry& entry = known->second;
        const std::chrono::milliseconds distance(entry.deviceTime.msecsTo(fresh.deviceTime));
        if (distance < std::min<std::chrono::milliseconds>(interval, entry.takenBackAfter)) {
            message.m_flags |= distance.count() >= 0 ? e_flag_repeat : e_flag_repeat | e_flag_time_back;
            return;
        }
        entry = fresh;
    }
    TakeBackContraries(key, fresh.deviceTime);
}

void CTimeMessageFilter::TakeBackContraries(s_tmf_key key, const QDateTime& deviceTime)
{
    for (const LinkReport contrary : ContraryLinkReports({key.kyrMesCod, key.dataWord})) {
        key.kyrMesCod = contrary.code;
        key.dataWord = contrary.data;
        if (const auto known = m_entries.find(key); known != m_entries.end()) {
            s_tmf_entry& entry = known->second;
            entry.takenBackAfter =
                std::min(entry.takenBackAfter, std::chrono::milliseconds(entry.deviceTime.msecsTo(deviceTime)));
        }
    }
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
