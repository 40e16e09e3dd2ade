#include "receiver/settings/settings.h"
#include "receiver/shell/settings/rule_editor.h"
#include "receiver/shell/settings/rule_views.h"
#include "receiver/shell/settings/settings_dialog.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QComboBox>
#include <QGroupBox>
#include <QListWidget>
#include <QSpinBox>
#include <QTabWidget>
#include <QTableWidget>

namespace {

using Codes = QMap<quint32, quint32>;

s_settings SettingsWithAPort()
{
    s_settings settings;
    settings.common.tcp_server[0] = {true, 4001};
    return settings;
}

void PaintEveryTab(QWidget& dialog, const QString& name)
{
    ShowWindow(dialog);
    auto& tabs = Find<QTabWidget>(dialog, "tabWidget");
    for (int tab = tabs.count() - 1; tab >= 0; --tab) {
        tabs.setCurrentIndex(tab);
        SaveScreenshot(dialog, QString("%1-%2").arg(name).arg(tab + 1));
    }
}

QModelIndex SelectRule(QWidget& dialog, const QString& text)
{
    auto& list = Find<QListWidget>(dialog, "m_security_rules");
    list.setCurrentItem(list.findItems(text, Qt::MatchExactly).value(0));
    EXPECT_TRUE(list.currentItem()) << qUtf8Printable(text);
    return list.currentIndex();
}

void AddRule(QWidget& dialog, const QString& name)
{
    ModalScript script;
    script.Dialog([&](QWidget& editor) {
        Type(editor, "m_name", name);
        Click(editor, "bn_save");
    });
    Click(dialog, "buttonAddRule");
}

TEST(SettingsDialog, EveryFieldReachesItsSettingAndComesBack)
{
    s_settings settings;
    CSettingsDialog dialog(nullptr, settings);
    for (const char* name : {"Common_tcp_6_ison", "Common_udp_1_ison", "m_cid_communication_tcp",
                             "m_kyr2000_communication_com", "m_cid_options_resend_reg_modem"})
        Click(dialog, name);
    const std::pair<const char*, const char*> typed[] = {{"Common_tcp_6_port", "70001"},
                                                         {"Common_udp_1_port", "6x5535"},
                                                         {"Zorvan_host", " station "},
                                                         {"Zorvan_port", "1"},
                                                         {"fendix4tech_port", ""},
                                                         {"in_tcp_udp_messages_max_count", "1000000"},
                                                         {"m_tmf_x_interval_sec", "5"},
                                                         {"m_cid_communication_tcp_host", " guard "},
                                                         {"m_cid_communication_tcp_port", "3"},
                                                         {"m_kyr2000_communication_com_name", "/dev/pts/9 "}};
    for (const auto& [name, text] : typed)
        Type(dialog, name, text);
    Find<QGroupBox>(dialog, "RetrToIpReceiver_ison").setChecked(true);
    Type(dialog, "RetrToIpReceiver_host", "spare ");
    Type(dialog, "RetrToIpReceiver_port", "2");
    Select(dialog, "m_kyr2000_communication_com_rate", "9600");
    Select(dialog, "m_cid_assemb_par1__editor", "Раздел 'Кирел'");
    for (const char* name : {"m_cid_assemb_par2__editor", "m_cid_assemb_Q__editor"})
        Find<QComboBox>(dialog, name).setCurrentIndex(1);
    Find<QComboBox>(dialog, "m_cid_assemb_postfix__editor").setCurrentIndex(2);
    Find<QSpinBox>(dialog, "m_cid_communication_com_send_int_ms").setValue(50);
    PaintEveryTab(dialog, "receiver-settings");
    EXPECT_EQ(settings.ToVariantMap(), s_settings().ToVariantMap());
    Click(dialog, "saveBtn");

    s_settings expected{.common = {.fendix4tech_port = 0,
                                   .RetrToIpReceiver_host = "spare",
                                   .RetrToIpReceiver_port = 2,
                                   .RetrToIpReceiver_ison = true,
                                   .in_tcp_udp_messages_max_count = 1000000,
                                   .m_tmf_x_interval_sec = 10},
                        .station = {"station", 1},
                        .cidLink = {{e_relay_mode::Tcp, "guard", 3}, 50},
                        .kyr2000Link = {.mode = e_relay_mode::Com, .com_name = "/dev/pts/9", .com_rate = 9600},
                        .cidAssembly = {.m_cid_assemb_par1 = s_cid_assemb_par1__constlist::part_old,
                                        .m_cid_assemb_par2 = s_cid_assemb_par2__constlist::SIMcardID,
                                        .m_cid_assemb_Q = s_cid_assemb_Q__constlist::_1_3,
                                        .m_cid_assemb_postfix = s_cid_assemb_postfix__constlist::x0dx0a,
                                        .m_cid_options_resend_reg_modem = true}};
    expected.common.tcp_server[5] = {true, 7000};
    expected.common.udp_server[0] = {true, 65535};
    EXPECT_EQ(settings.ToVariantMap(), expected.ToVariantMap());

    CSettingsDialog(nullptr, settings).accept();
    EXPECT_EQ(settings.ToVariantMap(), expected.ToVariantMap());
}

TEST(SettingsDialog, LeavesALinkKeyThatIsMendedMeanwhile)
{
    s_settings settings = SettingsWithAPort();
    CSettingsDialog dialog(nullptr, settings);
    const QByteArray mended = settings.keys.link = "Another link key";
    dialog.accept();
    EXPECT_EQ(settings.keys.link, mended);
}

TEST(SettingsDialog, ValuesThatItCannotShowBecomeTheirFallbacksButAnUnknownModeStays)
{
    s_settings settings = SettingsWithAPort();
    settings.kyr2000Link.com_rate = 115200;
    settings.cidLink.mode = e_relay_mode{7};
    settings.cidLink.com_send_int_ms = 4000000000;
    settings.cidAssembly.m_cid_assemb_par1 = s_cid_assemb_par1__constlist{9};
    CSettingsDialog(nullptr, settings).accept();

    s_settings expected = SettingsWithAPort();
    expected.cidLink.mode = e_relay_mode{7};
    EXPECT_EQ(settings.ToVariantMap(), expected.ToVariantMap());
}

TEST(SettingsDialog, GreysOutWhatTheContactIdRelayDoesNotUseAndOffersItsMenus)
{
    s_settings settings = SettingsWithAPort();
    settings.cidLink.com_name = "COM3";
    settings.cidAssembly.m_cid_assemb_const18 = "98";
    CSettingsDialog dialog(nullptr, settings);
    const auto enabled = [&](const QString& part) {
        return Find(dialog, "m_cid_communication_" + part + "_groupbox").isEnabled();
    };
    EXPECT_FALSE(enabled("tcp") || enabled("com") || enabled("stdtempl"));
    Click(dialog, "m_cid_communication_com");
    EXPECT_TRUE(!enabled("tcp") && enabled("com") && enabled("stdtempl"));

    const s_cid_template& preset = CidStandardTemplates().back();
    ModalScript script;
    script.Menu("Отмена").Menu("Порт не выбран").Menu(preset.name);
    for (const char* name : {"COM3", ""}) {
        Click(dialog, "m_cid_communication_com_choose");
        EXPECT_EQ(TextOf(dialog, "m_cid_communication_com_name"), name);
    }
    Click(dialog, "m_cid_options_resend_reg_modem");
    Click(dialog, "m_cid_communication_stdtempl_choose");
    EXPECT_EQ(TextOf(dialog, "m_cid_assemb_const18__preview"), "18");
    dialog.accept();
    s_CID_converter_new_stream expected = preset.assembly;
    expected.m_cid_options_resend_reg_modem = true;
    EXPECT_EQ(settings.cidAssembly, expected);
}

TEST(SettingsDialog, ThePortsFollowTheRulesAndKeepWhatWasTyped)
{
    s_settings settings = SettingsWithAPort();
    CSettingsDialog dialog(nullptr, settings);
    Type(dialog, "Common_udp_2_port", "500");
    AddRule(dialog, "Город");
    AddRule(dialog, "Село");
    EXPECT_EQ(TextOf(dialog, "Common_tcp_1_security_guid"), "[по умолчанию] Город");

    SelectRule(dialog, "Село");
    Click(dialog, "buttonDefaultRule");
    EXPECT_EQ(TextOf(dialog, "Common_tcp_1_security_guid"), "Город");
    // Nothing is selected now, so nothing is asked.
    ModalScript script;
    Click(dialog, "buttonDelRule");

    script.Dialog([](QWidget& editor) {
        Type(editor, "m_name", "Посёлок");
        Click(editor, "bn_save");
    });
    emit Find<QListWidget>(dialog, "m_security_rules").doubleClicked(SelectRule(dialog, "[по умолчанию] Село"));
    for (const auto& [answer, ruleOfPort] :
         {std::pair(QMessageBox::No, "Город"), std::pair(QMessageBox::Yes, "[по умолчанию] Посёлок")}) {
        script.Message("Город", answer);
        SelectRule(dialog, "Город");
        Click(dialog, "buttonDelRule");
        EXPECT_EQ(TextOf(dialog, "Common_tcp_1_security_guid"), ruleOfPort);
    }
    dialog.accept();
    ASSERT_EQ(settings.security.list.size(), 1);
    EXPECT_EQ(settings.common.udp_server[1], (s_server_port_setting{false, 500, settings.security.list.firstKey()}));
}

TEST(SettingsDialog, OffersNoEleventhRule)
{
    s_settings settings;
    for (int i = 1; i < kMaxSecurityRules; ++i)
        settings.security.Add(settings.security.NewRule());
    CSettingsDialog dialog(nullptr, settings);
    AddRule(dialog, "Десятое");
    EXPECT_FALSE(Find(dialog, "buttonAddRule").isEnabled());
}

TEST(RuleEditor, EveryFieldReachesTheRuleAndComesBack)
{
    s_kyrel_security_rule rule = s_kyrel_security_list().NewRule();
    s_kyrel_security_item_editor editor(nullptr, rule);
    for (const char* name : {"post_replacegroup_ison", "post_replacerazd_ison", "post_replacecode_ison"})
        Find<QGroupBox>(editor, name).setChecked(true);
    Type(editor, "adminpass", "4294967295");
    Type(editor, "groups", "5,x1-3");
    Type(editor, "m_num_modif", "-1000");
    Type(editor, "post_replacegroup_val", "12");
    Select(editor, "post_t_zone_16", "4");
    PaintEveryTab(editor, "receiver-rule");
    Click(editor, "bn_save");

    rule.post_replacegroup_ison = rule.post_replacerazd_ison = rule.m_CID_userConverter.m_ison = true;
    rule.adminpass = 4294967295;
    rule.groups.ParseNumberRanges("5,1-3");
    rule.m_num_modif = 1000;
    rule.post_replacegroup_val = 12;
    rule.post_t_zone[15] = 4;
    EXPECT_EQ(editor.Rule().ToJsonMap(), rule.ToJsonMap());

    s_kyrel_security_item_editor again(nullptr, rule);
    again.accept();
    rule.groups.ParseNumberRanges("1-3,5");
    EXPECT_EQ(again.Rule(), rule);
}

TEST(RuleEditor, SavesNeitherPasswordNorGroupsThatLockOutEveryDevice)
{
    s_kyrel_security_item_editor editor(nullptr, {});
    ShowWindow(editor);
    Type(editor, "adminpass", "4294967296");
    EXPECT_EQ(TextOf(editor, "adminpass"), "429496729");

    Type(editor, "adminpass", "secret");
    ModalScript script;
    script.Message("Пароль администратора");
    Click(editor, "bn_save");
    EXPECT_TRUE(editor.isVisible());
    EXPECT_EQ(editor.Rule().adminpass, kDefaultAdminPassword);

    Type(editor, "adminpass", "777");
    for (const char* groups : {"", "1-2-3"}) {
        Type(editor, "groups", groups);
        script.Message("ID групп");
        Click(editor, "bn_save");
        EXPECT_TRUE(editor.isVisible());
    }
    EXPECT_TRUE(editor.Rule().AdmitsGroup(0));
}

TEST(RuleEditor, AddsReplacesAndDeletesPairsOfCodes)
{
    s_kyrel_security_rule rule;
    rule.m_CID_userConverter = {{{100, 1}, {200, 2}, {300, 3}}, true};
    s_kyrel_security_item_editor editor(nullptr, rule);
    auto& table = Find<QTableWidget>(editor, "post_replacecode_table");
    Click(editor, "post_replacecode_table_del_one");

    ModalScript script;
    for (const char* from : {"1x50", "100"}) {
        script.Dialog([from](QWidget& pair) {
            Type(pair, "from", from);
            Type(pair, "to", "7\n");
        });
        Click(editor, "post_replacecode_table_add_one");
    }
    // Edited in place, the rows are out of order.
    table.item(1, 0)->setText("999");
    table.setCurrentCell(1, 1);
    Click(editor, "post_replacecode_table_del_one");
    EXPECT_EQ(table.currentRow(), 1);

    // A cell whose edit has not ended is saved as it stands.
    table.editItem(table.item(2, 1));
    Type(editor, "code", "4a2");
    Click(editor, "bn_save");
    EXPECT_EQ(editor.Rule().m_CID_userConverter.m_code_from_to, (Codes{{100, 7}, {200, 2}, {300, 42}}));
}

TEST(RuleViews, AListSelectsTheRuleThatItIsGivenOrNone)
{
    s_kyrel_security_list rules;
    for (int count = 0; count < 3; ++count)
        ASSERT_TRUE(rules.Add(rules.NewRule()));
    QListWidget list;
    FillRulesList(list, rules, rules.list.lastKey());
    EXPECT_EQ(SelectedRuleGuid(list), rules.list.lastKey());
    SelectRuleInList(list, QUuid::createUuid());
    EXPECT_TRUE(SelectedRuleGuid(list).isNull());
}

} // namespace
