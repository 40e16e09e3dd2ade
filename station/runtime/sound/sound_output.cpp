#include "station/runtime/sound/sound_output.h"

#include "platform/program_log.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/time/clock.h"
#include "station/runtime/sound/tones.h"

#include <QDebug>
#include <QFile>
#include <QMediaPlayer>
#include <QUrl>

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
    void NotePosition()
    {
        if (std::exchange(m_position, player.position()) != m_position)
            m_movedAt = platform::MonotonicNow();
    }

    bool IsPlaying() const
    {
        return player.state() == QMediaPlayer::PlayingState && player.error() == QMediaPlayer::NoError &&
               platform::MonotonicNow() - m_movedAt < kStandstill;
    }

    QMediaPlayer player;

private:
    qint64 m_position = 0;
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
        const auto [entry, isNew] = m_sounds.try_emplace(path);
        if (!isNew)
            return;
        QMediaPlayer& player = entry->second.player;
        // Queued, because it destroys the player that has failed.
        QObject::connect(
            &player, qOverload<QMediaPlayer::Error>(&QMediaPlayer::error), &m_context,
            [this, path] { PlayInsteadOf(path); }, Qt::QueuedConnection);
        player.setMedia(QUrl::fromLocalFile(path));
        player.play();
    }

    void Close(const QString& path) override { m_sounds.erase(path); }

    platform::SoundPath Path() override { return platform::FindSoundPath(kServerPatience); }

private:
    void PlayInsteadOf(const QString& path)
    {
        const QString substitute = platform::InstallationPath(kSubstituteFile);
        if (path == substitute)
            return;
        qWarning().noquote() << "A sound cannot be played:" << path;
        if (QFile::exists(substitute) || platform::ReplaceFile(substitute, SirenWav()))
            Play(substitute);
    }

    QObject m_context;
    std::map<QString, Sound> m_sounds;
};

} // namespace

std::unique_ptr<SoundOutput> MakeMediaOutput()
{
    // Without a sound server the media library complains at every sound, and the reminder sounds every three seconds.
    platform::LogNoRepeatsOfThisThread();
    return std::make_unique<MediaOutput>();
}
