#include "receiver/shell/settings/settings_dialog.h"

#include "platform/storage/files.h"
#include "receiver/shell/controls.h"
#include "receiver/shell/settings/cid_line_box.h"
#include "receiver/shell/settings/common_page.h"
#include "receiver/shell/settings/relay_link_box.h"
#include "receiver/shell/settings/rule_views.h"

#include <QFileInfo>
#include <QGridLayout>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QToolButton>

namespace {

constexpr quint32 kMinSendIntervalMs = 10;
constexpr quint32 kMaxSendIntervalMs = 200;

QWidget* MakeRelayTab(const QString& objectName, RelayLinkBox* link)
{
    auto* tab = MakeNamed<QWidget>(objectName);
    (new QVBoxLayout(tab))->addWidget(link, 0, Qt::AlignTop);
    return tab;
}

} // namespace

CSettingsDialog::CSettingsDialog(QWidget* parent, s_settings& settings, bool fileIsUnreadable)
    : QDialog(parent), m_live(settings), m_settings(settings), m_fileWasUnreadable(fileIsUnreadable),
      m_common(new CommonPage), m_addRule(MakeToolButton("buttonAddRule", "Добавить правило")),
      m_rules(MakeNamed<QListWidget>("m_security_rules")),
      m_cidLink(new RelayLinkBox("m_cid_communication_", {9600, 19200, 38400, 57600, 115200})),
      m_cidSendInterval(MakeNamed<QSpinBox>("m_cid_communication_com_send_int_ms")),
      m_cidLine(new CidLineBox(m_settings.cidAssembly)),
      m_kyr2000Link(new RelayLinkBox("m_kyr2000_communication_", {9600, 19200, 38400, 57600}))
{
    setObjectName("CSettingsDialog");
    setWindowTitle("Настройки сервера");
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setSizeGripEnabled(true);

    auto* tabs = MakeNamed<QTabWidget>("tabWidget");
    tabs->addTab(m_common, "Общие");
    tabs->addTab(MakeRulesTab(), "Настройки правил безопасности");
    tabs->addTab(MakeContactIdTab(), "Конвертер Contact-ID");
    tabs->addTab(MakeRelayTab("settings_tab_kyr2000", m_kyr2000Link), "ПКП «Кирел-2000»");

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(tabs);
    layout->addLayout(MakeButtonRow());
    SetFocusOrder();
    resize(770, 586);
    FillFromSettings();
    StoreToSettings();
    m_opened = m_settings.ToVariantMap();
}

QWidget* CSettingsDialog::MakeRulesTab()
{
    QToolButton* remove = MakeToolButton("buttonDelRule", "Удалить правило");
    QToolButton* makeDefault = MakeToolButton("buttonDefaultRule", "Назначить по умолчанию выделенное правило");

    connect(m_addRule, &QToolButton::clicked, this,
            [this] { RunRuleAction([this] { AddRuleWithEditor(m_rules, m_settings.security); }); });
    connect(remove, &QToolButton::clicked, this, [this] {
        RunRuleAction([this] { DeleteRuleWithConfirmation(m_rules, m_settings.security, SelectedRuleGuid(*m_rules)); });
    });
    connect(makeDefault, &QToolButton::clicked, this, [this] { RunRuleAction([this] { MakeSelectedRuleDefault(); }); });
    connect(m_rules, &QListWidget::doubleClicked, this, [this](const QModelIndex& index) {
        RunRuleAction([&] { EditRuleWithEditor(m_rules, m_settings.security, RuleGuidAtIndex(index)); });
    });

    auto* tab = MakeNamed<QWidget>("settings_tab_security");
    auto* grid = new QGridLayout(tab);
    grid->addWidget(m_addRule, 0, 0);
    grid->addWidget(remove, 0, 1);
    grid->addWidget(makeDefault, 0, 2);
    grid->addWidget(m_rules, 1, 0, 1, 4);
    grid->setColumnStretch(3, 1);
    return tab;
}

QWidget* CSettingsDialog::MakeContactIdTab()
{
    m_cidSendInterval->setRange(kMinSendIntervalMs, kMaxSendIntervalMs);
    m_cidLink->AddSerialField("Задержка между посылками, мс", m_cidSendInterval);
    m_cidLink->AddDetailsAndGreyOutUnused(m_cidLine);
    return MakeRelayTab("settings_tab_new_CIDretr", m_cidLink);
}

