#include "receiver/shell/settings/common_page.h"

#include "receiver/settings/settings.h"
#include "receiver/shell/controls.h"
#include "receiver/shell/settings/rule_views.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>

namespace {

/// The entry that row `row` edits.
auto& PortEntry(auto& common, std::size_t row)
{
    return row < kTcpServerCount ? common.tcp_server[row] : common.udp_server[row - kTcpServerCount];
}

QGroupBox* FillBox(QGroupBox* box, std::initializer_list<std::pair<const char*, QWidget*>> fields)
{
    auto* form = new QFormLayout(box);
    for (const auto& [label, field] : fields)
        form->addRow(label, field);
    return box;
}

} // namespace

CommonPage::CommonPage()
    : m_stationHost(MakeNamed<QLineEdit>("Zorvan_host")), m_stationPort(MakePortEdit("Zorvan_port")),
      m_toolPort(MakePortEdit("fendix4tech_port")),
      m_relayOn(
          MakeNamed<QGroupBox>("RetrToIpReceiver_ison", "Ретрансляция входящих данных от приборов на указанный адрес")),
      m_relayHost(MakeNamed<QLineEdit>("RetrToIpReceiver_host")), m_relayPort(MakePortEdit("RetrToIpReceiver_port")),
      m_maxMessages(MakeNumberEdit("in_tcp_udp_messages_max_count", kMaxMessageCount)),
      m_repeatInterval(MakeNumberEdit("m_tmf_x_interval_sec", kMaxRepeatIntervalSec))
{
    setObjectName("settings_tab_common");
    auto* ports = new QVBoxLayout;
    ports->addWidget(MakePortsBox("TCP", 'S', kTcpServerCount));
    ports->addWidget(MakePortsBox("UDP", 'G', kUdpServerCount));
    ports->addStretch();

    auto* layout = new QHBoxLayout(this);
    layout->addLayout(ports, 1);
    layout->addLayout(MakeLinksColumn());
}

QWidget* CommonPage::MakePortsBox(const QString& transport, QChar letter, int count)
{
    auto* box = new QGroupBox("Приём сообщений от приборов по " + transport);
    auto* grid = new QGridLayout(box);
    grid->addWidget(new QLabel("Канал"), 0, 0, 1, 2);
    grid->addWidget(new QLabel("Порт " + transport), 0, 2);
    grid->addWidget(new QLabel("Правило безопасности"), 0, 3);
    grid->setColumnStretch(3, 1);

    for (int number = 1; number <= count; ++number) {
        const QString name = QString("Common_%1_%2_").arg(transport.toLower()).arg(number);
        const PortRow row{MakeNamed<QCheckBox>(name + "ison"), MakePortEdit(name + "port"),
                          MakeNamed<QComboBox>(name + "security_guid")};
        row.port->setAlignment(Qt::AlignCenter);
        row.rule->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        row.rule->setMinimumContentsLength(18);
        row.rule->setPlaceholderText("без правила (только группа 0)");
        // In grey it would look switched off.
        QPalette colors = row.rule->palette();
        colors.setColor(QPalette::PlaceholderText, colors.color(QPalette::ButtonText));
        row.rule->setPalette(colors);
        grid->addWidget(row.on, number, 0);
        grid->addWidget(new QLabel(letter + QString::number(number)), number, 1);
        grid->addWidget(row.port, number, 2);
        grid->addWidget(row.rule, number, 3);
        m_ports.push_back(row);
    }
    return box;
}

QLayout* CommonPage::MakeLinksColumn()
{
    m_relayOn->setCheckable(true);
    m_maxMessages->setMinimumWidth(m_toolPort->width());

    auto* column = new QVBoxLayout;
    column->addWidget(FillBox(MakeNamed<QGroupBox>("zorvanSettingsBox", "Передача сообщений в Zorvan3+"),
                              {{"IP-адрес сервера Zorvan3+", m_stationHost}, {"TCP порт", m_stationPort}}));
    column->addWidget(FillBox(new QGroupBox("Удалённое программирование приборов"),
                              {{"TCP порт, куда подключится FendixKyrel-4", m_toolPort}}));
    column->addWidget(FillBox(m_relayOn, {{"IP-адрес", m_relayHost}, {"TCP порт", m_relayPort}}));
    column->addWidget(FillBox(new QGroupBox("Основная таблица сообщений"),
                              {{"Максимальное количество сообщений в таблице", m_maxMessages},
                               {"Интервал фильтрации повторных сообщений (сек)", m_repeatInterval}}));
    column->addStretch();
    return column;
}

void CommonPage::FillFromSettings(const s_settings& settings)
{
    const s_common_settings& common = settings.common;
    for (std::size_t i = 0; i < m_ports.size(); ++i) {
        const s_server_port_setting& entry = PortEntry(common, i);
        m_ports[i].on->setChecked(entry.ison);
        ShowNumber(*m_ports[i].port, entry.port);
        FillRulesCombo(*m_ports[i].rule, settings.security, entry.security_guid);
    }
    m_stationHost->setText(settings.station.host);
    ShowNumber(*m_stationPort, settings.station.port);
    ShowNumber(*m_toolPort, common.fendix4tech_port);
    m_relayOn->setChecked(common.RetrToIpReceiver_ison);
    m_relayHost->setText(common.RetrToIpReceiver_host);
    ShowNumber(*m_relayPort, common.RetrToIpReceiver_port);
    ShowNumber(*m_maxMessages, common.in_tcp_udp_messages_max_count);
    ShowNumber(*m_repeatInterval, common.m_tmf_x_interval_sec);
}

void CommonPage::StoreToSettings(s_settings& settings) const
{
    s_common_settings& common = settings.common;
    for (std::size_t i = 0; i < m_ports.size(); ++i) {
        const PortRow& row = m_ports[i];
        PortEntry(common, i) = {row.on->isChecked(), PortIn(*row.port), ComboRuleGuid(*row.rule, settings.security)};
    }
    settings.station = {m_stationHost->text().trimmed(), PortIn(*m_stationPort)};
    common.fendix4tech_port = PortIn(*m_toolPort);
    common.RetrToIpReceiver_ison = m_relayOn->isChecked();
    common.RetrToIpReceiver_host = m_relayHost->text().trimmed();
    common.RetrToIpReceiver_port = PortIn(*m_relayPort);
    common.in_tcp_udp_messages_max_count =
        std::clamp(m_maxMessages->text().toUInt(), kMinMessageCount, kMaxMessageCount);
    common.m_tmf_x_interval_sec =
        std::clamp(m_repeatInterval->text().toUInt(), kMinRepeatIntervalSec, kMaxRepeatIntervalSec);
}
