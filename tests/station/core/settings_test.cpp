#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "platform/storage/settings_store.h"
#include "station/core/settings/settings_documents.h"
#include "station/core/settings/stored_secrets.h"

#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>

#include <gtest/gtest.h>

namespace {

QByteArray Content(const char* file)
{
    return *platform::ReadFile(platform::InstallationPath(file));
}

void Put(const char* file, const QByteArray& content)
{
    ASSERT_TRUE(platform::ReplaceFile(platform::InstallationPath(file), content));
}

s_ProgramSettings Loaded()
{
    s_ProgramSettings settings;
    EXPECT_TRUE(settings.SaveLoadJson(false));
    return settings;
}

TEST(Settings, ComeBackFromDocumentsThatHoldRawTextAndNoSecret)
{
    const QString awkward = R"(Пульт №1 "ёж" C:\путь\)";
    s_ProgramSettings saved;
    saved.m_calltoProgrammString = awkward;
    saved.m_csLogSavePath__.clear();
    saved.m_rescopy_byMaxNumOfFiles = 0;
    saved.m_bSoundOff = true;
    saved.m_client_port = 40000;
    saved.m_technicsFilter = MessFilter_ParseTexts({"101RF", "1F", "11F"});
    saved.m_linkKey = "AnotherLinkKey01";
    saved.SetWorkStation(7);
    saved.SetNetAccount("пост 7", "top'secret");
    ASSERT_TRUE(saved.SaveLoadJson(true));

    const QByteArray both = Content(kCommonSettingsFile) + Content(kNetworkSettingsFile);
    EXPECT_TRUE(both.contains(ToCp1251("Пульт №1")));
    for (const char* absent : {"\\u", "secret", "AnotherLinkKey01", "ZorvanDeviceKey1", "quillfern", "902119"})
        EXPECT_FALSE(both.contains(absent)) << absent;
    const QJsonObject independent = QJsonDocument::fromJson(FromCp1251(Content(kCommonSettingsFile)).toUtf8()).object();
    EXPECT_EQ(independent["m_calltoProgrammString"].toString(), awkward);
    EXPECT_EQ(independent["m_bSoundOff"].toInt(), 1);
    EXPECT_EQ(independent["m_ModemsList.m_UssdAdr_N0"], "");

    const s_ProgramSettings loaded = Loaded();
    EXPECT_EQ(loaded.m_calltoProgrammString, awkward);
    EXPECT_EQ(loaded.m_csLogSavePath__, R"(C:\ZORVAN2\LOG\)");
    EXPECT_EQ(loaded.m_rescopy_byMaxNumOfFiles, 3);
    EXPECT_TRUE(loaded.m_bSoundOff);
    EXPECT_EQ(loaded.m_client_port, 40000);
    EXPECT_EQ(loaded.m_technicsFilter, saved.m_technicsFilter);
    EXPECT_EQ(loaded.m_linkKey, "AnotherLinkKey01");
    EXPECT_EQ(loaded.GetWorkStation(), 7);
    EXPECT_EQ(loaded.GetNetLogin(), "пост#7");
    EXPECT_EQ(loaded.GetNetPassword(), "top#secret");
}

TEST(Settings, AFailedSaveIsReportedAndLeavesTheOldDocuments)
{
    s_ProgramSettings settings;
    ASSERT_TRUE(settings.SaveLoadJson(true));
    const QByteArray before = Content(kCommonSettingsFile) + Content(kNetworkSettingsFile);

    Put("secret.key", "damaged");
    settings.m_bSoundOff = true;
    const Status saved = settings.SaveLoadJson(true);
    EXPECT_FALSE(saved);
    EXPECT_FALSE(saved.Reason().isEmpty());
    EXPECT_EQ(Content(kCommonSettingsFile) + Content(kNetworkSettingsFile), before);
}

TEST(Settings, SecretsOutliveAKeyFileThatIsMissingDamagedOrForeign)
{
    const QString keyFile = platform::InstallationPath("secret.key");
    s_ProgramSettings ours;
    ours.m_linkKey = "AnotherLinkKey01";
    ours.m_databasePassword = QString(44, 'x'); // as long as a sealed text
    ours.SetNetAccount("post", "net");
    ASSERT_TRUE(ours.SaveLoadJson(true));
    const QByteArray key = Content("secret.key");

    for (const QByteArray& other : {QByteArray(), QByteArray("damaged"), QByteArray(32, 'k')}) {
        SCOPED_TRACE(other.toStdString());
        other.isEmpty() ? void(QFile::remove(keyFile)) : Put("secret.key", other);
        s_ProgramSettings locked = Loaded();
        locked.SetNetAccount("other", locked.GetNetPassword());
        EXPECT_TRUE(locked.SaveLoadJson(true));
        EXPECT_EQ(QFile::exists(keyFile), !other.isEmpty());

        Put("secret.key", key);
        s_ProgramSettings back = Loaded();
        EXPECT_EQ(back.m_linkKey, ours.m_linkKey);
        EXPECT_EQ(back.m_databasePassword, ours.m_databasePassword);
        EXPECT_EQ(back.GetNetPassword(), "net");
        EXPECT_EQ(back.GetNetLogin(), "other");
    }
}

TEST(Settings, TheDefaultsMakeNoKeyFileInPlaceOfTheMissingOne)
{
    s_ProgramSettings settings;
    settings.SetNetAccount("post", "net");
    ASSERT_TRUE(settings.SaveLoadJson(true));
    const QByteArray key = Content("secret.key");
    ASSERT_TRUE(QFile::remove(platform::InstallationPath("secret.key")));

    settings = Loaded();
    settings.SetDefaults();
    ASSERT_TRUE(settings.SaveLoadJson(true));
    EXPECT_FALSE(QFile::exists(platform::InstallationPath("secret.key")));

    Put("secret.key", key);
    EXPECT_EQ(Loaded().GetNetPassword(), "");
    EXPECT_EQ(Loaded().m_linkKey, kDefaultLinkKey);
}

TEST(Settings, AfterTheLossOfTheKeyFileNewValuesAreTakenOneByOne)
{
    ASSERT_TRUE(s_ProgramSettings().SaveLoadJson(true));
    ASSERT_TRUE(QFile::remove(platform::InstallationPath("secret.key")));
    s_ProgramSettings settings = Loaded();
    settings.SetNetAccount("post", "given");
    ASSERT_TRUE(settings.SaveLoadJson(true));
    settings = Loaded();
    EXPECT_EQ(settings.GetNetPassword(), "given");
    EXPECT_TRUE(settings.IsLocked(settings.m_linkKey));

    Put(kCommonSettingsFile, R"({"m_linkKey":"TypedInTheClear1"})");
    ASSERT_TRUE(Loaded().SaveLoadJson(true));
    EXPECT_FALSE(Content(kCommonSettingsFile).contains("TypedInTheClear1"));
    EXPECT_EQ(Loaded().m_linkKey, "TypedInTheClear1");
}

TEST(Settings, APasswordThatWindowsHasProtectedIsAskedForOnAClientAndDroppedOnAServer)
{
    for (const int workstation : {1, 2}) {
        Put(kNetworkSettingsFile,
            QString(R"({"m_byWorkStation":%1, "_Login_":"post", "_Pass_":"AQAAANCMnd8BFdERjHoAwE/Cl%2="})")
                .arg(workstation)
                .arg(QString(200, 'x'))
                .toLatin1());
        const bool isClient = workstation == 2;
        s_ProgramSettings settings = Loaded();
        EXPECT_EQ(DescribeLockedSecrets(settings), "");
        EXPECT_EQ(IsPasswordLeftBehind(settings), isClient);
        ASSERT_TRUE(settings.SaveLoadJson(true));
        EXPECT_EQ(Content(kNetworkSettingsFile).contains("AQAAANCMnd8B"), isClient);

        settings.SetNetAccount("post", "given");
        ASSERT_TRUE(settings.SaveLoadJson(true));
        EXPECT_EQ(Loaded().GetNetPassword(), "given");
    }
}

TEST(Settings, ADocumentThatCannotBeReadLocksItsSecretsAndIsNeverReplaced)
{
    ASSERT_TRUE(s_ProgramSettings().SaveLoadJson(true));
    const QByteArray good = Content(kCommonSettingsFile);
    for (const QByteArray& damaged : {QByteArray(), QByteArray("[1]"), QByteArray(good).replace(",", ",,")}) {
        Put(kCommonSettingsFile, damaged);
        s_ProgramSettings settings = Loaded();
        EXPECT_TRUE(settings.IsLocked(settings.m_linkKey) && settings.IsLocked(settings.m_databasePassword));
        EXPECT_TRUE(DescribeLockedSecrets(settings).contains(platform::InstallationPath(kCommonSettingsFile)));

        // The file is mended while the program runs, which then ends.
        Put(kCommonSettingsFile, good);
        settings.SetWorkStation(9);
        EXPECT_FALSE(settings.SaveLoadJson(true));
        EXPECT_EQ(Content(kCommonSettingsFile), good);
        EXPECT_EQ(Loaded().GetWorkStation(), 9);
        EXPECT_FALSE(Loaded().IsLocked(kDefaultLinkKey));
    }
}

TEST(Settings, AWorkstationKeepsItsNumberWhenTheNetworkDocumentIsDamaged)
{
    const std::pair<const char*, int> cases[] = {
        {R"({"_Login_" : "post" "m_byWorkStation" : 7})", 7},
        {R"({"m_byWorkStation" : "7", "_Login_" : "post"})", 7},
        {R"({"m_byWorkStation" : 1,)", 1},
        {R"({"_Login_" : "post)", 0},
        {R"({"m_byWorkStation" : 0})", 0},
        {"", 0},
    };
    for (const auto& [text, number] : cases) {
        Put(kNetworkSettingsFile, text);
        s_ProgramSettings settings;
        const DocumentFaults faults = LoadSettingsDocuments(settings);
        EXPECT_EQ(faults.isWorkstationLost ? 0 : settings.GetWorkStation(), number) << text;
        EXPECT_EQ(faults.unread.size() + faults.mistyped.size(), 1) << text;
    }
}

TEST(Settings, ADamagedDocumentIsKeptWhenASaveReplacesIt)
{
    const std::pair<const char*, QByteArray> cases[] = {
        {kCommonSettingsFile, R"({"m_wChopNum":"1", "m_25server_TCP_port":5000})"},
        {kNetworkSettingsFile, R"({"m_byWorkStation":"7", "_Login_":"post7"})"},
    };
    for (const auto& [file, damaged] : cases) {
        EXPECT_FALSE(platform::ReadFile(platform::InstallationPath("settings_zv3network.json.bad")));
        Put(file, damaged);
        for (int save = 0; save < 2; ++save) {
            ASSERT_TRUE(Loaded().SaveLoadJson(true));
            EXPECT_EQ(Content(QByteArray(file).append(".bad")), damaged);
        }
    }

    // The next slip must not cost the only good copy.
    const QByteArray secondSlip = R"({"m_byWorkStation":"8"})";
    Put(kNetworkSettingsFile, secondSlip);
    s_ProgramSettings settings;
    const DocumentFaults faults = LoadSettingsDocuments(settings);
    const QString copy = platform::InstallationPath("settings_zv3network.json.2.bad");
    EXPECT_TRUE(faults.mistyped.at(kNetworkSettingsFile).contains(copy));
    for (int save = 0; save < 2; ++save)
        ASSERT_TRUE(settings.SaveLoadJson(true));
    EXPECT_EQ(Content("settings_zv3network.json.bad"), cases[1].second);
    EXPECT_EQ(Content("settings_zv3network.json.2.bad"), secondSlip);
    EXPECT_EQ(QDir(platform::InstallationFolder()).entryList({"*.bad"}).size(), 3);
}

TEST(Settings, TheNetworkDocumentIsWrittenWhenTheCommonOneCannotBe)
{
    ASSERT_TRUE(QDir().mkpath(platform::InstallationPath(kCommonSettingsFile)));
    s_ProgramSettings settings;
    settings.SetWorkStation(9);
    EXPECT_FALSE(settings.SaveLoadJson(true));
    EXPECT_EQ(Loaded().GetWorkStation(), 9);
}

TEST(Settings, ReadingStopsAtAMistypedNumberButKeepsEarlierValuesAndSecrets)
{
    Put(kCommonSettingsFile, R"({"m_wTMF_4p2_TimeOut":10, "m_bSoundOff":"1", "m_bSoundOff_Siren":1,
                                 "m_AutoAskBalansInfo.m_period":9, "m_databasePassword":"typed in"})");
    Put(kNetworkSettingsFile, R"({"m_byWorkStation":77, "_Pass_":"clear text here", "zebedee":5})");
    const s_ProgramSettings settings = Loaded();
    EXPECT_EQ(settings.Get4p2Timeout(), 21);
    EXPECT_EQ(settings.m_AutoAskBalansInfo.m_period, 0);
    EXPECT_FALSE(settings.m_bSoundOff_Siren);
    EXPECT_EQ(settings.m_databasePassword, "typed in");
    EXPECT_EQ(settings.GetWorkStation(), 0);
    EXPECT_EQ(settings.GetNetPassword(), "clear#text");
    EXPECT_EQ(settings.m_tonnel_port, 11965);
}