QLayout* CSettingsDialog::MakeButtonRow()
{
    auto* cancel = MakeNamed<QPushButton>("cancelBtn", "Отмена");
    auto* save = MakeNamed<QPushButton>("saveBtn", "Сохранить", this);
    save->setFixedWidth(200);
    save->setDefault(true);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(save, &QPushButton::clicked, this, &QDialog::accept);

    auto* row = new QHBoxLayout;
    row->addStretch();
    row->addWidget(cancel);
    row->addWidget(save);
    row->addStretch();
    return row;
}

/// Down the column of ports first: that is what is typed when a receiver is set up.
void CSettingsDialog::SetFocusOrder()
{
    QWidget* previous = findChild<QWidget*>("Common_tcp_1_port");
    previous->setFocus();
    for (const char* name :
         {"Common_tcp_2_port", "Common_tcp_3_port", "Common_tcp_4_port", "Common_tcp_5_port", "Common_tcp_6_port",
          "Common_udp_1_port", "Zorvan_host", "fendix4tech_port", "cancelBtn", "tabWidget"}) {
        auto* next = findChild<QWidget*>(name);
        setTabOrder(std::exchange(previous, next), next);
    }
}

void CSettingsDialog::accept()
{
    StoreToSettings();
    if (!MayBeSaved())
        return;
    // The dialog shows no keys, and the link key may have been mended in config.json since it opened.
    m_settings.keys = m_live.keys;
    m_live = m_settings;
    QDialog::accept();
}

void CSettingsDialog::reject()
{
    StoreToSettings();
    if (m_settings.ToVariantMap() == m_opened ||
        QMessageBox::question(this, windowTitle(), "Изменения не сохранены. Закрыть настройки без них?",
                              QMessageBox::Yes | QMessageBox::No, QMessageBox::No) == QMessageBox::Yes)
        QDialog::reject();
}

void CSettingsDialog::FillFromSettings()
{
    m_common->FillFromSettings(m_settings);
    FillRulesList(*m_rules, m_settings.security);
    m_addRule->setEnabled(!m_settings.security.IsFull());
    m_cidLink->Show(m_settings.cidLink);
    m_cidSendInterval->setValue(static_cast<int>(std::min(m_settings.cidLink.com_send_int_ms, kMaxSendIntervalMs)));
    m_cidLine->FillFromSettings();
    m_kyr2000Link->Show(m_settings.kyr2000Link);
}

void CSettingsDialog::StoreToSettings()
{
    m_common->StoreToSettings(m_settings);
    m_cidLink->StoreTo(m_settings.cidLink);
    m_settings.cidLink.com_send_int_ms = m_cidSendInterval->value();
    m_cidLine->StoreToSettings();
    m_kyr2000Link->StoreTo(m_settings.kyr2000Link);
}

bool CSettingsDialog::MayBeSaved()
{
    const QString file = ConfigJsonPath();
    if (m_fileWasUnreadable && !s_settings().LoadFromFile(file) &&
        QMessageBox::question(this, windowTitle(),
                              QString("Файл %1 не читается. Его ключи и default_adminpass пропадут, и будут "
                                      "действовать общеизвестные. С приборами и станцией, у которых они другие, "
                                      "связи не будет!\n"
                                      "Прежний файл останется под именем %2.\n\nСохранить новые настройки?")
                                  .arg(file, platform::DamagedCopyPath(file)),
                              QMessageBox::Yes | QMessageBox::No, QMessageBox::No) != QMessageBox::Yes)
        return false;
    if (m_fileWasUnreadable && QFileInfo::exists(file) && s_settings().LoadFromFile(file)) {
        QMessageBox::warning(this, windowTitle(),
                             QString("Файл %1 исправлен, и приёмник уже работает по нему.\n"
                                     "Нажмите «Отмена» и откройте настройки снова.")
                                 .arg(file));
        return false;
    }
    const auto isOpen = [](const s_server_port_setting& server) { return server.ison && server.port != 0; };
    return std::ranges::any_of(m_settings.common.tcp_server, isOpen) ||
           std::ranges::any_of(m_settings.common.udp_server, isOpen) ||
           QMessageBox::question(this, windowTitle(),
                                 "Не открыт ни один порт для приборов, ни TCP, ни UDP. "
                                 "Приёмник не примет ни одной тревоги!\n\nСохранить такие настройки?",
                                 QMessageBox::Yes | QMessageBox::No, QMessageBox::No) == QMessageBox::Yes;
}

/// A change of the rules reloads every tab, so what has been typed there is stored first.
void CSettingsDialog::RunRuleAction(const std::function<void()>& action)
{
    StoreToSettings();
    action();
    FillFromSettings();
}

void CSettingsDialog::MakeSelectedRuleDefault()
{
    if (const auto rule = m_settings.security.Find(SelectedRuleGuid(*m_rules)))
        m_settings.security.m_default_guid = rule->m_guid;
}
