#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/runtime/sound/sound_player.h"
#include "station/runtime/sound/tones.h"
#include "tests/station/runtime/runtime_test.h"

#include <QAudioDecoder>
#include <QFile>

namespace {

QString SoundFile(const QString& name, const QByteArray& content = ReminderWav())
{
    const QString path = platform::InstallationPath(name);
    EXPECT_TRUE(platform::ReplaceFile(path, content));
    return path;
}

} // namespace

TEST(SoundPlayer, ATurnCarriesOutTheLastRequestOfEachFileInTheOrderOfThePaths)
{
    TestClock clock;
    RecordedSounds sounds;
    SoundPlayer player(sounds.Output());
    for (const char* name : {"c.wav", "b.wav", "a.wav", "b.wav"})
        player.Play(SoundFile(name));
    player.Close(SoundFile("c.wav"));
    player.Play(platform::InstallationPath("absent.wav"));

    clock.Advance(300ms);
    ASSERT_TRUE(WaitFor([&] { return sounds.Commands().size() >= 3; }));
    player.Play(SoundFile("late.wav"));
    player.Stop();
    EXPECT_EQ(sounds.Commands(), (QStringList{"play a.wav", "play b.wav", "close c.wav"}));
}

TEST(SoundPlayer, TheMediaLibraryDecodesTheSiren)
{
    QAudioDecoder decoder;
    decoder.setSourceFilename(SoundFile("alarm.wav", SirenWav()));
    decoder.start();
    qint64 microseconds = 0;
    EXPECT_TRUE(WaitFor([&] {
        while (decoder.bufferAvailable())
            microseconds += decoder.read().duration();
        return microseconds > 1'500'000;
    })) << decoder.errorString().toStdString();
}

TEST(SoundPlayer, TheRealOutputSurvivesBrokenFilesAndNeedsNoDevice)
{
    std::atomic<bool> used = false;
    SoundPlayer player([&] {
        used = true;
        return MakeMediaOutput();
    });
    for (int turn = 0; turn < 2; ++turn) {
        player.Play(SoundFile("good.wav"));
        player.Play(SoundFile("broken.mp3", "no sound"));
        ASSERT_TRUE(WaitFor([&] { return used.load(); }));
        RunEventsFor(500ms);
    }
    // The siren sounds in place of the broken file.
    EXPECT_TRUE(WaitFor([] { return QFile::exists(platform::InstallationPath("siren.wav")); }));
    player.Stop();
}
