#include "receiver/shell/settings/relay_link_box.h"

#include "platform/serial_ports.h"
#include "receiver/shell/controls.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QMenu>
#include <QRadioButton>
#include <QToolButton>

namespace {

constexpr int kSerialFieldWidth = 90;

void AddField(QGroupBox& fields, const QString& label, QWidget* field)
{
    fields.layout()->addWidget(new QLabel(label));
    fields.layout()->addWidget(field);
}

} // namespace

RelayLinkBox::RelayLinkBox(const QString& prefix, std::initializer_list<int> rates)
    : QGroupBox("Ретрансляция в sur-gard"), m_grid(new QGridLayout(this)), m_modes(new QButtonGroup(this)),
      m_tcpFields(MakeNamed<QGroupBox>(prefix + "tcp_groupbox")), m_host(MakeNamed<QLineEdit>(prefix + "tcp_host")),
      m_port(MakePortEdit(prefix + "tcp_port")), m_serialFields(MakeNamed<QGroupBox>(prefix + "com_groupbox")),
      m_serialName(MakeNamed<QLineEdit>(prefix + "com_name")), m_rate(MakeNamed<QComboBox>(prefix + "com_rate"))
{
    for (const int rate : rates)
        m_rate->addItem(QString::number(rate), rate);
    LayOutTcpFields();
    LayOutSerialFields(prefix);

    AddChoice(e_relay_mode::Off, prefix + "off", "Отключено", nullptr);
    AddChoice(e_relay_mode::Tcp, prefix + "tcp", "TCP", m_tcpFields);
    AddChoice(e_relay_mode::Com, prefix + "com", "COM-порт", m_serialFields);
    m_grid->setColumnStretch(1, 1);
}

void RelayLinkBox::AddChoice(e_relay_mode mode, const QString& objectName, const QString& text, QWidget* fields)
{
    const int row = m_modes->buttons().size();
    auto* button = MakeNamed<QRadioButton>(objectName, text);
    m_modes->addButton(button, static_cast<int>(mode));
    m_grid->addWidget(button, row, 0);
    if (fields)
        m_grid->addWidget(fields, row, 1);
}

void RelayLinkBox::LayOutTcpFields()
{
    m_host->setPlaceholderText("ip-адрес или доменное имя");
    m_port->setPlaceholderText("TCP-порт");
    m_tcpFields->setLayout(new QHBoxLayout);
    AddField(*m_tcpFields, "адрес", m_host);
    AddField(*m_tcpFields, "порт", m_port);
}

void RelayLinkBox::LayOutSerialFields(const QString& prefix)
{
    QToolButton* choose = MakeToolButton(prefix + "com_choose", "выбрать");
    connect(choose, &QToolButton::clicked, this, &RelayLinkBox::ChooseSerialPortName);

    m_serialName->setPlaceholderText("имя COM-порта");
    m_serialFields->setLayout(new QHBoxLayout);
    AddField(*m_serialFields, "имя", m_serialName);
    m_serialFields->layout()->addWidget(choose);
    AddSerialField("скорость", m_rate);
}

void RelayLinkBox::AddSerialField(const QString& label, QWidget* field)
{
    field->setFixedWidth(kSerialFieldWidth);
    AddField(*m_serialFields, label, field);
}

void RelayLinkBox::AddDetailsAndGreyOutUnused(QWidget* details)
{
    m_grid->addWidget(details, m_modes->buttons().size(), 0, 1, 2);
    const auto greyOut = [this, details] {
        const auto mode = static_cast<e_relay_mode>(m_modes->checkedId());
        m_tcpFields->setEnabled(mode == e_relay_mode::Tcp);
        m_serialFields->setEnabled(mode == e_relay_mode::Com);
        details->setEnabled(s_relay_link{.mode = mode}.IsOn());
    };
    connect(m_modes, &QButtonGroup::idToggled, this, greyOut);
    greyOut();
}

void RelayLinkBox::Show(const s_relay_link& link)
{
    if (QAbstractButton* button = m_modes->button(static_cast<int>(link.mode)))
        button->setChecked(true);
    m_host->setText(link.tcp_host.trimmed());
    ShowNumber(*m_port, link.tcp_port);
    m_serialName->setText(link.com_name.trimmed());
    m_rate->setCurrentIndex(m_rate->findData(link.com_rate));
}

void RelayLinkBox::StoreTo(s_relay_link& link) const
{
    if (m_modes->checkedButton())
        link.mode = static_cast<e_relay_mode>(m_modes->checkedId());
    link.tcp_host = m_host->text().trimmed();
    link.tcp_port = PortIn(*m_port);
    link.com_name = m_serialName->text().trimmed();
    link.com_rate = m_rate->currentIndex() >= 0 ? m_rate->currentData().toInt() : s_relay_link().com_rate;
}

void RelayLinkBox::ChooseSerialPortName()
{
    QMenu menu(this);
    menu.addAction("Отмена");
    menu.addAction("Порт не выбран", m_serialName, &QLineEdit::clear);
    for (const QString& name : platform::ListSerialPorts())
        menu.addAction(name, this, [this, name] { m_serialName->setText(name); });
    menu.exec(QCursor::pos());
}
