#include "station/runtime/sound/sound_output.h"

#include "platform/program_log.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/runtime/sound/tones.h"

#include <QDebug>
#include <QFile>
#include <QMediaPlayer>
#include <QUrl>

#include <map>

namespace {

/// Sounds in place of a file that cannot be played, be it the siren itself.
constexpr auto kSubstituteFile = "siren.wav";

class MediaOutput : public SoundOutput {
public:
    void Play(const QString& path) override
    {
        std::erase_if(m_players, [](const auto& entry) { return !IsPlaying(entry.second); });
        // A fresh player every time: the file may have been replaced, or a sound device plugged in.
        const auto [entry, isNew] = m_players.try_emplace(path);
        if (!isNew)
            return;
        // Queued, because it destroys the player that has failed.
        QObject::connect(
            &entry->second, qOverload<QMediaPlayer::Error>(&QMediaPlayer::error), &m_context,
            [this, path] { PlayInsteadOf(path); }, Qt::QueuedConnection);
        entry->second.setMedia(QUrl::fromLocalFile(path));
        entry->second.play();
    }

    void Close(const QString& path) override { m_players.erase(path); }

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

    static bool IsPlaying(const QMediaPlayer& player)
    {
        return player.state() == QMediaPlayer::PlayingState && player.error() == QMediaPlayer::NoError;
    }

    QObject m_context;
    std::map<QString, QMediaPlayer> m_players;
};

} // namespace

std::unique_ptr<SoundOutput> MakeMediaOutput()
{
    // Without a sound server the media library complains at every sound, and the reminder sounds every three seconds.
    platform::LogNoRepeatsOfThisThread();
    return std::make_unique<MediaOutput>();
}
