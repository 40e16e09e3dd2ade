#pragma once

#include "common/threads/event_thread.h"

struct s_comport_shared;

/// The worker of the serial and Ethernet control-panel port: keeps the line open while the kind is `e_comport_com_`,
/// answers the panel's frames, puts its messages into the shared ring and writes the shared output queue.
class CPKPDevicePort {
public:
    explicit CPKPDevicePort(s_comport_shared& shared) : m_shared(shared) {}
    ~CPKPDevicePort() { StopThreads(); }

    void Start();
    void StopThreads();
    /// The panel belongs to the server: on any other workstation this stops the port.
    void CheckRole(quint8 workstationNumber);
    bool IsOn() const { return m_thread.IsRunning(); }

private:
    s_comport_shared& m_shared;
    EventThread m_thread{"panel port"};
};
