#include "station/core/records/repeat_window.h"

#include "platform/time/clock.h"

void s_DevTimeStamp::SetFromDeviceTime(const s_bcd_datetime& deviceTime, bool sentNoTime, bool wasTooOld)
{
    *this = {BcdDateTimeToUtc(deviceTime), sentNoTime, wasTooOld};
}

void s_DevTimeStamp::SetNowUtc(bool sentNoTime, bool wasTooOld)
{
    *this = {platform::UtcNow(), sentNoTime, wasTooOld};
}
