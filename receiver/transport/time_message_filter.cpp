#include "receiver/transport/time_message_filter.h"

namespace {

std::optional<std::chrono::milliseconds> DeviceTimeOf(const s_decoded_six_bytes& record)
{
    const QDateTime time = BcdDateTimeToUtc(record.CONT.time_dev_utc);
    return time.isValid() ? std::optional<std::chrono::milliseconds>(time.toMSecsSinceEpoch()) : std::nullopt;
}

AlarmAttributes KeyOf(const s_decoded_six_bytes& record)
{
    AlarmAttributes key = record.CONT.atr;
    const s_object_address sent = key.uniqnum.address;
    key.uniqnum = {.address = {.n = sent.n, .p = std::max<quint16>(sent.p, 1)}};
    return key;
}

} // namespace

std::vector<s_received_message_item> CTimeMessageFilter::CheckRepeat(s_received_message_item& message,
                                                                     std::chrono::seconds interval)
{
    const s_decoded_six_bytes& record = message.m_record;
    const AlarmAttributes key = KeyOf(record);
    auto result =
        m_filter.Check({key, DeviceTimeOf(record), OriginOf(record), ReportedStateOf(key)}, interval, message);
    switch (result.verdict) {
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
    return std::move(result.lastWords);
}
