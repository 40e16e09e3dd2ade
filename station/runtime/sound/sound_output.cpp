#include "station/runtime/sound/sound_output.h"

#include "platform/program_log.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/time/clock.h"
#include "station/runtime/sound/tones.h"

#include <QDebug>
#include <QFile>
#include <QUrl>

#include <gst/gst.h>

#include <atomic>
#include <functional>
#include <map>

namespace {

/// Sounds in place of a file that cannot be played, be it the siren itself.
constexpr auto kSubstituteFile = "siren.wav";

/// Longer than any server lets a sound wait for its device.
constexpr auto kStandstill = 10s;
constexpr auto kServerPatience = 5s;

/// A player that neither goes on nor ends, because its sound server has stopped, must not keep the siren from sounding.
class Sound {
public:
    /// `onFailure` gets the reason, once at most, on a thread of the media library.
    Sound(const QString& path, std::function<void(const QString&)> onFailure)
        : m_player(gst_element_factory_make("playbin", nullptr)), m_onFailure(std::move(onFailure))
    {
        if (!m_player) {
            m_onFailure("GStreamer has no playbin");
            return;
        }
        constexpr int kOnlyAudio = 2; // A file of music may hold a picture too.
        g_object_set(m_player, "flags", kOnlyAudio, "uri", QUrl::fromLocalFile(path).toEncoded().constData(), nullptr);
        GstBus* const messages = gst_element_get_bus(m_player);
        gst_bus_set_sync_handler(messages, OnMessage, this, nullptr);
        gst_object_unref(messages);
        gst_element_set_state(m_player, GST_STATE_PLAYING);
    }

    ~Sound()
    {
        if (!m_player)
            return;
        gst_element_set_state(m_player, GST_STATE_NULL);
        gst_object_unref(m_player);
    }

    Q_DISABLE_COPY_MOVE(Sound)

    void NotePosition()
    {
        gint64 position = 0;
        if (m_player && gst_element_query_position(m_player, GST_FORMAT_TIME, &position) &&
            std::exchange(m_position, position) != position)
            m_movedAt = platform::MonotonicNow();
    }

    bool IsPlaying() const { return m_player && !m_ended && platform::MonotonicNow() - m_movedAt < kStandstill; }

    /// The device may sleep, but still has this sound: see FindSoundPath.
    void RestIfEnded()
    {
        if (m_ended)
            gst_element_set_state(m_player, GST_STATE_PAUSED);
    }

private:
    static QString ReasonOf(GstMessage* failure)
    {
        GError* error = nullptr;
        gst_message_parse_error(failure, &error, nullptr);
        const std::unique_ptr<GError, decltype(&g_error_free)> owned(error, &g_error_free);
        return {error->message};
    }

    static GstBusSyncReply OnMessage(GstBus* /*messages*/, GstMessage* message, gpointer sound)
    {
        auto& self = *static_cast<Sound*>(sound);
        const GstMessageType type = GST_MESSAGE_TYPE(message);
        if (type == GST_MESSAGE_EOS)
            self.m_ended = true;
        else if (type == GST_MESSAGE_ERROR && !self.m_ended.exchange(true))
            self.m_onFailure(ReasonOf(message));
        gst_message_unref(message);
        return GST_BUS_DROP;
    }

    GstElement* const m_player;
    const std::function<void(const QString&)> m_onFailure;
    std::atomic<bool> m_ended = false;
    gint64 m_position = 0;
    std::chrono::milliseconds m_movedAt = platform::MonotonicNow();
};

class MediaOutput : public SoundOutput {
public:
    void Play(const QString& path) override
    {
        for (auto& [playing, sound] : m_sounds)
            sound.NotePosition();
        std::erase_if(m_sounds, [](const auto& entry) { return !entry.second.IsPlaying(); });
        // A fresh player every time: the file may have been replaced, or a sound device plugged in.
        m_sounds.try_emplace(path, path, [this, path](const QString& reason) {
            QMetaObject::invokeMethod(
                &m_context, [this, path, reason] { PlayInsteadOf(path, reason); }, Qt::QueuedConnection);
        });
    }

    void Close(const QString& path) override { m_sounds.erase(path); }

    platform::SoundPath Path() override
    {
        const platform::SoundPath path = platform::FindSoundPath(kServerPatience);
        // Not when they end: their last moment would be cut off, and a server that has just stopped would hold up the
        // thread unnoticed.
        if (path != platform::SoundPath::Stuck) {
            for (auto& [playing, sound] : m_sounds)
                sound.RestIfEnded();
        }
        return path;
    }

private:
    void PlayInsteadOf(const QString& path, const QString& reason)
    {
        const QString substitute = platform::InstallationPath(kSubstituteFile);
        if (path == substitute)
            return;
        qWarning().noquote() << "A sound cannot be played:" << path << reason;
        if (QFile::exists(substitute) || platform::ReplaceFile(substitute, SirenWav()))
            Play(substitute);
    }

    QObject m_context; ///< Outlives the sounds, whose ends it hears of.
    std::map<QString, Sound> m_sounds;
};

} // namespace

std::unique_ptr<SoundOutput> MakeMediaOutput()
{
    // Without a sound device every sound fails, and the reminder sounds every three seconds.
    platform::LogNoRepeatsOfThisThread();
    // Where this fails, so do the sounds. Plain gst_init would end the program.
    gst_init_check(nullptr, nullptr, nullptr);
    return std::make_unique<MediaOutput>();
}
