#pragma once

#include "common/threads/tick_timer.h"
#include "station/devices/panelport/comport_shared.h"
#include "station/devices/panelport/device_port.h"
#include "station/devices/panelport/usb_port.h"
#include "station/events/event_outputs.h"
#include "station/objects/exchange/waiting_command.h"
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
    bool PortRingPush(const WaitingCommand& command) { return m_commands.Push(command); }
    std::size_t WaitingCommands() const { return m_commands.Size(); }
    /// For the technician's status sheet: all bits are set until a command has been sent.
    quint16 CommandFlags() const { return m_commandFlags; }

    void ApplySettings() override;
    void BeginWork() override;
    void StopInput() override;
    void EndWork() override { m_commands.Clear(); }

    void NoteActivity() override { m_shared.NoteActivity(); }

private:
    static constexpr std::chrono::milliseconds kLinePatience{5000};

    void PortRingSendStep();

    s_comport_shared m_shared;
    CPKPDevicePort m_port{m_shared};
    CPKPUsbPort m_usb{m_shared};
    VyxLib::CSTLTypesRING<WaitingCommand> m_commands{kMaxWaitingCommands};
    s_TickTimer m_lineDown{kLinePatience};
    quint16 m_commandFlags = 0xFFFF;
};
