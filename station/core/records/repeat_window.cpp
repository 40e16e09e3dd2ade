#include "station/core/records/repeat_window.h"

#include "platform/time/clock.h"

namespace {

/// All invalid times count as one moment, so a device with a broken clock repeats until its entry expires.
std::chrono::milliseconds DeviceTimeOf(const s_DevTimeStamp& stamp)
{
    return std::chrono::milliseconds(stamp.utc.isValid() ? stamp.utc.toMSecsSinceEpoch() : 0);
}

} // namespace

void s_DevTimeStamp::SetFromDeviceTime(const s_bcd_datetime& deviceTime, bool sentNoTime, bool wasTooOld)
{
    *this = {BcdDateTimeToUtc(deviceTime), sentNoTime, wasTooOld};
}

void s_DevTimeStamp::SetNowUtc(bool sentNoTime, bool wasTooOld)
{
    *this = {platform::UtcNow(), sentNoTime, wasTooOld};
}

RepeatVerdict RepeatMap::RepeatWindowCheck(const RepeatKey& key, const s_DevTimeStamp& stamp,
                                           std::chrono::milliseconds window)
{
    if (stamp.noTime)
        return RepeatVerdict::New;

    const std::chrono::milliseconds deviceTime = DeviceTimeOf(stamp);
    const Entry fresh{s_TickTimer(window), deviceTime};
    const auto known = m_entries.find(key);
    if (known == m_entries.end()) {
        if (m_entries.size() >= kMaxEntries)
            return RepeatVerdict::MapFull;
        m_entries.emplace(key, fresh);
        return RepeatVerdict::New;
    }

    const auto difference = deviceTime - known->second.deviceTime;
    if (difference >= 0ms && difference < window && deviceTime < known->second.seriesEnd)
        return RepeatVerdict::Repeated;
    known->second = fresh;
    return difference < 0ms ? RepeatVerdict::TimeWentBack : RepeatVerdict::New;
}

void RepeatMap::EndSeries(const RepeatKey& key, const s_DevTimeStamp& stamp)
{
    if (const auto known = m_entries.find(key); known != m_entries.end())
        known->second.seriesEnd = std::min(known->second.seriesEnd, DeviceTimeOf(stamp));
}

void RepeatMap::RemoveExpired()
{
    std::erase_if(m_entries, [](const auto& entry) { return entry.second.life.IsExpired(); });
}
