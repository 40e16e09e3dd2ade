#include "station/runtime/sound/tones.h"

#include "common/bytes/byte_io.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int kSampleRate = 22050;
constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kFadeSeconds = 0.01; // A tone that starts or ends at full height clicks.

/// `hertz` and `loudness` (0 to 1) are functions of the time in seconds.
template <typename Pitch, typename Loudness>
QByteArray Tone(double seconds, Pitch hertz, Loudness loudness)
{
    ByteWriter samples;
    double phase = 0;
    for (int index = 0; index < seconds * kSampleRate; ++index) {
        const double time = double(index) / kSampleRate;
        const double fade = std::min({1.0, time / kFadeSeconds, (seconds - time) / kFadeSeconds});
        phase += kTurn * hertz(time) / kSampleRate;
        samples.I16(static_cast<qint16>(std::numeric_limits<qint16>::max() * fade * loudness(time) * std::sin(phase)));
    }
    return samples.Data();
}

QByteArray Chime(double hertz)
{
    return Tone(
        0.25, [hertz](double) { return hertz; }, [](double time) { return 0.6 * std::exp(-10 * time); });
}

QByteArray MonoWav(const QByteArray& samples)
{
    constexpr quint16 kPcm = 1;
    constexpr quint16 kChannels = 1;
    constexpr quint16 kSampleBytes = 2;
    ByteWriter format;
    format.U16(kPcm).U16(kChannels).U32(kSampleRate).U32(kSampleRate * kSampleBytes);
    format.U16(kSampleBytes).U16(kSampleBytes * 8);

    const auto chunk = [](const char* name, const QByteArray& body) {
        return ByteWriter().Bytes(name).U32(body.size()).Bytes(body).Data();
    };
    return chunk("RIFF", "WAVE" + chunk("fmt ", format.Data()) + chunk("data", samples));
}

} // namespace

QByteArray SirenWav()
{
    constexpr double kSweepSeconds = 0.8;
    const auto sweep = [](double time) { return 1000 - 350 * std::cos(kTurn * time / kSweepSeconds); };
    return MonoWav(Tone(2 * kSweepSeconds, sweep, [](double) { return 0.8; }));
}

QByteArray ReminderWav()
{
    return MonoWav(Chime(1319) + Chime(1047));
}