TEST(Settings, TheStoreIsReadOnlyInPlaceOfAMissingDocument)
{
    const platform::s_RegistryKey vars(kSettingsStoreVarsKey);
    vars.WriteDword("m_bSoundOff", 1);
    vars.WriteDword("m_25server_TCP_port", 5000);
    vars.WriteDword("m_SMSforR5T.m_ON", 1);
    vars.WriteDword("m_dwdIP_server", 0xC0A8010A);
    vars.WriteString("_Pass_", "old");
    platform::s_RegistryKey(kSettingsStoreKey).WriteString("LastComPortName_new", "COM5");

    const s_ProgramSettings old = Loaded();
    EXPECT_TRUE(old.m_bSoundOff);
    EXPECT_EQ(old.m_25server_TCP_port, 5000);
    EXPECT_FALSE(old.m_SMSforR5T.m_ON);
    EXPECT_EQ(old.m_panelPortName, "COM5");
    EXPECT_EQ(old.m_netClientAddress, "192.168.1.10");
    EXPECT_EQ(old.GetNetPassword(), "old");

    for (const char* useless : {"", "[1]", R"({"m_bSoundOff":1,)"}) {
        Put(kCommonSettingsFile, useless);
        EXPECT_FALSE(Loaded().m_bSoundOff) << useless;
    }
}

TEST(Settings, TheAutoSaveRowFollowsTheJournalLimit)
{
    s_ProgramSettings settings;
    EXPECT_EQ(settings.SetLogLimit(20'000'000, true), 10'000'000U);
    EXPECT_EQ(settings.m_dwdRowsInWatcherGrid, 1000U);

    settings.SetLogLimit(42950);
    EXPECT_EQ(settings.m_dwdLogAutoSaveValue, 42900U);
    settings.UpdateLogAutoSave(40000);
    EXPECT_EQ(settings.m_dwdLogRemainderValue, 40000U);

    settings.SetLogLimit(999);
    EXPECT_EQ(settings.m_dwdLogAutoSaveValue, 950U);
    EXPECT_EQ(settings.m_dwdLogRemainderValue, 475U);
}

TEST(Settings, DefaultsSpareTheSecretsAndTheOutsideServices)
{
    s_ProgramSettings settings;
    settings.m_bSoundOff = settings.m_Cabinet_ison = true;
    settings.m_databasePassword = "ours";
    settings.SetDefaults();
    EXPECT_FALSE(settings.m_bSoundOff);
    EXPECT_TRUE(settings.m_Cabinet_ison);
    EXPECT_EQ(settings.m_databasePassword, "ours");
}

} // namespace
