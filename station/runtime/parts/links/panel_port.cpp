#include "station/runtime/parts/links/panel_port.h"

#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/runtime/parts/message_intake.h"

namespace {

constexpr quint16 kNothingSentFlags = 1 << 5 | 1 << 7;

} // namespace

PanelPort::PanelPort(const StationContext& station, MessageIntake& intake) : StationPart(station)
{
    station.processor.Outputs().panelPort = this;
    const auto process = [this](const QByteArray& packet) { return m_station.processor.ProcessPanelPacket(packet); };
    intake.AddQueue(m_shared.messages, process);
    intake.AddQueue(m_usb.messages, process);
    station.hub.Every(200ms, During::WorkOrLoader, [this] { PortRingSendStep(); });
}

void PanelPort::ApplySettings()
{
    const StationState& state = m_station.state;
    e_comport kind = PortKindFromText(state.m_settings.m_comport_xxxx);
    // A client may program a panel, but must not confirm messages that it will never process.
    if (kind == e_comport_libusbwin32_ && !state.IsServer())
        kind = e_comport_none;
    m_shared.Configure({kind, state.m_settings.m_panelPortName, state.m_settings.m_panelPortSpeed});
    m_port.CheckRole(state.Workstation());
}

void PanelPort::BeginWork()
{
    // Without its data the station would confirm the panel's messages and then lose them.
    if (!m_station.state.m_bDataLoaded)
        return;
    m_usb.Start();
    if (m_station.state.IsServer())
        m_port.Start();
}

void PanelPort::StopInput()
{
    m_usb.SetQuit();
    m_port.StopThreads();
    m_usb.Stop();
}

void PanelPort::PortRingSendStep()
{
    if (!m_shared.reachesPanel) {
        // An arming that the panel got hours later would do harm.
        if (m_lineDown.IsExpired())
            m_commands.Clear();
        return;
    }
    m_lineDown.Restart();
    const std::optional<WaitingCommand> command = m_commands.TakeOldest();
    if (!command)
        return;
    m_commandFlags &= ~kNothingSentFlags;
    m_shared.SendPacket(command->bytes);
    command->NoteSent();
}
