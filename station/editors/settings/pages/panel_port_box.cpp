#include "station/editors/settings/pages/panel_port_box.h"

#include "station/core/rights/permission.h"
#include "station/database/station_state.h"
#include "station/editors/programming/programming_dialog.h"
#include "station/editors/settings/page_controls.h"
#include "station/objects/feedback_packet.h"
#include "station/runtime/parts/links/panel_port.h"
#include "station/runtime/station_runtime.h"

#include <QPlainTextEdit>

namespace {

constexpr auto kStatusPeriod = 300ms;
constexpr int kStatusHeight = 46;

constexpr std::pair<e_comport, const char*> kKinds[] = {
    {e_comport_com_, "COM порт"},
    {e_comport_libusbwin32_, "USB порт (LibUSB, Кирел2000)"},
    {e_comport_none, "Не использовать порты"},
    {e_comport_PKP_libusb, "Программатор ПКП Кирел2000\n(только для LibUSB)"},
};

} // namespace

PanelPortBox::PanelPortBox(StationRuntime& runtime, std::function<void(const s_ProgramSettings&)> store)
    : QGroupBox("Порт пульта (изменения действуют сразу)"), m_runtime(runtime), m_settings(runtime.State().m_settings),
      m_store(std::move(store))
{
    for (int index = 0; const auto rate = s_ProgramSettings::BaudRateOfIndex(index); ++index)
        m_speed->addItem(QString::number(*rate));
    connect(m_speed, &QComboBox::activated, this, [this] { ChooseSpeed(); });
    m_status->setReadOnly(true);
    m_status->setFixedHeight(kStatusHeight);
    QPushButton* clock = MakeButton("setClock", "Установка текущего времени в пульт", [this] { SetPanelClock(); });

    setLayout(InColumn(
        {InRow({MakeKindButtons(), InColumn({InRow({m_choosePort, m_speed}), clock, m_programmer, Stretch{}})}),
         m_status}));
    // Only the server has a control panel; a client can at most program one.
    clock->setEnabled(IsServer());
    for (const auto& [kind, button] : m_kinds)
        button->setEnabled(IsServer());
    ShowChoice();
    m_statusTimer.Start(kStatusPeriod);
}

QLayout* PanelPortBox::MakeKindButtons()
{
    QVBoxLayout* column = InColumn({});
    for (const auto& [kind, caption] : kKinds) {
        const QString text = PortKindText(kind);
        column->addWidget(m_kinds[kind] = MakeRadio(text, caption));
        connect(m_kinds[kind], &QRadioButton::clicked, this,
                [this, text] { Change(&s_ProgramSettings::m_comport_xxxx, text); });
    }
    return column;
}

bool PanelPortBox::IsServer() const
{
    return m_runtime.State().IsServer();
}

void PanelPortBox::Change(QString s_ProgramSettings::*member, const QString& value)
{
    s_ProgramSettings settings = m_settings;
    settings.*member = value;
    m_store(settings);
    ShowChoice();
}

void PanelPortBox::ShowChoice()
{
    const e_comport kind = PortKindFromText(m_settings.m_comport_xxxx);
    if (m_kinds.contains(kind))
        m_kinds.at(kind)->setChecked(true);
    m_speed->setCurrentIndex(std::max(m_speed->findText(m_settings.m_panelPortSpeed), 0));

    m_choosePort->setEnabled(kind == e_comport_com_ && IsServer());
    m_speed->setEnabled(m_choosePort->isEnabled());
    m_programmer->setEnabled(kind == e_comport_PKP_libusb);
    ShowStatus();
}

void PanelPortBox::ShowStatus()
{
    const QString status = m_runtime.Panel().Shared().PortStatusShort().simplified();
    if (status != m_status->toPlainText())
        m_status->setPlainText(status);
}

// Choosing the same port or speed again is how an operator has the port reopened.

void PanelPortBox::ChoosePort()
{
    const QStringList ports = m_runtime.Panel().Shared().listPorts();
    if (const auto chosen = ChoosePortFromMenu(window(), ports)) {
        Change(&s_ProgramSettings::m_panelPortName, ports[*chosen]);
        m_runtime.Panel().Shared().RequestReopen();
    }
}

void PanelPortBox::ChooseSpeed()
{
    Change(&s_ProgramSettings::m_panelPortSpeed, m_speed->currentText());
    m_runtime.Panel().Shared().RequestReopen();
}

void PanelPortBox::SetPanelClock()
{
    m_runtime.Feedback().CZorvanNView_SendPKPfeedback(
        {.address = {}, .setClock = true}, [&ui = m_runtime.Ui()] { Permission(Refusal::NoWayToPanel).OrTell(ui); });
}

void PanelPortBox::OpenProgrammer()
{
    CFX2progDialog(window(), m_runtime.Panel().Usb(), m_runtime.Ui(), m_settings.m_programmingPassword).Run();
}
