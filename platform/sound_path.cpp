#include "platform/sound_path.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>

#include <pulse/ext-stream-restore.h>
#include <pulse/pulseaudio.h>

#include <algorithm>
#include <memory>

namespace platform {
namespace {

/// A sound server makes this one where the computer has no device.
constexpr auto kDummySink = "auto_null";

/// The volume keys' last step above zero is fainter still. Of a siren's 32,768 levels eight are left here.
constexpr pa_volume_t kFaintest = PA_VOLUME_NORM / 16;

struct Inquiry {
    bool hasDevice = false;
    bool isMuted = false;
    bool isRemembered = false; ///< What the mixer was told about this program.
    bool isProgramMuted = false;
    bool isAnswered = false;
};

bool IsInaudible(const pa_cvolume& volume)
{
    return pa_cvolume_max(&volume) <= kFaintest;
}

/// PipeWire tells what its mixer remembers of this program only by the sounds that are open. The last is the newest.
void OnOpenSound(pa_context* /*server*/, const pa_sink_input_info* sound, int /*end*/, void* inquiry)
{
    auto& found = *static_cast<Inquiry*>(inquiry);
    if (!sound) {
        found.isMuted |= found.isProgramMuted;
        found.isAnswered = true;
    } else if (pa_proplist_gets(sound->proplist, PA_PROP_APPLICATION_NAME) == QCoreApplication::applicationName()) {
        found.isProgramMuted = sound->mute || (sound->has_volume && IsInaudible(sound->volume));
    }
}

/// PulseAudio keeps what its mixer was last told about this program for ever, also over a restart.
void OnRememberedStream(pa_context* server, const pa_ext_stream_restore_info* stream, int /*end*/, void* inquiry)
{
    static const QByteArray ours = "sink-input-by-application-name:" + QCoreApplication::applicationName().toUtf8();
    auto& found = *static_cast<Inquiry*>(inquiry);
    if (!stream && !found.isRemembered) {
        pa_operation_unref(pa_context_get_sink_input_info_list(server, OnOpenSound, inquiry));
    } else if (!stream) {
        found.isAnswered = true;
    } else if (stream->name == ours) {
        found.isRemembered = true;
        found.isMuted |= stream->mute || (pa_cvolume_valid(&stream->volume) && IsInaudible(stream->volume));
    }
}

void OnSink(pa_context* server, const pa_sink_info* sink, int /*end*/, void* inquiry)
{
    auto& found = *static_cast<Inquiry*>(inquiry);
    if (sink) {
        found.hasDevice = qstrcmp(sink->name, kDummySink) != 0;
        found.isMuted = sink->mute || IsInaudible(sink->volume);
    } else {
        pa_operation_unref(pa_ext_stream_restore_read(server, OnRememberedStream, inquiry));
    }
}

bool HasSoundCard()
{
    const auto devices = QDir("/dev/snd").entryInfoList({"pcm*p"}, QDir::System);
    return std::ranges::any_of(devices, &QFileInfo::isWritable);
}

} // namespace

SoundPath FindSoundPath(std::chrono::milliseconds patience)
{
    const std::unique_ptr<pa_mainloop, decltype(&pa_mainloop_free)> loop(pa_mainloop_new(), &pa_mainloop_free);
    const std::unique_ptr<pa_context, decltype(&pa_context_unref)> server(
        pa_context_new(pa_mainloop_get_api(loop.get()), qUtf8Printable(QCoreApplication::applicationName())),
        &pa_context_unref);

    Inquiry inquiry;
    const QDeadlineTimer deadline(patience);
    pa_context_connect(server.get(), nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr);
    for (bool asked = false; !inquiry.isAnswered;) {
        const pa_context_state_t state = pa_context_get_state(server.get());
        if (!PA_CONTEXT_IS_GOOD(state))
            return HasSoundCard() ? SoundPath::Works : SoundPath::NoDevice;
        if (state == PA_CONTEXT_READY && !std::exchange(asked, true))
            pa_operation_unref(pa_context_get_sink_info_by_name(server.get(), "@DEFAULT_SINK@", OnSink, &inquiry));

        const qint64 left = deadline.remainingTimeNSecs() / 1000;
        if (left <= 0)
            return SoundPath::Stuck;
        if (pa_mainloop_prepare(loop.get(), static_cast<int>(left)) >= 0 && pa_mainloop_poll(loop.get()) >= 0)
            pa_mainloop_dispatch(loop.get());
    }
    pa_context_disconnect(server.get());
    if (!inquiry.hasDevice)
        return SoundPath::NoDevice;
    return inquiry.isMuted ? SoundPath::Muted : SoundPath::Works;
}

} // namespace platform
