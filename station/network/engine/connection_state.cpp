#include "station/network/engine/connection_state.h"

#include "common/text/format_text.h"

namespace {

std::uint32_t LampBrightness(const s_TickTimer& activity)
{
    struct Step {
        float fadedBelow;
        std::uint32_t brightness;
    };
    constexpr Step kSteps[] = {{0.3F, 255}, {0.4F, 245}, {0.5F, 230}, {0.6F, 210}, {0.7F, 170}};
    constexpr std::uint32_t kDark = 50;

    const float faded = activity.IsExpired() ? 1.0F : activity.GetProgress();
    for (const Step& step : kSteps) {
        if (faded < step.fadedBelow)
            return step.brightness;
    }
    return kDark;
}

} // namespace

QString ConnectionState::ConnectionText() const
{
    return FormatText("uid %u/ %s:%u <%s>", key, info.address, info.port, info.hostName);
}

QString ConnectionState::TrafficText() const
{
    return FormatText("+%u/-%u", info.bytesReceived, info.bytesSent);
}

QString ConnectionState::TimerText() const
{
    return idle.tail.FormatState("tail") + ' ' + idle.traf.FormatState("traf");
}

std::uint32_t ConnectionState::RateToColour(TrafficDirection direction) const
{
    constexpr int kGreenShift = 8;
    return direction == TrafficDirection::Received ? LampBrightness(receiveActivity) << kGreenShift
                                                   : LampBrightness(sendActivity);
}
