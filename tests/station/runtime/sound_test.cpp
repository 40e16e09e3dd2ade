#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/runtime/sound/sound_player.h"
#include "station/runtime/sound/tones.h"
#include "tests/station/runtime/runtime_test.h"
#include "tests/support/idle_threads.h"

#include <QFile>

#include <future>

namespace {

QString SoundFile(const QString& name, const QByteArray& content = ReminderWav())
{
    const QString path = platform::InstallationPath(name);
    EXPECT_TRUE(platform::ReplaceFile(path, content));
    return path;
}

/// A sound system that does not return from its first sound.
struct Hanging : SoundOutput {
    explicit Hanging(std::shared_future<void> released) : end(std::move(released)) {}

    void Play(const QString&) override
    {
        isPlaying = true;
        end.wait();
    }
    void Close(const QString&) override {}

    static inline std::atomic<bool> isPlaying = false;
    const std::shared_future<void> end;
};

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

TEST(SoundPlayer, WhatCouldNotBeHeardIsPlayedOnceMoreWhenTheSoundIsBack)
{
    TestClock clock;
    RecordedSounds sounds;
    SoundPlayer player(sounds.Output());
    const auto playedAfter = [&](std::chrono::milliseconds time) {
        clock.AdvanceInSteps(time, 100ms);
        AwaitIdleThreads();
        return sounds.Commands().count("play alarm.wav");
    };
    sounds.path = platform::SoundPath::NoDevice;
    player.Play(SoundFile("alarm.wav"));
    EXPECT_EQ(playedAfter(10s), 1);
    EXPECT_EQ(player.Path(), platform::SoundPath::NoDevice);
    sounds.path = platform::SoundPath::Works;
    EXPECT_EQ(playedAfter(1min), 2);

    // A server that does not answer would hold up the thread.
    sounds.path = platform::SoundPath::Stuck;
    player.Play(SoundFile("alarm.wav"));
    EXPECT_EQ(playedAfter(10s), 2);
    sounds.path = platform::SoundPath::Works;
    EXPECT_EQ(playedAfter(1min), 3);
}

TEST(SoundPlayer, ASoundSystemThatHangsIsNoticedAndDoesNotHoldUpTheExit)
{
    TestClock clock;
    Hanging::isPlaying = false;
    std::promise<void> release;
    auto player = std::make_unique<SoundPlayer>(
        [released = release.get_future().share()] { return std::make_unique<Hanging>(released); });
    player->Play(SoundFile("alarm.wav"));
    clock.Advance(300ms);
    ASSERT_TRUE(WaitFor([] { return Hanging::isPlaying.load(); }));
    EXPECT_EQ(player->Path(), platform::SoundPath::Works);
    clock.Advance(6s);
    EXPECT_EQ(player->Path(), platform::SoundPath::Stuck);
    player.reset();
    release.set_value();
}

TEST(SoundPlayer, TheSirenReachesTheSoundDevice)
{
    const QString device = platform::InstallationPath("device");
    const QString settings =
        SoundFile("asound.conf", "pcm.nowhere { type null }\n"
                                 "pcm.default { type file, format raw, slave.pcm nowhere, file \"" +
                                     device.toUtf8() + "\" }\n");
    qputenv("ALSA_CONFIG_PATH", settings.toUtf8());
    qputenv("PULSE_SERVER", "none");
    const auto output = MakeMediaOutput();
    output->Play(SoundFile("alarm.wav", SirenWav()));
    EXPECT_TRUE(WaitFor([&] { return QFileInfo(device).size() >= SirenWav().size(); }));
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
