#include "station/runtime/sound/sound_output.h"

#include "platform/program_log.h"

#include <QMediaPlayer>
#include <QUrl>

#include <map>

namespace {

class MediaOutput : public SoundOutput {
public:
    void Play(const QString& path) override
    {
        std::erase_if(m_players, [](const auto& entry) { return !IsPlaying(entry.second); });
        // A fresh player every time: the file may have been replaced, or a sound device plugged in.
        const auto [entry, isNew] = m_players.try_emplace(path);
        if (!isNew)
            return;
        entry->second.setMedia(QUrl::fromLocalFile(path));
        entry->second.play();
    }

    void Close(const QString& path) override { m_players.erase(path); }

private:
    static bool IsPlaying(const QMediaPlayer& player)
    {
        return player.state() == QMediaPlayer::PlayingState && player.error() == QMediaPlayer::NoError;
    }

    std::map<QString, QMediaPlayer> m_players;
};

} // namespace

std::unique_ptr<SoundOutput> MakeMediaOutput()
{
    // Without a sound server the media library complains at every sound, and the reminder sounds every three seconds.
    platform::LogNoRepeatsOfThisThread();
    return std::make_unique<MediaOutput>();
}
