#include "platform/storage/files.h"
#include "receiver/settings/settings.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>

#include <gtest/gtest.h>

namespace {

const QUuid kFirstRule("{11111111-1111-4111-8111-111111111111}");
const QUuid kSecondRule("{22222222-2222-4222-8222-222222222222}");

// In a document, @1 and @2 stand for the two identifiers.
QJsonObject Document(QByteArray text)
{
    text.replace("@1", kFirstRule.toByteArray()).replace("@2", kSecondRule.toByteArray());
    const QJsonDocument document = QJsonDocument::fromJson(text);
    EXPECT_TRUE(document.isObject()) << text.toStdString();
    return document.object();
}

s_settings Read(const QByteArray& text)
{
    return s_settings::FromJsonObject(Document(text));
}

QByteArray Content(const QString& path)
{
    return *platform::ReadFile(path);
}

constexpr auto kFullDocument = R"({
  "Common": {
    "tcp_server": {
      "1": {"ison": true, "port": 5001, "security_guid": "@1"}, "2": {"ison": false, "port": 5002, "security_guid": "@2"},
      "3": {"ison": false, "port": 0, "security_guid": "@2"}, "4": {"ison": false, "port": 0, "security_guid": "@2"},
      "5": {"ison": false, "port": 0, "security_guid": "@2"}, "6": {"ison": true, "port": 65535, "security_guid": "@1"}},
    "udp_server": {
      "1": {"ison": true, "port": 6001, "security_guid": "@2"}, "2": {"ison": false, "port": 0, "security_guid": "@2"},
      "3": {"ison": false, "port": 0, "security_guid": "@2"}, "4": {"ison": true, "port": 6004, "security_guid": "@1"}},
    "fendix4tech_port": 0, "RetrToIpReceiver_host": "reserve", "RetrToIpReceiver_port": 7000,
    "RetrToIpReceiver_ison": 1, "in_tcp_udp_messages_max_count": 500, "m_tmf_x_interval_sec": 45},
  "Zorvan": {"host": "10.0.0.5", "port": 4462},
  "ReaderSources": {},
  "Keys": {"device_key": "0123456789abcdef", "relay_key": "RelayRelayRelay!", "link_key": "LinkLinkLinkLink"},
  "Security": {"m_default_guid": "@2", "default_adminpass": 654321, "list": [
    {"m_guid": "@1", "m_name": "Склады №2", "adminpass": 4294967295, "groups": "1-3,7", "m_num_modif": 4294967295,
     "post_replacegroup_ison": 1, "post_replacegroup_val": 12, "post_replacerazd_ison": 1, "post_t_zone_1": 3,
     "post_t_zone_16": 4, "m_CID_userConverter": {"m_ison": true, "m_code_from_to": {"130": 131, "602": 0}}},
    {"m_guid": "@2", "m_name": "", "adminpass": 0, "groups": ""}]},
  "CID_converter_new_communication": {
    "m_cid_communication_MODE": "m_cid_communication_com", "m_cid_communication_tcp_host": "cid",
    "m_cid_communication_tcp_port": "4000", "m_cid_communication_com_name": "ttyUSB0",
    "m_cid_communication_com_rate": "Baud115200", "m_cid_communication_com_send_int_ms": 50},
  "kyr2000_converter_communication": {
    "m_kyr2000_communication_MODE": "m_kyr2000_communication_tcp", "m_kyr2000_communication_tcp_host": "kyr",
    "m_kyr2000_communication_tcp_port": "4001", "m_kyr2000_communication_com_name": "COM2",
    "m_kyr2000_communication_com_rate": "Baud9600"},
  "CID_converter_new_stream": {
    "m_cid_assemb_prefix": " 7", "m_cid_assemb_par1": "part_old", "m_cid_assemb_par2": "SIMcardID",
    "m_cid_assemb_const18": "", "m_cid_assemb_objnum": 1, "m_cid_assemb_Q": "_1_3", "m_cid_assemb_codeXYZ": 2,
    "m_cid_assemb_partitionGG": 3, "m_cid_assemb_dataCCC": 4, "m_cid_assemb_postfix": "x0dx0a",
    "m_cid_options_resend_reg_modem": true}
})";

