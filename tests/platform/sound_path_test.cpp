#include "platform/sound_path.h"
#include "tests/support/wait_for.h"

#include <QCoreApplication>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <csignal>

using namespace std::chrono_literals;
using platform::SoundPath;

namespace {

SoundPath Found()
{
    return platform::FindSoundPath(20s);
}

class SoundServer {
public:
    explicit SoundServer(const QString& device)
    {
        const QString socket = m_folder.filePath("socket");
        qputenv("PULSE_SERVER", "unix:" + socket.toUtf8());
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        for (const char* name : {"HOME", "XDG_RUNTIME_DIR", "PULSE_RUNTIME_PATH"})
            environment.insert(name, m_folder.path());
        m_process.setProcessEnvironment(environment);
        m_process.start("pulseaudio", {"-n", "--daemonize=no", "--use-pid-file=no", "--exit-idle-time=-1", "-L", device,
                                       "-L", "module-native-protocol-unix auth-anonymous=1 socket=" + socket});
        EXPECT_TRUE(WaitFor([&] { return QFile::exists(socket); }));
    }
    ~SoundServer()
    {
        m_process.kill();
        m_process.waitForFinished();
    }

    void SendSignal(int signal) { ::kill(static_cast<pid_t>(m_process.processId()), signal); }

private:
    QTemporaryDir m_folder{"/tmp/sound-XXXXXX"};
    QProcess m_process;
};

/// In the mixer, which may remember it after the program's end. `stream` counts those that the server has played.
SoundPath MuteProgram(const QString& name, int stream)
{
    QProcess player;
    player.start("pacat", {"--client-name=" + name, "/dev/zero"});
    EXPECT_TRUE(WaitFor([&] {
        return QProcess::execute("pactl", {"set-sink-input-mute", QString::number(stream), "1"}) == 0;
    }));
    const SoundPath whilePlaying = Found();
    player.kill();
    player.waitForFinished();
    return whilePlaying;
}

TEST(SoundPath, SaysWhyNothingWouldBeHeard)
{
    if (QStandardPaths::findExecutable("pulseaudio").isEmpty())
        GTEST_SKIP() << "PulseAudio is not installed";
    {
        SoundServer server("module-null-sink sink_name=speaker");
        EXPECT_EQ(Found(), SoundPath::Works);
        ASSERT_EQ(QProcess::execute("pactl", {"set-sink-mute", "speaker", "1"}), 0);
        EXPECT_EQ(Found(), SoundPath::Muted);
        ASSERT_EQ(QProcess::execute("pactl", {"set-sink-mute", "speaker", "0"}), 0);
        for (const auto& [volume, path] : {std::pair("5%", SoundPath::Muted), {"20%", SoundPath::Works}}) {
            ASSERT_EQ(QProcess::execute("pactl", {"set-sink-volume", "speaker", volume}), 0);
            EXPECT_EQ(Found(), path) << volume;
        }
        EXPECT_EQ(MuteProgram(QCoreApplication::applicationName(), 0), SoundPath::Muted);
        ASSERT_EQ(QProcess::execute("pactl", {"load-module", "module-stream-restore"}), 0);
        EXPECT_EQ(MuteProgram("another", 1), SoundPath::Works);
        EXPECT_EQ(Found(), SoundPath::Works);
        MuteProgram(QCoreApplication::applicationName(), 2);
        EXPECT_EQ(Found(), SoundPath::Muted);
        server.SendSignal(SIGSTOP);
        // A busy server may still answer for a moment.
        EXPECT_TRUE(WaitFor([] { return platform::FindSoundPath(1s) == SoundPath::Stuck; }));
        server.SendSignal(SIGCONT);
    }
    const SoundServer withoutDevice("module-always-sink");
    EXPECT_EQ(Found(), SoundPath::NoDevice);
}

} // namespace
