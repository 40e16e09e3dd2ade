#include "platform/instance_lock.h"
#include "platform/quit_signals.h"
#include "platform/serial_ports.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/storage/secret.h"
#include "platform/storage/settings_store.h"
#include "tests/support/pseudo_terminal.h"
#include "tests/support/temp_installation.h"
#include "tests/support/wait_for.h"

#include <QFileInfo>

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

using namespace platform;

namespace {

bool OthersCanRead(const QString& path)
{
    return QFileInfo(path).permissions() & (QFile::ReadGroup | QFile::ReadOther);
}

} // namespace

TEST(Installation, MapsStoredPaths)
{
    EXPECT_EQ(MapStoredPath(R"(c:\zorvan2\\BASE\Zorvan2.fdb)"), InstallationPath("BASE/Zorvan2.fdb"));
    EXPECT_EQ(MapStoredPath(R"(C:\ZORVAN2)"), InstallationFolder());
    for (const char* elsewhere : {R"(C:\ZORVAN22\x)", "d:/copies", R"(\\server\copies\)"})
        EXPECT_EQ(MapStoredPath(elsewhere), "") << elsewhere;
    EXPECT_EQ(MapStoredPath("/srv//copies/"), "/srv/copies/");
    EXPECT_FALSE(OthersCanRead(InstallationPath("BASE")));
}

TEST(Installation, LocksIdentitiesAndSecretsArePerFolder)
{
    InstanceLock first("station");
    InstanceLock second("station");
    ASSERT_EQ(first.Acquire(), InstanceLock::Outcome::Acquired);
    EXPECT_EQ(second.Acquire(), InstanceLock::Outcome::HeldByAnother);
    const QByteArray identity = InstallationIdentity();
    const QString sealed = *ProtectSecret("пароль");
    {
        const TempInstallation neighbour;
        EXPECT_EQ(InstanceLock("station").Acquire(), InstanceLock::Outcome::Acquired);
        EXPECT_NE(InstallationIdentity(), identity);
        ASSERT_TRUE(ProtectSecret("его пароль"));
        EXPECT_FALSE(UnprotectSecret(sealed));
    }
    first.Release();
    EXPECT_EQ(second.Acquire(), InstanceLock::Outcome::Acquired);
    EXPECT_EQ(*UnprotectSecret(sealed), "пароль");
}

TEST(Secret, OnlyAnUntouchedSealedTextOpens)
{
    EXPECT_EQ(*UnprotectSecret(*ProtectSecret("")), "");
    EXPECT_FALSE(OthersCanRead(InstallationPath("secret.key")));

    QString sealed = *ProtectSecret("quiet");
    sealed[20] = sealed[20] == 'A' ? 'B' : 'A';
    EXPECT_FALSE(UnprotectSecret(sealed));
    EXPECT_FALSE(UnprotectSecret("typed in the clear"));

    EXPECT_TRUE(LooksSealed(sealed) && LooksSealed(*ProtectSecret("")));
    EXPECT_FALSE(LooksSealed("ZorvanLinkKey001") || LooksSealed("a pass phrase that is longer than a sealed text"));
}

TEST(SettingsStore, KeepsKindsApartAndIgnoresCase)
{
    const s_RegistryKey key(R"(SOFTWARE\_Zorvan2_Settings\VARS\)");
    EXPECT_FALSE(key.Exists());
    const QString awkward = " @Иванов, \"№1\"; a=b\\\n";
    ASSERT_TRUE(key.WriteString("Name", awkward) && key.WriteString("Empty", "") && key.WriteDword("Rows", 258) &&
                key.WriteBinary("Pair", QByteArray(2, 1)));

    const s_RegistryKey same(R"(software\_zorvan2_settings\vars)");
    EXPECT_TRUE(same.Exists());
    EXPECT_EQ(same.ReadString("NAME"), awkward);
    EXPECT_EQ(same.ReadString("Empty"), "");
    EXPECT_EQ(same.ReadByte("Rows"), 2);
    EXPECT_EQ(same.ReadBinary("Pair"), QByteArray(2, 1));
    EXPECT_EQ(same.ReadByte("Pair"), std::nullopt);
    EXPECT_EQ(same.ReadDword("Name"), std::nullopt);
    EXPECT_EQ(same.ReadString("Absent"), std::nullopt);
}

TEST(Files, ReplaceAndReadReportTheirFailures)
{
    const QString path = InstallationPath("config.json");
    ASSERT_TRUE(ReplaceFile(path, "old"));
    ASSERT_TRUE(ReplaceFile(path, "newer", FileAccess::OwnerOnly));
    EXPECT_EQ(*ReadFile(path), "newer");
    EXPECT_FALSE(OthersCanRead(path));

    EXPECT_FALSE(ReadFile(path, 4));
    const Status failed = ReplaceFile(path + "/below-a-file", "x");
    EXPECT_FALSE(failed);
    EXPECT_TRUE(failed.Reason().contains(path));
}

TEST(SerialPorts, NamesBecomeDevicePaths)
{
    EXPECT_EQ(SerialPortPath("com12"), "/dev/ttyS11");
    EXPECT_EQ(SerialPortPath("ttyUSB0"), "/dev/ttyUSB0");
    EXPECT_FALSE(SerialPortExists(""));

    PseudoTerminal line;
    EXPECT_TRUE(SerialPortExists(line.PortName()));
    line.Unplug();
    EXPECT_FALSE(SerialPortExists(line.PortName()));
}

TEST(QuitSignals, ArriveOnTheEventLoop)
{
    int asked = 0;
    std::signal(SIGHUP, SIG_DFL);
    const QuitSignals quitSignals([&] { ++asked; });
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
        asked = 0;
        std::raise(signal);
        EXPECT_EQ(asked, 0);
        EXPECT_TRUE(WaitFor([&] { return asked == 1; }));
    }
}

TEST(QuitSignals, LeaveAProgramUnderNohupRunning)
{
    int asked = 0;
    std::signal(SIGHUP, SIG_IGN);
    const QuitSignals quitSignals([&] { ++asked; });
    std::raise(SIGHUP);
    RunEventsFor(std::chrono::milliseconds(50));
    EXPECT_EQ(asked, 0);
}

TEST(FullDisk, IsReportedAndCostsNoFileItsContent)
{
    const QString path = InstallationPath("document");
    const s_RegistryKey key("key");
    ASSERT_TRUE(ReplaceFile(path, "old"));
    ASSERT_TRUE(key.WriteString("name", "old"));
    const QByteArray store = *ReadFile(InstallationPath("registry.ini"));

    rlimit usual{};
    ::getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit twoBytes{2, usual.rlim_max};
    const rlimit oneBlock{4096, usual.rlim_max}; // It would go to the lock file of the store.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    ::setrlimit(RLIMIT_FSIZE, &twoBytes);
    const Status replaced = ReplaceFile(path, "new");
    bool stored = key.WriteString("name", "new");
    ::setrlimit(RLIMIT_FSIZE, &oneBlock);
    stored |= key.WriteString("name", "new");
    ::setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);

    EXPECT_FALSE(replaced);
    EXPECT_EQ(*ReadFile(path), "old");
    EXPECT_FALSE(stored);
    EXPECT_EQ(*ReadFile(InstallationPath("registry.ini")), store);
}