TEST(ConfigFile, FullDocumentSurvivesLoadAndSave)
{
    const QString path = ConfigJsonPath();
    const QByteArray before = QJsonDocument(Document(kFullDocument)).toJson();
    ASSERT_TRUE(platform::ReplaceFile(path, before));

    s_settings settings;
    ASSERT_TRUE(settings.LoadFromFile(path));
    EXPECT_EQ(FindServerPortSetting(settings.common, 4, e_transport::Udp),
              (s_server_port_setting{true, 6004, kFirstRule}));
    EXPECT_EQ(settings.station, (s_host_port{"10.0.0.5", 4462}));
    EXPECT_EQ(settings.keys.link, "LinkLinkLinkLink");
    EXPECT_EQ(settings.cidLink.mode, e_relay_mode::Com);
    EXPECT_EQ(settings.kyr2000Link, (s_relay_link{e_relay_mode::Tcp, "kyr", 4001, "COM2", 9600}));
    EXPECT_EQ(CidPostfixCharacters(settings.cidAssembly.m_cid_assemb_postfix), "\r\n");

    ASSERT_TRUE(settings.SaveToFile(path));
    EXPECT_EQ(Content(path).toStdString(), before.toStdString());
    EXPECT_FALSE(QFileInfo(path).permissions() & (QFile::ReadGroup | QFile::ReadOther));
    EXPECT_FALSE(QFile::exists(path + ".bad"));
}

TEST(ConfigFile, FirstStartRunsOnDefaultsAndCreatesNothing)
{
    s_settings settings = Read(kFullDocument);
    ASSERT_TRUE(settings.LoadFromFile(ConfigJsonPath()));
    EXPECT_EQ(settings.ToVariantMap(), Read("{}").ToVariantMap());
    EXPECT_EQ(settings.station, (s_host_port{"localhost", 4461}));
    EXPECT_EQ(settings.common.fendix4tech_port, 9091);
    EXPECT_FALSE(QFile::exists(ConfigJsonPath()));
}

TEST(ConfigFile, DamagedFileIsReportedAndKept)
{
    const QString path = ConfigJsonPath();
    for (const QByteArray damaged : {R"({"Zorvan": {"port": 1},})", "[1]", ""}) {
        ASSERT_TRUE(platform::ReplaceFile(path, damaged));
        s_settings settings;
        EXPECT_FALSE(settings.LoadFromFile(path));
        EXPECT_EQ(settings.station.port, 4461);
        EXPECT_EQ(Content(path), damaged);

        const QString copy = platform::DamagedCopyPath(path);
        ASSERT_TRUE(settings.SaveToFile(path));
        ASSERT_TRUE(settings.SaveToFile(path));
        EXPECT_EQ(Content(copy), damaged);
        EXPECT_TRUE(settings.LoadFromFile(path));
    }
    EXPECT_EQ(QFileInfo(path).dir().entryList({"config.json*.bad"}).size(), 3) << "None replaces an earlier one";
}

TEST(ConfigFile, FailedSaveIsReportedAndLeavesTheOldFile)
{
    const QString path = ConfigJsonPath();
    ASSERT_TRUE(platform::ReplaceFile(path, "{}"));
    const Status saved = s_settings().SaveToFile(path + "/below-a-file.json");
    EXPECT_FALSE(saved);
    EXPECT_FALSE(saved.Reason().isEmpty());
    EXPECT_EQ(Content(path), "{}");
}

TEST(CommonSection, CountersAreHeldWithinTheirLimits)
{
    const struct {
        QByteArray stored;
        quint32 count, interval;
    } cases[] = {{"0", 10, 10},
                 {"11", 11, 11},
                 {"301", 301, 300},
                 {"\"many\"", 10, 10},
                 {"1000001", 1000000, 300},
                 {"4294967296", 1000000, 300}};
    for (const auto& [stored, count, interval] : cases) {
        const auto common = Read(R"({"Common": {"in_tcp_udp_messages_max_count": )" + stored +
                                 R"(, "m_tmf_x_interval_sec": )" + stored + "}}")
                                .common;
        EXPECT_EQ(common.in_tcp_udp_messages_max_count, count) << stored.data();
        EXPECT_EQ(common.m_tmf_x_interval_sec, interval) << stored.data();
    }
}

TEST(CommonSection, PortsKeepSixteenBitsAndFallBackToTheDefaultRule)
{
    const auto common = Read(R"({"Security": {"list": [{"m_guid": "@1"}], "m_default_guid": "@1"}, "Common": {
        "tcp_server": [{"ison": true, "port": 1}],
        "udp_server": {"2": {"ison": 5, "port": 70000, "security_guid": "@2"}}}})")
                            .common;
    EXPECT_EQ(common.tcp_server[0], (s_server_port_setting{false, 0, kFirstRule}));
    EXPECT_EQ(common.udp_server[1], (s_server_port_setting{true, 4464, kFirstRule}));

    const auto withoutDefault = Read(R"({"Security": {"list": [{"m_guid": "@1"}]}})").common;
    EXPECT_TRUE(withoutDefault.tcp_server[0].security_guid.isNull());
}

TEST(CommonSection, OnlyExistingServersAreFound)
{
    const s_common_settings common;
    EXPECT_TRUE(FindServerPortSetting(common, 6, e_transport::Tcp));
    EXPECT_FALSE(FindServerPortSetting(common, 0, e_transport::Tcp));
    EXPECT_FALSE(FindServerPortSetting(common, 7, e_transport::Tcp));
    EXPECT_FALSE(FindServerPortSetting(common, 5, e_transport::Udp));
    EXPECT_FALSE(FindServerPortSetting(common, 1, e_transport::None));
}

