#pragma once

#include "station/devices/panelport/comport_shared.h"
#include "station/devices/panelport/device_port.h"
#include "station/devices/panelport/usb_port.h"
#include "station/events/event_outputs.h"
#include "station/runtime/hub.h"

class MessageIntake;

/// The station's own control panel, on a serial line, Ethernet or USB.
class PanelPort : public StationPart, public PanelPortControl {
public:
    static constexpr std::size_t kMaxWaitingCommands = 15;

    PanelPort(const StationContext& station, MessageIntake& intake);

    /// Has the port's state, its statistics and their texts.
    s_comport_shared& Shared() { return m_shared; }
    CPKPUsbPort& Usb() { return m_usb; }

    /// Queues a command for the panel, which takes five a second. False when too many wait.
    bool PortRingPush(const QByteArray& packet) { return m_commands.Push(packet); }
    std::size_t WaitingCommands() const { return m_commands.Size(); }
    /// For the technician's status sheet: all bits are set until a command has been sent.
    quint16 CommandFlags() const { return m_commandFlags; }

    void ApplySettings() override;
    void BeginWork() override;
    void StopInput() override;

    void NoteActivity() override { m_shared.NoteActivity(); }

private:
    void PortRingSendStep();

    s_comport_shared m_shared;
    CPKPDevicePort m_port{m_shared};
    CPKPUsbPort m_usb{m_shared};
    VyxLib::CSTLTypesRING<QByteArray> m_commands{kMaxWaitingCommands};
    quint16 m_commandFlags = 0xFFFF;
};
