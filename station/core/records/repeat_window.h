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