TEST(RelayLink, HandWrittenValuesAreSavedInTheUsualForm)
{
    const struct {
        const char* key;
        QVariant stored, saved;
    } cases[] = {{"tcp_port", 4000, "4000"},
                 {"tcp_port", 70000, "4464"},
                 {"tcp_host", "  host ", "host"},
                 {"com_name", QVariant::fromValue(nullptr), ""},
                 {"com_rate", 19200, "Baud19200"},
                 {"com_rate", "fast", 0},
                 {"com_rate", 14400, 14400},
                 {"MODE", "2", "m_cid_communication_tcp"},
                 {"MODE", "on", "m_cid_communication_off"}};
    for (const auto& [name, stored, saved] : cases) {
        const QString key = QString("m_cid_communication_") + name;
        EXPECT_EQ(WriteCidCommunication(ReadCidCommunication(QVariantMap{{key, stored}}))[key], saved) << name;
    }
    EXPECT_FALSE(ReadCidCommunication(QVariantMap{{"m_cid_communication_MODE", 7}}).IsOn());
}

TEST(RelayLink, SerialPortReopensOnlyForItsOwnSettings)
{
    const s_CID_converter_new_communication applied;
    auto fresh = applied;
    fresh.com_send_int_ms = 10;
    fresh.tcp_port = 1;
    EXPECT_FALSE(ComSettingsChanged(applied, fresh));
    fresh.com_rate = 9600;
    EXPECT_TRUE(ComSettingsChanged(applied, fresh));
}

TEST(CidAssembly, UnknownTerminatorsEndALineWithNothing)
{
    EXPECT_EQ(CidPostfixCharacters(ReadCidAssembly({}).m_cid_assemb_postfix), "\x14");
    for (const QVariant& stored : {QVariant("etx"), QVariant(9)}) {
        const auto assembly = ReadCidAssembly(QVariantMap{{"m_cid_assemb_postfix", stored}});
        EXPECT_EQ(CidPostfixCharacters(assembly.m_cid_assemb_postfix), "");
    }
}

TEST(CipherKeys, KeyOfTheWrongLengthStillEnciphers)
{
    const s_cipher_keys keys = Read(R"({"Keys": {"link_key": "short", "relay_key": "0123456789abcdefXYZ"}})").keys;
    EXPECT_EQ(keys, (s_cipher_keys{kDefaultDeviceKey, "0123456789abcdef", "short           "}));
}

TEST(SecuritySection, OlderSectionsBecomeOneDefaultRuleOnce)
{
    const s_settings migrated = Read(R"({"Admin": {"password": "777"}, "Filters": {"groups": "2-4"}})");
    ASSERT_EQ(migrated.security.list.size(), 1);
    const s_kyrel_security_rule rule = migrated.security.list.first();
    EXPECT_EQ(rule.m_name, "Правило 0");
    EXPECT_EQ(rule.adminpass, 777u);
    EXPECT_EQ(rule.groups.NumberRangesToText(), "2-4");
    EXPECT_EQ(migrated.common.udp_server[0].security_guid, rule.m_guid);

    const QVariantMap saved = migrated.ToVariantMap();
    EXPECT_FALSE(saved.contains("Admin") || saved.contains("Filters"));
    EXPECT_EQ(s_settings::FromJsonObject(QJsonObject::fromVariantMap(saved)).security.list, migrated.security.list);

    EXPECT_EQ(Read(R"({"Filters": {}})").security.list.size(), 1);
    EXPECT_EQ(Read(R"({"Admin": {}})").security.list.size(), 0);
    EXPECT_EQ(Read(R"({"Admin": {"password": 1}, "Security": {"list": [{"m_guid": "@1"}]}})").security.list.keys(),
              QList<QUuid>{kFirstRule});
}

TEST(SecuritySection, BadElementsAreSkippedAndNumbersLimited)
{
    const auto rules = Read(R"({"Security": {"default_adminpass": 42, "list": [{"m_name": "no identifier"},
        {"m_guid": "@1", "post_replacegroup_val": 250, "post_t_zone_3": 7, "post_t_zone_4": -2},
        {"m_guid": "@1", "m_name": "again"}]}})")
                           .security;
    ASSERT_EQ(rules.list.size(), 1);
    const s_kyrel_security_rule rule = rules.list.first();
    EXPECT_EQ(rule.m_name, "");
    EXPECT_EQ(rule.post_replacegroup_val, 99u);
    EXPECT_EQ(rule.post_t_zone[2], 4);
    EXPECT_EQ(rule.post_t_zone[3], 0);
    EXPECT_EQ(rule.adminpass, 42u);
    EXPECT_EQ(rules.NewRule().adminpass, 42u);
    EXPECT_EQ(rules.RuleInForce({}).adminpass, 42u);
}

} // namespace
