#pragma once

#include "common/device_time.h"
#include "common/threads/tick_timer.h"

#include <QDateTime>

#include <chrono>
#include <compare>
#include <map>

/// When a message happened by its device's clock.
struct s_DevTimeStamp {
    QDateTime utc = {}; ///< Invalid when the device's fields form no date.
    bool noTime = false;
    bool tooOld = false;

    void SetFromDeviceTime(const s_bcd_datetime& deviceTime, bool sentNoTime, bool wasTooOld);
    void SetNowUtc(bool sentNoTime, bool wasTooOld);

    bool operator==(const s_DevTimeStamp&) const = default;
};

/// What makes two messages the same event.
struct RepeatKey {
    quint16 number = 0;
    quint8 partition = 0;
    quint16 code = 0;
    quint16 dataWord = 0;
    quint32 contactId = 0;
    quint8 user = 0;

    auto operator<=>(const RepeatKey&) const = default;
};

enum class RepeatVerdict {
    New,
    Repeated,
    MapFull,      ///< New, and could not be remembered.
    TimeWentBack, ///< Older than the remembered one, which it replaces.
};

/// The recently seen messages. A device sends one event over several channels; it must be processed once.
class RepeatMap {
public:
    static constexpr std::size_t kMaxEntries = 100000;

    /// The window counts from the first message of a series, by the device's clock. Without a device time nothing
    /// is a repeat.
    RepeatVerdict RepeatWindowCheck(const RepeatKey& key, const s_DevTimeStamp& stamp,
                                    std::chrono::milliseconds window);
    /// The device has taken back at that time what the message says, so from then on it is new again. A late copy of
    /// the remembered one stays a repeat.
    void EndSeries(const RepeatKey& key, const s_DevTimeStamp& stamp);
    /// Forgets the messages whose window has passed by the station's clock.
    void RemoveExpired();
    std::size_t Size() const { return m_entries.size(); }

private:
    struct Entry {
        s_TickTimer life;
        std::chrono::milliseconds deviceTime;
        std::chrono::milliseconds seriesEnd = std::chrono::milliseconds::max(); ///< By the device's clock.
    };

    std::map<RepeatKey, Entry> m_entries;
};
